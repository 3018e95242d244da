/*
 * Runs the debug menu in a real browser as one continuous session: locked, unlocked by a staff
 * sign-in, used for gizmo, AR and download, then hidden again. The steps build on each other,
 * since labels such as "Gizmo: ON" exist only after the click before them. Results are checked at
 * the far end, in the gizmo, the QR link and the reopened archive, and not just in the menu.
 */
import { afterEach, expect, it, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { resourceViewToOldView } from "../../../api/records/shareView";
import { TestProject } from "../../../loading/testing/testProject";
import { TestApp } from "../../../viewer/testing/testApp";
import { TestScene } from "../../../viewer/testing/testScene";

afterEach(() => vi.restoreAllMocks());

it("opens with F2 once staff has signed in, and drives the gizmo, the AR overlay and the download", async () => {
  const info = vi.spyOn(console, "info").mockImplementation(() => {});
  const { app } = await TestApp.open(new TestScene(), { width: 320, height: 400 });
  app.renderer.hybernating = true;
  const { ui, gizmoController: gizmo } = app;
  const press = (text: string) => page.getByText(text, { exact: true }).click();
  await userEvent.keyboard("{F2}");
  expect(ui.hasDebugMenu()).toBe(false);

  // Given before the sign-in that creates the menu. The language step further down needs a link,
  // because its handler returns early without one.
  app.parameters.link = resourceViewToOldView({ access: "template" }, "project");
  app.identityManager.sigStaffSignedIn.emit();
  await expect.poll(() => ui.hasDebugMenu()).toBe(true);
  const menu = ui.element().querySelector(".debugMenu") as HTMLElement;
  // The menu is created hidden, so the next F2 shows it.
  expect(menu.checkVisibility()).toBe(false);
  await userEvent.keyboard("{F2}");

  // A label shows the current state, so the first two clicks switch the same control on and off
  // again. The other two controls start as ON and end up off.
  for (const label of ["Gizmo: OFF", "Gizmo: ON", "Rotate Y: ON", "Scale Plane: ON"]) await press(label);
  await expect
    .element(page.getByPlaceholder("Grid Resolution"))
    .toHaveDisplayValue(String(gizmo.getGridResolution()));
  await page.getByPlaceholder("Grid Resolution").fill("250");
  await page.getByPlaceholder("Angle (deg)").fill("30");
  await userEvent.keyboard("{Enter}");
  // A number field reports on change and on submit, so the same line can be logged twice. The set
  // keeps the first of each, and the last seven are the unlock message and six changes.
  expect([...new Set(info.mock.calls.flat())].slice(-7)).toEqual([
    "Orbiden account detected, DebugMenu is unlocked (F2)",
    ...[
      "Gizmo enabled",
      "Gizmo disabled",
      "Rotate Y disabled",
      "Scale Plane handles disabled",
      "Grid Resolution: 250",
      "Angle Param: 30°",
    ],
  ]);
  expect([gizmo.getGridResolution(), gizmo.getAngleSnapParam()]).toEqual([250, 30]);
  expect(gizmo.getHandleVisibility()).toMatchObject({
    rotate: { x: true, y: false },
    scalePlane: { z: false },
  });

  // The spy sits on the button object itself, which the menu's handler looks up on each change.
  const updateButton = vi.spyOn(ui.arUI.getArButton(), "updateArButton");
  for (const label of ["AR", "Top Right"]) await press(label);
  expect(updateButton).toHaveBeenCalledWith({ alignment: "top_right" });
  await page.screenshot({ path: "../../../../e2e/shots/debugMenu.png" });
  await userEvent.click(menu.querySelector(".select_button") as Element);
  await press("German");
  expect(ui.arUI.getQrPopup().getQrUrl()).toContain("lang=de");

  // Left working, unlike the anchor's click below, so the blob it receives can be reopened as a
  // project while no download starts.
  const createUrl = vi.spyOn(URL, "createObjectURL");
  const save = vi.spyOn(HTMLAnchorElement.prototype, "click").mockImplementation(() => {});
  await press("Download Qelt3 File");
  // Saving and packing are asynchronous, so the click on the anchor has to be awaited.
  await expect.poll(() => save).toHaveBeenCalled();
  const saved = await TestProject.open(createUrl.mock.lastCall?.[0] as Blob);
  expect(saved.outline()).toContain("Red, Green");

  await userEvent.keyboard("{F2}");
  expect(menu.checkVisibility()).toBe(false);
});
