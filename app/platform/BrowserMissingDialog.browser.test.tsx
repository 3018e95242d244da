/*
 * Takes the dialog through its life in a real browser: a reported address, copying, closing, a
 * second report, and the end of the sign-in. The fake auth and system objects keep the callbacks
 * that the component registers, and the test calls them as the platform would.
 */
import { createRoot } from "react-dom/client";
import { expect, it, vi } from "vitest";
import { page } from "vitest/browser";
import { BrowserMissingDialog } from "./BrowserMissingDialog";
import type { PlatformBridge } from "./platformBridge";
import { PlatformContext } from "./usePlatform";

it("gives the user the address that no browser was found for", async () => {
  let report: ((url: string) => void) | undefined;
  const system = {
    onBrowserMissing(callback: (url: string) => void) {
      report = callback;
      return () => {};
    },
  };
  let endSignIn = () => {};
  const auth = {
    onAuthError(callback: () => void) {
      endSignIn = callback;
      return () => {};
    },
  };
  // The stub lets the copy succeed without touching the real clipboard.
  const copy = vi.spyOn(navigator.clipboard, "writeText").mockResolvedValue();
  const root = createRoot(document.body.appendChild(document.createElement("div")));
  root.render(
    <PlatformContext value={{ auth, system } as unknown as PlatformBridge}>
      <BrowserMissingDialog />
    </PlatformContext>,
  );
  // The component registers its callback in an effect, which may run after render has returned.
  await expect.poll(() => report).toBeDefined();
  report?.("https://a.example/?b=c");
  const address = page.getByRole("textbox", { name: "Address" });
  await expect.element(address).toHaveValue("https://a.example/?b=c");
  await expect.element(address).toHaveFocus();
  // The dialog's dismiss label is "Close" as well, so the name alone may match more than one
  // button.
  const close = page.getByRole("button", { name: "Close" }).last();
  const place = close.element().getBoundingClientRect();
  await page.getByRole("button", { name: "Copy address" }).click();
  expect(copy).toHaveBeenCalledWith("https://a.example/?b=c");
  await expect.element(page.getByRole("button", { name: "Copied" })).toBeVisible();
  // The change from "Copy address" to "Copied" must not shift the button beside it.
  expect(close.element().getBoundingClientRect()).toEqual(place);
  const isClosed = () => document.querySelector("dialog") === null;
  await close.click();
  await expect.poll(isClosed).toBe(true);
  report?.("https://a.example/");
  await expect.poll(isClosed).toBe(false);
  endSignIn();
  await expect.poll(isClosed).toBe(true);
  root.unmount();
});
