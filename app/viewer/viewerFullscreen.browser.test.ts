/*
 * Tests the driver behind the viewer's full screen in a real page, once with a fake phone and once
 * with a fake desktop window. Both tests start `watch` before `enter` and stop it at the end, in
 * the first one while full screen is still on.
 */
import { afterEach, expect, it, vi } from "vitest";
import { FakePhone } from "../platform/phone/testing/fakePhone";
import type { PlatformBridge } from "../platform/platformBridge";
import { createFullscreenDriver } from "./viewerFullscreen";

afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

// The first column is both the test's name and the user agent. The fake shell is the same in all
// three rows, so that string and the missing plugins make the difference.
it.each([
  ["Android", ["enter full screen", "exit full screen"]],
  [
    "iPhone",
    ["enter full screen", "hide status bar", "hide navigation bar"].concat([
      "exit full screen",
      "show status bar",
      "show navigation bar",
    ]),
  ],
  ["iPhone without some plugins", ["enter full screen", "exit full screen"]],
])("restores the bars of an %s when the viewer is left in full screen", async (userAgent, calls) => {
  const phone = new FakePhone("ios", userAgent.includes("without") ? ["StatusBar", "SystemBars"] : []);
  vi.stubGlobal("Capacitor", phone.shell);
  vi.spyOn(navigator, "userAgent", "get").mockReturnValue(userAgent);
  // The platform object is empty, so the driver has no desktop window to use and works through the
  // stubbed phone shell.
  const driver = createFullscreenDriver({} as PlatformBridge, () => {});
  const stopWatching = driver.watch();
  driver.enter();
  expect(document.documentElement).toHaveClass("is-immersive-fullscreen");
  // `exit` isn't called: stopping the watch has to restore the bars by itself.
  stopWatching();
  expect(document.documentElement).not.toHaveClass("is-immersive-fullscreen");
  // The class changes at once, but the calls to the phone are asynchronous and have to finish
  // before they are compared.
  await phone.settle();
  expect(phone.calls).toEqual(calls);
});

it("repeats a lost request, and notices when the window manager ends full screen", async () => {
  let [requests, isOn, reported] = [0, false, false];
  let emit = (_: boolean): void => {};
  const viewer = {
    async setFullscreen() {
      // The first request leaves the window as it was and reports false; the second one succeeds.
      // `reported` can therefore become true just if the driver asks again.
      isOn = ++requests > 1;
      emit(isOn);
    },
    getFullscreen: async () => isOn,
    onFullscreenChanged(listener: typeof emit) {
      emit = listener;
      return () => {};
    },
  };
  const driver = createFullscreenDriver(
    { desktopExtras: { viewer } } as unknown as PlatformBridge,
    (state) => {
      reported = state;
    },
  );
  const stopWatching = driver.watch();
  driver.enter();
  await expect.poll(() => reported).toBe(true);
  // Changes the window without calling `emit`, so the driver has to find out through
  // `getFullscreen`.
  isOn = false;
  await expect.poll(() => reported).toBe(false);
  stopWatching();
});
