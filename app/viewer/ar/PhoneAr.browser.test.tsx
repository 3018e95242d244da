/*
 * Tests AR from the viewer's scene in a real browser, with a real engine and a fake phone. `open`
 * packs a small scene, puts its address where the mocked `useSceneFile` finds it and renders the
 * screen; `press` waits for the AR button and clicks it. The tests then read what the phone was
 * asked to do. The iOS test checks the exported file, and the Android test follows one project
 * through two failures, a hand-off and the return.
 */
import { QueryClient, QueryClientProvider } from "@tanstack/react-query";
import { useState } from "react";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, expect, it, vi } from "vitest";
import { InteractionAction } from "../../../engine/interactions/model/interactionAction";
import { ref } from "../../../engine/interactions/testing/testParts";
import { App } from "../../../engine/viewer/app";
import { TestScene } from "../../../engine/viewer/testing/testScene";
import { FakePhone } from "../../platform/phone/testing/fakePhone";
import type { PlatformBridge } from "../../platform/platformBridge";
import { PlatformContext } from "../../platform/usePlatform";
import { peekViewerRestore } from "../../screens/start/viewerRestore";
import { NativeScene } from "../NativeScene";

/**
 * Vitest moves `vi.mock` calls above the imports, so their factories can't rely on ordinary
 * constants of this module. The object itself stays the same; `open` replaces its `scene` before
 * rendering.
 */
const prepared = vi.hoisted(() => ({ scene: { status: "showing", url: "" } }));
vi.mock("../preparation/useSceneFile", () => ({ useSceneFile: () => prepared }));
vi.mock("../useOpenLink", () => ({ useOpenLink: () => {} }));
// Replaces just the online status and keeps the module's other exports real.
vi.mock("../../platform/connection", async (original) => ({
  ...(await original<object>()),
  useOnlineStatus: () => false,
}));

/**
 * The numbers return in the address that the Android test expects: a scale of 2 as qeltArScale=2,
 * and allowed scaling as qeltArScaling=1.
 */
const NAV_STATE = { arEnabled: true, arAllowScaling: true, arSceneScale: 2 };
const PLATFORM = {
  api: {},
  files: {},
  db: { getDownloadedProjects: async () => [] },
} as unknown as PlatformBridge;
const ignore = () => {};
let root: Root;

// Unmounting comes first, so that React's cleanups run while the elements and the stubbed phone
// are still there.
afterEach(() => {
  root.unmount();
  document.body.replaceChildren();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

/**
 * Stands in for the parent that owns `isLoaded`. With a fixed value, the scene could never report
 * that it has loaded.
 */
function Screen() {
  const [isLoaded, setLoaded] = useState(false);
  const unused = {
    ref: null,
    sharedUrl: undefined,
    lastPreparedId: { current: null },
    setNotice: ignore,
    onBack: ignore,
  };
  return <NativeScene projectId="c1" navState={NAV_STATE} {...{ isLoaded, setLoaded, ...unused }} />;
}

/**
 * Matches the button just while it is enabled and not hidden, so waiting for it also means waiting
 * until AR can be started.
 */
const findButton = () =>
  document.querySelector<HTMLElement>("button[aria-label='View in AR']:enabled:not([hidden])");
const getError = () => document.querySelector("p[role=alert]")?.textContent;
async function press(): Promise<void> {
  await expect.poll(findButton).not.toBeNull();
  findButton()?.click();
}

/** The scene of the viewer screen with a real engine, offline on a phone. */
async function open(platform: "ios" | "android"): Promise<FakePhone> {
  const phone = new FakePhone(platform);
  // The shell and the user agent have to be in place before the first render, which asks what kind
  // of device this is.
  vi.stubGlobal("Capacitor", phone.shell);
  vi.spyOn(navigator, "userAgent", "get").mockReturnValue(platform === "ios" ? "iPhone" : "Android");
  vi.spyOn(console, "error").mockImplementation(ignore); // the platform is out of reach
  const scene = new TestScene();
  const red = ref("PLUGIN", scene.red);
  // Gives the red object a click action that toggles its visibility, so the scene has a state that
  // can differ from its file.
  scene.on("ON_CLICK", red, new InteractionAction("VISIBILITY_TOGGLE", red));
  prepared.scene = { status: "showing", url: URL.createObjectURL(new Blob([await scene.pack()])) };
  const element = document.body.appendChild(document.createElement("div"));
  element.style.cssText = "position: relative; width: 128px; height: 96px";
  root = createRoot(element);
  root.render(
    <QueryClientProvider client={new QueryClient()}>
      <PlatformContext value={PLATFORM}>
        <Screen />
      </PlatformContext>
    </QueryClientProvider>,
  );
  return phone;
}

it("gives iOS a USDZ file", async () => {
  const phone = await open("ios");
  await press();
  await expect.poll(() => phone.calls).toEqual(["open AR usdz scalable"]);
  // A USDZ file is a ZIP archive, which begins with PK, and #usda opens a text layer inside it.
  // The `s` flag lets the dot cross line breaks in between.
  expect(new TextDecoder().decode(phone.files.get("ar/model.usdz"))).toMatch(/^PK.*#usda/s);
});

it("hands the project to Android's AR page and takes it back as it was configured, after failures that it explains", async () => {
  // The spy still calls the real method and records the engine of each call. `getLibrary` takes
  // the last one at the time it is called, because the return from AR brings another engine.
  const engines = vi.spyOn(App.prototype, "loadExternalProject").mock.contexts as App[];
  const getLibrary = () => engines[engines.length - 1].library;
  const phone = await open("android");
  phone.isArReady = false;
  await press();
  await expect.poll(getError).toBe("Connect once to prepare AR");

  phone.isArReady = true;
  // Fails once, so the next press gets through. The check after it shows that a failed hand-off
  // leaves no project marked for restoring.
  vi.spyOn(phone.native.ARViewer, "openWebXR").mockRejectedValueOnce(new Error("No browser"));
  await press();
  await expect.poll(getError).toBe("No browser");
  expect(peekViewerRestore()).toBeNull();

  // The scene has to be running again before its library is changed, or the change might not be
  // part of what is handed over.
  await expect.poll(findButton).not.toBeNull();
  getLibrary().getByName("Red")?.setVisible(false); // as a click would
  await press();
  // Looking at the first call also shows that the two failed attempts opened nothing.
  await expect
    .poll(() => phone.calls[0])
    .toMatch(
      /^open \/ar.html\?qeltProject=blob.*&qeltConfig=blob.*&qeltEnableXr=1&qeltArScale=2&qeltArScaling=1$/,
    );
  // During the hand-off the scene and the button are gone, and the project is marked, so that it
  // can be restored if the app doesn't survive.
  expect([
    document.querySelector("[data-scene-shown]"),
    findButton(),
    peekViewerRestore()?.projectId,
  ]).toEqual([null, null, "c1"]);

  // Leaving the app and coming back to it is what ends the hand-off.
  for (const isActive of [false, true]) phone.emit("appStateChange", { isActive });
  await expect.poll(findButton).not.toBeNull();
  expect(peekViewerRestore()).toBeNull();

  // The recorded call isn't a pure query string: the text before the first = becomes one odd key.
  // The later parameters, such as qeltConfig, are still split correctly.
  const configUrl = new URLSearchParams(phone.calls[0]).get("qeltConfig") ?? "";
  expect((await (await fetch(configUrl)).json()).projectStates).toContainEqual({
    name: "Red",
    visible: false,
  });
  // Reads the engine that took the project back, so the hidden object shows that the kept
  // configuration was applied to it.
  expect(getLibrary().getByName("Red")?.isVisible()).toBe(false);
});
