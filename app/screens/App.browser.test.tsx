/*
 * Runs the app in a real browser against a TestApp, whose fields decide what the platform, the
 * session and the device answer. A test sets these fields, starts the app at a path, then acts and
 * looks through the page. Fields may also change in mid-test, to act out a session that ends or a
 * folder that is closed. What must be there at startup, such as storage entries, has to be set
 * before app.start. The checks go by visible text, roles, focus and address, so they hold whatever
 * the components look like inside.
 */
import { onlineManager } from "@tanstack/react-query";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { DownloadedProject } from "../../shared/downloadedProject";
import { TestApp } from "./testing/testApp";

// Vitest hoists this call above the imports, so it is in force by the time TestApp is loaded.
// Tests that open a viewer address therefore see only what surrounds the viewer.
vi.mock("../viewer/engineHost/ZintaraViewer", () => ({ default: () => null })); // it would load the engine

let app: TestApp;
beforeEach(() => {
  // Tests change the lists, flags and methods of their TestApp freely, so each needs its own.
  app = new TestApp();
});
// Reads the variable only when it runs, so a test that assigns a second TestApp gets that one
// ended.
afterEach(() => app.end());

const minutesAgo = (minutes: number) => Date.now() - minutes * 60_000;
/**
 * savedAt is unknown so that a row can pass something that isn't a time. The name differs from the
 * platform's "Lounge chair", which tells a restored state from a project that was looked up.
 */
const interrupted = (savedAt: unknown, projectId = "c1") =>
  JSON.stringify({ projectId, state: { name: "Interrupted", sharedProjectId: "c1-new" }, savedAt });

// Each row gives the address and width at the start and the address that must result. The same
// /downloads leads to the workspaces at 1280 pixels but stays at 700, and /viewer/c1/more, which
// fits no screen, ends at the workspaces.
it.each([
  ["the workspaces", "/", 1280, "/"],
  ["the workspaces instead of the downloads", "/downloads", 1280, "/"],
  ["any deeper page", "/workspace/studio", 1280, "/workspace/studio"],
  ["the workspaces instead of nothing", "/viewer/c1/more", 1280, "/"],
  ["where a narrow window was", "/downloads", 700, "/downloads"],
])("starts with %s", async (_case, path, width, start) => {
  await app.start(path, width);
  await app.isAt(start);
});

/**
 * Leaves behind what an earlier signed-in visit would have stored. It has to run before app.start,
 * and without it an unreachable platform leads to the sign-in screen, as the next test shows.
 */
const rememberAda = () =>
  localStorage.setItem(
    "orbiden_auth_snapshot",
    JSON.stringify({ user: { id: "ada" }, isAuthenticated: true }),
  );

it("starts with the downloads when only the session check has found the platform unreachable", async () => {
  rememberAda();
  // The browser itself still reports a network here, so only the failed session check can send the
  // user to the downloads.
  app.isReachable = false;
  app.hasFocus = false; // so the connection isn't probed
  await app.start();
  await app.isAt("/downloads");
});

it("starts with the workspaces when the user signs in before a probe has found the platform again", async () => {
  app.isReachable = false;
  app.hasFocus = false; // so the connection isn't probed
  await app.start();
  await app.sees("Welcome to Orbiden");
  app.isReachable = true;
  // Nothing has told the connection state that the platform is back, as there was neither focus
  // nor a probe. The sign-in alone has to be enough to start with the workspaces.
  app.onSessionEstablished();
  await app.sees("Ada Lind");
  await app.isAt("/");
});

it("shows names in full under the pointer where they are cut off", async () => {
  // 40 times 6 characters less the last space makes 239, too long for any row or tile. The trim
  // matters because the name is compared with titles and accessible names.
  const longName = "Chair ".repeat(40).trim();
  app.folders.push({ id: "long", name: longName });
  app.projects.long = [{ ...app.projects.chairs[0], name: longName }, app.projects.chairs[1]];
  await app.start("/workspace/studio");
  await page.getByText("Lamps").hover();
  // A name that fits must get no title, or every row would show a needless tooltip.
  await expect.element(page.getByTitle("Lamps")).not.toBeInTheDocument();
  await page.getByText(longName).hover();
  await expect.element(page.getByTitle(longName)).toBeVisible();
  await app.press(longName);
  // The first hover was over a folder's row; this one checks the same for a project's tile, where
  // the button itself carries the title.
  await page.getByRole("button", { name: longName }).hover();
  await expect.element(page.getByRole("button", { name: longName })).toHaveAttribute("title", longName);
});

it("starts with the downloads while the device has no network", async () => {
  rememberAda();
  vi.spyOn(navigator, "onLine", "get").mockReturnValue(false);
  await app.start();
  await app.isAt("/downloads");
  await app.follow("Browse");
  await app.sees("You are offline and workspaces, folders, and projects cannot be loaded.");
  await app.press("Downloads");
  await app.isAt("/downloads");
});

// The limit is 12 hours, or 720 minutes, so 719 and 721 lie one minute to either side of it. The
// rows after these vary the start address and damage the entry in one respect each.
it.each([
  ["reopens the viewer that an XR session interrupted", interrupted(minutesAgo(719)), "/", "/viewer/c1"],
  ["forgets it after 12 hours", interrupted(minutesAgo(721)), "/", "/"],
  [
    "forgets it when the user is elsewhere",
    interrupted(minutesAgo(1)),
    "/workspace/studio",
    "/workspace/studio",
  ],
  ["ignores an entry without a project", interrupted(minutesAgo(1), ""), "/", "/"],
  ["ignores an entry without a time", interrupted("now"), "/", "/"],
  ["ignores an entry that isn't JSON", "{", "/", "/"],
])("%s", async (_case, entry, path, start) => {
  vi.spyOn(console, "log").mockImplementation(() => {});
  localStorage.setItem("qelt-viewer-restore", entry);
  await app.start(path);
  await app.isAt(start);
  // This name stands only in the stored state, so seeing it proves that the state was handed on
  // and not just the address opened.
  if (start === "/viewer/c1") await app.sees("Interrupted");
  // The entry is used up in every row, also where it was ignored. Otherwise it could reopen the
  // viewer at some later start.
  expect(localStorage.getItem("qelt-viewer-restore")).toBeNull();
});

it("navigates from a workspace to a project and back", async () => {
  await app.start();
  await app.press("Studio");
  await app.press("Chairs");
  await app.press("Lounge chair");
  await app.isAt("/viewer/c1");
  await app.sees("Lounge chair");
  // The way back leads to the folder that the project was opened from, not to the list of
  // workspaces.
  await app.press("Go back");
  await app.isAt("/workspace/studio/folder/chairs");
  await app.follow("Studio");
  await app.sees("Lamps");
});

it("distinguishes in a plain browser between a failed lookup of a project and a missing one", async () => {
  app.isDesktop = false;
  app.broken.add("published");
  await app.start("/viewer/c1");
  await app.sees("This project could not be opened.");
  // From here on the lookup succeeds but yields nothing, so the message has to change from a
  // failure, which can be retried, to a missing project.
  app.broken.clear();
  await app.press("Retry");
  await app.sees("Project not found or no shared URL available.");
});

it("keeps a search for the way back from a result", async () => {
  sessionStorage.setItem("layout:narrow-show-menu", "false");
  await app.start("/workspace/studio");
  const search = page.getByPlaceholder("Search in this workspace");
  await search.fill("stool");
  await app.misses("Lamps");
  await app.press("Stool");
  await app.isAt("/viewer/c2");
  // The window gets narrower while the viewer is open, so the search has to survive a change of
  // layout besides the visit to the project.
  await page.viewport(1000, 700);
  await app.press("Go back");
  await app.isAt("/workspace/studio");
  await expect.element(search).toHaveValue("stool");
  await app.sees("Stool");
  // Leaving the workspace and entering it anew is not a way back from a result, so the search
  // starts empty.
  await app.press("Go back");
  await app.press("Studio");
  await expect.element(search).toHaveValue("");
});

it("searches all folders of a workspace that the user may see, and clears the search on navigation", async () => {
  // One folder that refuses its projects must not spoil the search in the others.
  app.forbidden.add("projects lamps");
  await app.start("/workspace/studio");
  const search = page.getByPlaceholder("Search in this workspace");
  // Spaces around the term and the case of its letters must not matter.
  await search.fill(" CHAIR ");
  await app.sees("Lounge chair");
  await app.sees("Stool"); // by its keyword
  await app.misses("Table lamp");
  await search.fill("sofa");
  await app.sees("No matching projects.");
  await app.press("Clear search");
  await app.sees("Lamps");
  await search.fill("sofa");
  await app.misses("Lamps");
  // Escape has to clear the search just as the button did: the folder "Chairs" can be pressed next
  // only if the folders are listed again.
  await userEvent.keyboard("{Escape}");
  await app.press("Chairs");
  await page.getByPlaceholder("Search in this folder").fill("stool");
  await app.misses("Lounge chair");
  // Emptied here so that the last check counts only requests caused by going back. It expects
  // none, as the lists loaded before are still fresh.
  app.calls.length = 0;
  await app.follow("Studio");
  await app.sees("Lamps");
  await expect.element(page.getByPlaceholder("Search in this workspace")).toHaveValue("");
  expect(app.calls).toEqual([]);
});

it("finds nothing in folders that have been closed to the user, and says so when none is left", async () => {
  // Taken before Date.now is mocked, so that both rounds count from the real start.
  const start = Date.now();
  await app.start("/workspace/studio");
  const search = page.getByPlaceholder("Search in this workspace");
  await search.fill("chair");
  await app.sees("Lounge chair");
  // The refusals add up. After the first round "lamps" is still open, so the search runs and finds
  // no chair; after the second no folder is left, and the message speaks of the role instead.
  for (const [call, minutes, text] of [
    ["projects chairs", 1, "No matching projects."],
    ["projects lamps", 2, "Your role doesn't include browsing this workspace."],
  ] as const) {
    app.forbidden.add(call);
    await app.press("Clear search");
    // Lists from the round before must have become stale, or the search would be answered from
    // them and miss the refusal. The search is cleared first, so filling it again makes it look
    // anew.
    vi.spyOn(Date, "now").mockReturnValue(start + minutes * 60_000);
    await search.fill("chair");
    await app.sees(text);
  }
});

it("shows why a list failed to load, and retries", async () => {
  app.broken.add("workspaces");
  await app.start();
  // The reason is part of the message, so a failing platform can be told from an empty list.
  await app.sees("Failed to load workspaces: API error: 503");
  app.broken.clear();
  await app.press("Try again");
  await app.sees("Studio");
});

it.each([
  ["/", "Studio"],
  ["/workspace/studio", "Chairs"],
  ["/workspace/studio/folder/chairs", "Lounge chair"],
])(
  "asks the user to sign in again when a list shows that the session was ended elsewhere (%s)",
  async (path, next) => {
    await app.start(path);
    await app.sees(next);
    // The app isn't told of this. It finds out when a request behind the next press fails, which
    // makes useSession in App check the session again.
    app.isSignedIn = false;
    await app.press(next);
    await app.sees("Your session has ended. Sign in again to go on where you left off.");
  },
);

it.each([
  ["folders studio", "/workspace/studio"],
  ["projects chairs", "/workspace/studio/folder/chairs"],
])("tells a member who may only view why there are no %s, without asking again", async (call, path) => {
  app.forbidden.add(call);
  await app.start(path);
  await app.sees("Your role doesn't include browsing this workspace.");
  // A refusal for lack of rights would only be repeated, so there is neither a button to retry
  // nor, as the count below shows, an automatic second request.
  await app.misses("Try again");
  expect(app.calls.filter((each) => each === call)).toHaveLength(1);
});

it("shows a loading state, not an empty one, while waiting for the window's focus", async () => {
  app.hasFocus = false;
  await app.start();
  await expect.element(page.getByRole("main").getByRole("list")).toHaveAttribute("aria-busy", "true");
  app.hasFocus = true;
  // Changing the flag alone notifies nobody; the event makes the app look at the focus again and
  // let the waiting request go.
  window.dispatchEvent(new Event("focus"));
  await app.sees("Studio");
});

it("shows what was shared meanwhile when the user returns to the window", async () => {
  await app.start("/workspace/studio/folder/chairs");
  await app.sees("Stool");
  const turnTo = (hasFocus: boolean) => {
    app.hasFocus = hasFocus;
    window.dispatchEvent(new Event(hasFocus ? "focus" : "blur"));
  };
  turnTo(false);
  // Without the focus the queries count as offline. The test must wait for that, or the return
  // would be no change and nothing would be loaded again.
  await expect.poll(() => onlineManager.isOnline()).toBe(false);
  app.projects.chairs.push({ ...app.projects.chairs[0], id: "c3", name: "Bench" });
  // Half a minute and a second ahead, so that the list counts as stale on return. The value is
  // computed before the spy is set, since Date.now called inside its own mock would call itself
  // without end.
  const now = Date.now() + 31_000;
  vi.spyOn(Date, "now").mockImplementation(() => now);
  turnTo(true);
  await app.sees("Bench");
});

it("requests a broken image only once", async () => {
  // Has the form of an image address but can't be decoded, so loading it fails without a network.
  const picture = "data:image/png;base64,broken";
  for (const project of app.projects.chairs) Object.assign(project, { picture });
  await app.start("/workspace/studio/folder/chairs");
  await app.sees("Stool");
  await expect.poll(() => document.querySelectorAll("main img")).toHaveLength(0);
  await app.press("Lounge chair");
  await app.press("Go back");
  await app.sees("Stool");
  // Checked once, without polling: a poll would also pass if the image were requested again and
  // removed after failing a second time.
  expect(document.querySelectorAll("main img")).toHaveLength(0);
});

it("keeps the tile's aspect ratio for images of any shape", async () => {
  // Nine times as high as wide, so a tile that took its shape from the image would be far off.
  const tall = "data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' width='10' height='90'/>";
  for (const project of app.projects.chairs) Object.assign(project, { picture: tall });
  await app.start("/workspace/studio/folder/chairs");
  // Measuring before both images have loaded would prove nothing, as they couldn't have stretched
  // the tile yet.
  await expect.poll(() => document.querySelectorAll("main img[data-loaded]")).toHaveLength(2);
  const { width, height } = page.getByRole("button", { name: "Stool" }).element().getBoundingClientRect();
  // toBeCloseTo compares to two decimals by default, so the ratio may differ from 1.333 by less
  // than 0.005.
  expect(width / height).toBeCloseTo(4 / 3);
});

/**
 * Builds a valid record of a download, with changes laid over it last. stored("c1") has the shared
 * id "c1-new", which is the one the platform lists, and so is up to date; passing "c1-old" makes
 * it outdated.
 */
const stored = (uuid: string, changes: Partial<DownloadedProject> = {}): DownloadedProject => ({
  uuid,
  name: `Stored ${uuid}`,
  folderId: "chairs",
  workspaceId: "studio",
  sharedProjectId: `${uuid}-new`,
  localVersion: "1.0.0",
  ...changes,
});

it("shows an icon for a download whose image can't be loaded", async () => {
  app.downloads = [stored("x", { thumbnailUrl: "data:image/png;base64,broken" })];
  await app.start();
  await app.follow("Downloads");
  await app.sees("Stored x");
  await expect.poll(() => document.querySelector("[data-tile][aria-label='Stored x'] svg")).not.toBeNull();
});

it("shows each card's download state and action", async () => {
  app.downloads = [stored("c1", { sharedProjectId: "c1-old" })];
  // Does nothing until a download starts, when the mock puts the promise's resolve here. The test
  // can thus look at the state in between for as long as it needs.
  let finish = (_path: string) => {};
  app.downloadProject = () => new Promise((resolve) => (finish = resolve));
  await app.start("/workspace/studio/folder/chairs");
  await app.sees("Update Available");
  await app.press("Download project");
  await expect.element(page.getByRole("button", { name: "Downloading…", disabled: true })).toBeVisible();
  // The button lies on a card that opens its project, so a press on it must not navigate as well.
  await app.isAt("/workspace/studio/folder/chairs");
  finish("projects/c2.qelt3");
  await app.sees("Downloaded");
  await expect
    .element(page.getByRole("button", { name: "Already downloaded", disabled: true }))
    .toBeVisible();

  // Silences the expected error and records it for the check below.
  const logged = vi.spyOn(console, "error").mockImplementation(() => {});
  vi.spyOn(console, "warn").mockImplementation(() => {});
  app.downloadProject = () => Promise.reject(new Error("Download failed: 404 host/path"));
  await app.press("Update download");
  await expect.poll(() => logged.mock.lastCall?.[0]).toBe("[ProjectCard] download failed");
  // A failed update leaves the old download in place and can be tried again at once.
  await expect.element(page.getByRole("button", { name: "Update download" })).toBeEnabled();
});

it("tells screen readers where the user is, what a search finds and how a download goes", async () => {
  // Looks the region up anew at each call, so a poll doesn't hold on to an element that has been
  // replaced.
  const region = () => document.querySelector(".visually-hidden[role=status]")?.textContent;
  /** Looks already while the action runs: an announcement stays for seconds only. */
  const says = (text: string, act: () => unknown) => Promise.all([expect.poll(region).toBe(text), act()]);
  let finish = (_path: string) => {};
  app.downloadProject = () => new Promise((resolve) => (finish = resolve));
  await app.start("/workspace/studio");
  await app.press("Chairs");
  await expect.element(page.getByRole("heading", { name: "Chairs" })).toHaveFocus();

  const search = page.getByPlaceholder("Search in this folder");
  await says("0 results for nothing like it", () => search.fill("nothing like it"));
  await says("1 result for lounge", () => search.fill("lounge"));
  // The count is the same as before. The term in the text makes it differ, so that the new result
  // is announced too.
  await says("1 result for stool", () => search.fill("stool"));
  // While an input method is composing, Escape belongs to it and takes back the unfinished word.
  // The search must keep its value then, although a plain Escape clears it.
  const undoWord = new KeyboardEvent("keydown", { key: "Escape", isComposing: true, bubbles: true });
  search.element().dispatchEvent(undoWord);
  await expect.element(search).toHaveValue("stool");

  // Matches all three names the button goes through, so the locator finds it throughout. The
  // search for "stool" leaves one card, hence one match.
  const download = page.getByRole("button", { name: /^(Download project|Downloading…|Already downloaded)$/ });
  await says("Downloading Stool", () => download.click());
  await says("Downloaded Stool", () => finish("projects/c2.qelt3"));
  // The button changes its name and state twice without losing the focus, which would throw a
  // keyboard user back to the top of the page.
  await expect.element(download).toHaveFocus();
  // Announcements are taken away again, so they aren't come upon later as if they were content.
  await expect.poll(region).toBe("");
  await app.press("Stool");
  await expect.element(page.getByRole("heading", { name: "Stool" })).toHaveFocus();
});

it("tells screen readers which screen a narrow window's menu has opened", async () => {
  await app.start("/", 700);
  for (const [entry, title] of [
    ["Browse", "Workspaces"],
    ["Downloads", "Downloaded Projects"],
  ]) {
    await app.follow(entry);
    await expect.element(page.getByRole("heading", { name: title, exact: true })).toHaveFocus();
    // Back to the menu, from which the next entry is opened.
    await app.press("Go back");
  }
});

it("marks downloads that are outdated or too new, and updates them", async () => {
  // The first record differs from the platform in its shared id, so it can be updated. The second
  // was made with version 4.0.1, which is beyond what the app can open.
  app.downloads = [stored("c1", { sharedProjectId: "c1-old" }), stored("gone", { localVersion: "4.0.1" })];
  await app.start();
  await app.follow("Downloads");
  await app.sees("Update available");
  await app.sees("Requires a newer app version");
  await app.press("Stored c1");
  await app.sees("Lounge chair"); // as the platform lists it now
  await app.press("Go back");
  await app.press("Update download");
  await app.misses("Update available");
  // The update replaces the record under the same uuid and takes over the platform's current name
  // and shared id.
  expect(app.downloads[0]).toMatchObject({ uuid: "c1", name: "Lounge chair", sharedProjectId: "c1-new" });
});

it("asks before it removes a download, and stays when that fails", async () => {
  const logged = vi.spyOn(console, "error").mockImplementation(() => {});
  app.downloads = [stored("c1")];
  app.removeProject = () => Promise.reject(new Error("disk"));
  await app.start();
  await app.follow("Downloads");
  await app.press("Remove download");
  await app.sees('This will permanently remove "Stored c1" from this device.');
  await app.press("Remove");
  await app.sees("That didn't work. Check your connection and try again.");
  await app.sees("Stored c1");
  app.removeProject = async () => {};
  // The dialog is still open after the failure, so "Remove" can be pressed again without going
  // through the card.
  await app.press("Remove");
  await app.sees("No downloaded projects yet");
  // The failure was told to the user in the dialog and must not be logged as an error besides.
  expect(logged).not.toHaveBeenCalled();
});

it("keeps the focus among the cards after opening or removing one", async () => {
  const tile = (name: string) => page.getByRole("button", { name });
  const removeFirst = async () => {
    await tile("Remove download").first().click();
    await app.press("Remove");
  };
  app.downloads = [stored("x"), stored("y")];
  await app.start();
  await app.follow("Downloads");
  await app.press("Stored y");
  await app.press("Go back");
  // The focus returns to the card that was opened, not to the first one.
  await expect.element(tile("Stored y")).toHaveFocus();
  await removeFirst();
  // Removing "x" takes the focused button out of the page, so the focus moves on to the card that
  // is left.
  await expect.element(tile("Stored y")).toHaveFocus();
  await removeFirst();
  // With no card left, the heading takes the focus, so that it isn't lost to the body.
  await expect.element(page.getByRole("heading", { level: 1 })).toHaveFocus();
});

it("lists downloads whose records have fields of the wrong type", async () => {
  // The cast is needed because the type rules such values out, yet a stored record can hold them.
  // Laid over a valid record, they leave its uuid and the other fields intact.
  const damaged = {
    name: { en: "Chair" },
    thumbnailUrl: 7,
    localVersion: [],
  } as unknown as DownloadedProject;
  app.downloads = [stored("x", damaged), stored("y")];
  await app.start();
  await app.follow("Downloads");
  // A name that isn't a string is replaced by this word, and the other card is listed as usual.
  await app.sees("Project");
  await app.sees("Stored y");
});

it("goes one level deep for a double click", async () => {
  await app.start();
  // Dispatches the events by hand, since detail, the browser's count of clicks in quick
  // succession, can't be set on a real click.
  const click = (name: string, detail: number) => {
    const row = page.getByRole("button", { name }).element();
    const { x, y } = row.getBoundingClientRect();
    const place = { clientX: x + 5, clientY: y + 5, bubbles: true, cancelable: true };
    row.dispatchEvent(new PointerEvent("pointerdown", place));
    row.dispatchEvent(new MouseEvent("click", { ...place, detail }));
  };
  await app.sees("Studio");
  click("Studio", 1);
  await app.sees("Chairs");
  // The second click of a double click hits the row that has just come up in place of the first.
  // It must be ignored, or the user would land a level too deep, while the click with detail 3
  // goes on.
  click("Chairs", 2);
  await app.isAt("/workspace/studio");
  click("Chairs", 3);
  await app.isAt("/workspace/studio/folder/chairs");
});

it("works by keyboard from the account menu to the last confirmation", async () => {
  // Replaced once the deletion starts, so that the test decides when it fails.
  let refuse = () => {};
  app.deleteAccount = () => new Promise((_, reject) => (refuse = () => reject(new Error("offline"))));
  await app.start();
  const trigger = page.getByRole("button", { name: "Ada Lind" });
  (trigger.element() as HTMLElement).focus();
  // Enter opens the menu on its first entry, and ArrowUp goes round from there to the last.
  await app.type("{Enter}{ArrowUp}");
  await expect.element(page.getByRole("menuitem", { name: "Sign Out" })).toHaveFocus();
  await app.type("{Escape}");
  await expect.element(trigger).toHaveFocus();
  const settings = page.getByRole("dialog", { name: "Profile settings" });
  await app.type("{Enter}{Enter}");
  await expect.element(settings).toBeVisible();
  await app.type("{Escape}");
  await expect.element(trigger).toHaveFocus();
  await app.type("{Enter}{Enter}");
  await expect.element(settings).toBeVisible();
  await page.viewport(1000, 700);
  // Waits until the narrow layout is in place. Only then does the next line prove that the dialog
  // has outlived the change.
  await expect.element(page.getByRole("link", { name: "Browse" })).not.toHaveAttribute("aria-current");
  await expect.element(settings).toBeVisible();
  await app.press("Delete account");

  const dialog = page.getByRole("alertdialog", { name: "Delete account" });
  const confirm = page.getByRole("button", { name: "Delete", exact: true });
  await expect.element(page.getByPlaceholder("Type DELETE")).toHaveFocus();
  await app.type(" delet");
  await expect.element(confirm).toBeDisabled();
  // The field now holds " delete ", which must pass for DELETE: case and outer spaces don't count.
  // Enter then confirms.
  await app.type("e {Enter}");
  await expect.element(page.getByRole("button", { name: "Deleting…" })).toBeDisabled();
  // While the deletion runs the dialog can't be closed, as its outcome would go unseen. After the
  // failure Escape works again.
  await app.type("{Escape}{Escape}");
  await expect.element(dialog).toBeVisible();
  refuse();
  await app.sees("That didn't work. Check your connection and try again.");
  await expect.element(confirm).toBeEnabled();
  await app.type("{Escape}");
  await expect.element(dialog).not.toBeInTheDocument();
});

it("warns of another account's sign-in when the session of a user with downloads has ended", async () => {
  app.downloads = [stored("x")];
  await app.start();
  app.isSignedIn = false;
  await app.press("Studio");
  const warning = "Signing in to another account removes the downloads on this device.";
  await app.sees(`Your session has ended. Sign in again to go on where you left off. ${warning}`);
  // Starts the same TestApp again with the session still ended and the download still there, so
  // the warning must also come up without a session lost on the way.
  app.end();
  await app.start();
  await app.sees(warning);
  // An error in the sign-in replaces the view, and the warning has to stay on the new one.
  for (const report of app.authErrorListeners) report("unknown");
  await app.sees("Try again");
  await app.sees(warning);
});

it("says that signing out removes downloads, and signs out to the sign-in screen", async () => {
  app.downloads = [stored("x"), stored("y")];
  await app.start("/workspace/studio");
  await app.press("Ada Lind");
  await page.getByRole("menuitem", { name: "Sign Out" }).click();
  await expect.element(page.getByRole("alertdialog")).toHaveTextContent("removes your 2 downloads");
  // The focus begins on the harmless choice, so an Enter pressed too much doesn't remove the
  // downloads.
  await expect.element(page.getByRole("button", { name: "Cancel", exact: true })).toHaveFocus();
  await app.press("Sign out");
  await app.sees("Welcome to Orbiden");
  // This message is for sessions that ended by themselves, not for a sign-out the user asked for.
  await app.misses("Your session has ended. Sign in again to go on where you left off.");
  await app.isAt("/");
});

it("names the project that the page before this one ended with, until the user goes on", async () => {
  const notice = page.getByText("“Lounge chair” stopped responding and was closed.");
  await app.start("/workspace/studio/folder/chairs");
  await app.press("Lounge chair");
  await app.press("Go back");
  await app.sees("Stool");
  // Looks through the values, so the test doesn't depend on the key. After an orderly return the
  // name must be gone, or the next page would report a project that closed normally.
  await expect.poll(() => Object.values(sessionStorage)).not.toContain("Lounge chair");

  await app.press("Lounge chair");
  await expect.poll(() => Object.values(sessionStorage)).toContain("Lounge chair");
  // Copied before the end and put back after it, to act out a page that died with the viewer open:
  // the tab's storage survives, while everything in memory is new.
  const left = { ...sessionStorage };
  app.end();
  Object.assign(sessionStorage, left);
  app = new TestApp();
  await app.start("/downloads");
  await expect.element(notice).toBeVisible();
  // The name is used up as soon as it is shown, so another reload doesn't repeat the notice.
  expect(Object.values(sessionStorage)).not.toContain("Lounge chair");
  await app.isAt("/downloads");
  await app.follow("Browse");
  await expect.element(notice).not.toBeInTheDocument();
});
