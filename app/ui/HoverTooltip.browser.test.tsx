/*
 * Checks in a real browser where the tooltip ends up, as this depends on layout. Every test
 * renders into a root 500 px wide, and most hover the button and poll the tooltip's box until the
 * shift has been rendered. The expected positions follow from the 8 px that the component leaves
 * free at each edge.
 */
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { HoverTooltip } from "./HoverTooltip";
import "./tokens.css";

let root: Root;
beforeEach(async () => {
  await page.viewport(600, 400);
  document.body.innerHTML = '<div id="root" style="width: 500px"></div>';
  root = createRoot(document.getElementById("root") as HTMLElement);
});
afterEach(() => {
  root.unmount();
  vi.restoreAllMocks();
});

const tooltip = () => document.querySelector('[role="tooltip"]') as HTMLElement;

// The root reaches from 0 to 500, so the tooltip may reach from 8 to 492. Each row puts the button
// at one edge, where a centred tooltip would stick out.
it.each([
  ["right", "flex-end", (box: DOMRect) => box.right, 492],
  ["left", "flex-start", (box: DOMRect) => box.left, 8],
])("keeps a tooltip inside the app's %s edge", async (_edge, place, edgeOf, bound) => {
  root.render(
    <div style={{ display: "flex", justifyContent: place, paddingTop: 100 }}>
      <HoverTooltip label="A label that is wider than its control">
        <button type="button">x</button>
      </HoverTooltip>
    </div>,
  );
  await userEvent.hover(page.getByRole("button"));
  await expect.poll(() => edgeOf(tooltip().getBoundingClientRect())).toBeCloseTo(bound, 0);
  // Measuring again must give the same place. The shift is worked out from the control's position
  // and the tooltip's width, so an earlier shift doesn't add up.
  window.dispatchEvent(new Event("resize"));
  await new Promise(requestAnimationFrame);
  expect(edgeOf(tooltip().getBoundingClientRect())).toBeCloseTo(bound, 0);
  await expect.poll(() => getComputedStyle(tooltip()).opacity).toBe("1");
});

// The area that clips is 300 px wide here, so the right bound is 300 - 8 = 292, counted from the
// root's left side.
it("measures again when the label changes, and stays inside a scrolling area", async () => {
  const render = (label: string) =>
    root.render(
      <div style={{ width: 300, paddingTop: 100, overflow: "hidden", textAlign: "right" }}>
        <HoverTooltip label={label}>
          <button type="button">x</button>
        </HoverTooltip>
      </div>,
    );
  const left = document.getElementById("root")!.offsetLeft;
  const right = () => tooltip().getBoundingClientRect().right - left;
  render("Download");
  await userEvent.hover(page.getByRole("button"));
  await expect.poll(right).toBeCloseTo(292, 0);
  // The pointer stays where it is and enters nothing, so only the change of the label can cause
  // the new measurement.
  render("Already downloaded some time ago");
  await expect.poll(() => tooltip().textContent).toContain("Already");
  await expect.poll(right).toBeCloseTo(292, 0);
});

it("stays inside when a window that changes its size loses the pointer for a moment", async () => {
  root.render(
    <div style={{ paddingTop: 100, textAlign: "right" }}>
      <HoverTooltip label="Enter full screen">
        <button type="button">x</button>
      </HoverTooltip>
    </div>,
  );
  const right = () => tooltip().getBoundingClientRect().right;
  await userEvent.hover(page.getByRole("button"));
  await expect.poll(right).toBeCloseTo(492, 0);
  // React derives its leave events from a bubbling pointerout whose related target lies outside
  // the element, so this looks like the pointer leaving the control.
  const leave = new PointerEvent("pointerout", { bubbles: true, relatedTarget: document.body });
  document.querySelector("button")?.dispatchEvent(leave);
  // A few frames give a wrongly reset shift the time to show.
  for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
  expect(right()).toBeCloseTo(492, 0);
});

it("shows no tooltip on a touch screen", async () => {
  // Both values must be in place before rendering, since the component decides only once, when it
  // mounts, whether to leave the tooltip out.
  vi.spyOn(navigator, "userAgent", "get").mockReturnValue("Mozilla/5.0 (iPad)");
  vi.spyOn(navigator, "maxTouchPoints", "get").mockReturnValue(5);
  root.render(<HoverTooltip label="Update">x</HoverTooltip>);
  await expect.element(page.getByText("x")).toBeVisible();
  expect(tooltip()).toBeNull();
});
