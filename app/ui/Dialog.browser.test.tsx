/*
 * Renders the dialog with its real styles, since both checks need a browser: that an unbroken text
 * of 100 letters doesn't push a button out of view, and that the focused button has an outline in
 * forced colours.
 */
import { createRoot } from "react-dom/client";
import { expect, it, onTestFinished } from "vitest";
import { cdp, page, userEvent } from "vitest/browser";
import "./base.css";
import { Dialog } from "./Dialog";
import "./tokens.css";

const setForcedColors = (value: "active" | "none") =>
  cdp().send("Emulation.setEmulatedMedia", { features: [{ name: "forced-colors", value }] });

it("keeps a long name inside, and shows the keyboard's focus in high contrast", async () => {
  const root = createRoot(document.body.appendChild(document.createElement("div")));
  // Registered before rendering, so that a failed expectation still removes the dialog and ends
  // the emulation, which belongs to the browser page and not to this test's elements.
  onTestFinished(async () => {
    root.unmount();
    await setForcedColors("none");
  });
  root.render(
    <Dialog
      title="Remove downloaded project?"
      description={"W".repeat(100)}
      dismissLabel="Keep it"
      actions={
        <>
          <button type="button">Cancel</button>
          <button type="button">Remove</button>
        </>
      }
    />,
  );
  const remove = page.getByRole("button", { name: "Remove" });
  await expect.element(remove).toBeInViewport({ ratio: 1 });

  await setForcedColors("active");
  // The dialog focuses its first action, Cancel, when it opens, so one Tab leads to Remove.
  await userEvent.tab();
  await expect.element(remove).toHaveFocus();
  expect(getComputedStyle(remove.element()).outlineStyle).toBe("solid");
});
