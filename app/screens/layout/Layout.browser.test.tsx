/*
 * Runs the app in a real browser through TestApp and checks the frame around the lists: menu or
 * content in a narrow window, page transitions, scroll positions, swipes and Android's back
 * button. An inert main element is the sign that the menu covers the content. Tests that need
 * stored state write it to sessionStorage before the start, because the frame reads the scroll
 * positions when it mounts.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { page } from "vitest/browser";
import { FakePhone } from "../../platform/phone/testing/fakePhone";
import { TestApp } from "../testing/testApp";

const NARROW = 700;
const MENU_KEY = "layout:narrow-show-menu";
/**
 * Must equal the key in ContentScroll.tsx, or the tests would seed and read an entry that the app
 * doesn't use.
 */
const SCROLL_KEY = "layout:content-scroll-positions";

let app: TestApp;
beforeEach(() => {
  app = new TestApp();
});
afterEach(() => app.end());

const main = () => document.querySelector("main") as HTMLElement;
const frames = async (count: number) => {
  // Each pass waits for one animation frame, which gives work scheduled by frame the time to run.
  for (let i = 0; i < count; i++) await new Promise(requestAnimationFrame);
};

it.each([
  [null, true],
  ["true", true],
  ["anything", true],
  ["false", false],
])("with the stored menu state %s, a narrow window shows the menu: %s", async (stored, showsMenu) => {
  // Null stands for nothing stored. Only the exact text "false" hides the menu.
  if (stored) sessionStorage.setItem(MENU_KEY, stored);
  await app.start("/", NARROW);
  expect(main().inert).toBe(showsMenu);
  // 1025 pixels is the wide side of the limit and 1024 the narrow side. The state is stored again
  // in between, so the test covers entering the narrow layout as well as starting in it.
  await page.viewport(1025, 700);
  if (stored) sessionStorage.setItem(MENU_KEY, stored);
  else sessionStorage.removeItem(MENU_KEY);
  await page.viewport(1024, 700);
  await expect.poll(() => main().inert).toBe(showsMenu);
});

it("replaces the menu with the chosen screen, until the window is wide enough for both", async () => {
  await app.start("/", NARROW);
  await app.follow("Downloads");
  await app.isAt("/downloads");
  await app.press("Go back");
  expect(main().inert).toBe(true);
  await expect.element(page.getByRole("link", { name: "Downloads" })).toHaveFocus();
  await app.follow("Browse");
  await app.sees("Studio");
  await expect.poll(() => sessionStorage.getItem(MENU_KEY)).toBe("false");

  await page.viewport(1025, 700);
  await expect.element(page.getByRole("link", { name: "Browse" })).toHaveAttribute("aria-current", "page");
  // A choice made while both are visible counts too: the narrowed window must show the workspace
  // with its "Go back" button, not the menu.
  await app.press("Studio");
  await page.viewport(1024, 700);
  await expect.element(page.getByRole("button", { name: "Go back" })).toBeVisible();
});

it("slides a page away only on the way back", async () => {
  sessionStorage.setItem(MENU_KEY, "false");
  await app.start("/", NARROW);
  /** The page that slid away last. */
  let leaving: string | null = null;
  // While a page slides away, main holds two children, the leaving one last. The observer hears of
  // each change to them, so even a short overlap is noticed.
  const watch = new MutationObserver(() => {
    if (main().children.length > 1) leaving = main().lastElementChild!.textContent;
  });
  watch.observe(main(), { childList: true });
  await app.press("Studio");
  await app.sees("Chairs");
  expect(leaving).toBeNull();
  await app.press("Go back");
  await app.sees("Goods");
  await expect.poll(() => main().children).toHaveLength(1);
  expect(leaving).toContain("Chairs");
});

it("restores each list's scroll position", async () => {
  // Forty more folders make the list tall enough to be scrolled to 900.
  for (let i = 0; i < 40; i++) app.folders.push({ id: `more${i}`, name: `More ${i}` });
  await app.start("/workspace/studio");
  await app.sees("More 39");
  main().scrollTop = 900;
  (page.getByRole("button", { name: "More 20" }).element() as HTMLElement).click(); // without moving the list
  await app.isAt("/workspace/studio/folder/more20");
  await expect.poll(() => main().scrollTop).toBe(0);
  expect(JSON.parse(sessionStorage.getItem(SCROLL_KEY) ?? "")).toMatchObject({ "/workspace/studio": 900 });
  await app.follow("Studio");
  await expect.poll(() => main().scrollTop).toBe(900);
});

it("restores the scroll position while a list grows, and ignores invalid stored positions", async () => {
  for (let i = 0; i < 40; i++) app.folders.push({ id: `more${i}`, name: `More ${i}` });
  sessionStorage.setItem(SCROLL_KEY, JSON.stringify({ "/workspace/studio": 900, "/downloads": "far" }));
  await app.start("/workspace/studio");
  await expect.poll(() => main().scrollTop).toBe(900);
  // Leaving the list writes the positions back. "far" is no number and was dropped on reading, so
  // it must be gone from the stored text as well.
  await app.follow("Workspaces");
  await app.sees("Goods");
  expect(JSON.parse(sessionStorage.getItem(SCROLL_KEY) ?? "")).not.toHaveProperty(["/downloads"]);
});

/**
 * A touchend lists no touches, as when the last finger has been lifted. An event's timeStamp is
 * read-only, so it is redefined on the object; the speed of a swipe then depends on the test's
 * numbers and not on how fast it runs.
 */
function touch(type: string, x: number, y: number, timeStamp: number): void {
  const target = main();
  const point = new Touch({ identifier: 1, target, clientX: x, clientY: y });
  const event = new TouchEvent(type, { bubbles: true, touches: type === "touchend" ? [] : [point] });
  Object.defineProperty(event, "timeStamp", { value: timeStamp });
  target.dispatchEvent(event);
}

// Each row holds a name, the finger's points, the pause before it lifts in milliseconds, and
// whether the app goes back. At 700 pixels, 36 % is 252: the first row covers 270 - 14 = 256,
// while 150 - 14 = 136 needs speed. A start at 14 counts as the edge, 15 doesn't.
it.each<[string, [number, number][], number, boolean]>([
  [
    "over 36 % of the width",
    [
      [14, 300],
      [70, 330],
      [270, 330],
    ],
    5000,
    true,
  ],
  [
    "over a short distance, but fast",
    [
      [14, 300],
      [150, 300],
    ],
    100,
    true,
  ],
  [
    "over a short distance, slowly",
    [
      [14, 300],
      [150, 300],
    ],
    5000,
    false,
  ],
  [
    "from beside the edge",
    [
      [15, 300],
      [600, 300],
    ],
    5000,
    false,
  ],
  [
    "mostly down at first",
    [
      [14, 300],
      [20, 320],
      [600, 320],
    ],
    5000,
    false,
  ],
  [
    "too short to count",
    [
      [14, 300],
      [66, 300],
    ],
    1,
    false,
  ],
])("handles a swipe %s", async (_case, [start, ...moves], pause, goesBack) => {
  vi.stubGlobal("Capacitor", new FakePhone().shell);
  sessionStorage.setItem(MENU_KEY, "false");
  await app.start("/workspace/studio/folder/chairs", NARROW);
  await app.sees("Stool");
  touch("touchstart", ...start, 0);
  // Moves come 10 ms apart. The fast swipe thus covers 136 pixels in 10 + 100 = 110 ms, the slow
  // one the same in 5010 ms.
  for (const [i, [x, y]] of moves.entries()) touch("touchmove", x, y, 10 * (i + 1));
  await frames(2);
  touch("touchend", 0, 0, 10 * moves.length + pause);
  // Gives an unwanted navigation time to happen, so the rows that expect none can fail.
  await frames(3);
  await app.isAt(goesBack ? "/workspace/studio" : "/workspace/studio/folder/chairs");
});

it("closes what is on top at Android's back button, and else goes up to the menu", async () => {
  const phone = new FakePhone("android");
  vi.stubGlobal("Capacitor", phone.shell);
  sessionStorage.setItem(MENU_KEY, "false");
  await app.start("/workspace/studio/folder/chairs", NARROW);
  await app.sees("Stool");
  // Each press goes up one level: from the folder to the workspace, then to "/". The content is
  // still shown there, and only the next press brings the menu.
  for (const path of ["/workspace/studio", "/"]) {
    phone.emit("backButton");
    await app.isAt(path);
    await frames(3);
  }
  expect(main().inert).toBe(false);
  phone.emit("backButton");
  await expect.poll(() => main().inert).toBe(true);

  await app.press("Ada Lind");
  await page.getByRole("menuitem", { name: "Sign Out" }).click();
  // The first press closes the sign-out dialog and the second finds nothing above the menu, so
  // neither changes the path.
  phone.emit("backButton");
  await expect.poll(() => page.getByRole("alertdialog").query()).toBeNull();
  phone.emit("backButton");
  await frames(3);
  expect(main().inert).toBe(true);
  await app.isAt("/");

  await page.viewport(1280, 700);
  await frames(3);
  // In a wide window the top level has nothing above it, so this press must leave the app usable;
  // the later one leads from the workspace to "/".
  phone.emit("backButton");
  await app.press("Studio");
  await app.sees("Chairs");
  phone.emit("backButton");
  await app.isAt("/");
});
