/*
 * Takes a fake iPhone and a fake Android phone through the same three tests, against one platform.
 * The tests of a system build on each other: the first signs in and downloads a project, the
 * second opens that download without a network, and the third signs out and checks that it is
 * gone. They share the phone and the app, so they can't run alone or in another order.
 */
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { FakePhone } from "../app/platform/phone/testing/fakePhone";
import { PhoneApp } from "./phoneApp";
import { shot, signIn, TestEnvironment } from "./testEnvironment";

let env: TestEnvironment;
beforeAll(async () => {
  env = await TestEnvironment.open();
});
afterAll(() => env.close());

describe.each(["ios", "android"] as const)("on %s", (system) => {
  const phone = new FakePhone(
    system,
    system === "ios" ? ["GoogleSignIn"] : ["AppleSignIn", "SavedCredentials"],
  );
  let app: PhoneApp;
  beforeAll(async () => {
    app = await PhoneApp.start(phone, env);
  });
  afterAll(() => app.close());

  // These helpers are functions because `restart` gives the app a new page: a locator that was
  // made earlier would still point to the closed one.
  const button = (name: string) => app.page.getByRole("button", { name, exact: true });

  const link = (name: string) => app.page.getByRole("link", { name });
  const scene = () => app.page.locator("[data-scene-shown=true]");
  const expectNoErrors = () => expect(app.errors).toEqual([]);

  const isLeft = () => app.page.locator("[data-qelt-viewer-root]").waitFor({ state: "detached" });

  it("signs in, browses, and opens, downloads and leaves a project", async () => {
    await button("Use email").waitFor();
    await shot(app.page, `${system}-sign-in`);
    await signIn(app.page, "ada");
    await link("Browse").waitFor();
    await shot(app.page, `${system}-menu`);
    await link("Browse").click();
    await button("Northlight Studio").click();
    await button("Seating").click();
    await button("Halden lounge chair").click();
    await scene().waitFor();
    await shot(app.page, `${system}-viewer`);
    await button("Download project").click();
    // The paths are joined by commas, so `(,|$)` marks the end of one: "projects/a-1.qelt3,x"
    // matches, but "projects/a-1.qelt3.part" doesn't.
    await expect.poll(() => [...phone.files.keys()].join()).toMatch(/projects\/[\w-]+\.qelt3(,|$)/);
    await button("Enter full screen").click();
    await app.page.locator("[data-qelt-navbar]").waitFor({ state: "detached" });
    const { y = 0, height = 0 } = (await scene().boundingBox()) ?? {};
    // On the iPhone the scene keeps clear of the insets, from 59 to 852 - 34 = 818. On Android it
    // fills the height of 915. A scene without a box gives [0, 0] and fails on both.
    expect([y, y + height]).toEqual(system === "ios" ? [59, 852 - 34] : [0, 915]);
    const popup = app.page.getByText("Woven wool", { exact: true });
    await app.page.getByRole("button", { name: "Woven wool" }).click();
    await popup.waitFor();
    await shot(app.page, `${system}-full-screen`);
    if (system === "android") {
      // Each press takes back one layer: the popup, then full screen, then the viewer. The waits
      // between them let a layer close before the next press.
      await app.pressBack();
      await popup.waitFor({ state: "hidden" });
      await app.pressBack();
      await button("Go back").waitFor();
      await app.pressBack();
    } else {
      await app.page.keyboard.press("Escape");
      await button("Go back").click();
    }
    await isLeft();
    await shot(app.page, `${system}-projects`);
    expectNoErrors();
  });

  it("starts without a network, and shows what is downloaded, also in AR", async () => {
    // The platform stops answering and the phone reports no connection, both before the restart,
    // so that the app starts offline.
    env.platform.setOnline(false);
    app.setOnline(false);
    await app.restart();
    await link("Downloads").click();
    await button("Halden lounge chair").click();
    await scene().waitFor();
    await shot(app.page, `${system}-offline`);
    await button(system === "ios" ? "View in AR" : "Enter XR").click();
    await expect
      .poll(() => phone.calls.join())
      .toMatch(system === "ios" ? /open AR usdz/ : /open \/ar\.html/);
    if (system === "android") {
      // Android shows AR outside the app's page, so the app goes to the background and returns.
      // The iPhone reports the end of the session instead.
      for (const isActive of [false, true]) phone.emit("appStateChange", { isActive });
    } else phone.emit("arSessionEnded");
    await scene().waitFor();
    await button("Go back").click();
    await isLeft();
    // The next test needs the network again.
    env.platform.setOnline(true);
    app.setOnline(true);
    expectNoErrors();
  });

  it("signs out and leaves nothing behind", async () => {
    await button("Go back").click();
    await app.page.locator("[aria-haspopup=menu]").click();
    const signOut = app.page.getByText("Sign Out", { exact: true });
    // Going back must close the menu, and later the question, without signing out. The menu is
    // then opened again, so that both systems go on from the same state.
    if (system === "android") {
      await app.pressBack();
      await signOut.waitFor({ state: "detached" });
      await app.page.locator("[aria-haspopup=menu]").click();
      await signOut.click();
      await app.page.getByRole("alertdialog").waitFor();
      await app.pressBack();
      await app.page.getByRole("alertdialog").waitFor({ state: "detached" });
      await app.page.locator("[aria-haspopup=menu]").click();
    }
    await signOut.click();
    await shot(app.page, `${system}-sign-out`);
    await app.page.getByRole("alertdialog").getByRole("button", { name: "Sign out" }).click();
    await app.page.getByText("Welcome to Orbiden").waitFor();
    expect([...phone.files.keys()].filter((path) => path.startsWith("projects/"))).toEqual([]);
    expectNoErrors();
  });
});
