/*
 * Drives a real browser window through the shell and checks both sides of it: what the page can
 * do, and what the host is told. One window and one local server, which plays the platform's
 * domain, last for all tests, so a test that changes the page has to leave it usable for the next.
 * The server, the scheme handler and the window's listeners write to two logs that are emptied
 * before each test. What reaches the host later than the page's action is awaited with eventually.
 */
import { truncateSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { type DrivenWindow, eventually, openDrivenWindow } from "./testing/testWindow";

/**
 * The width of 5 is what the tests read to tell that the image was really loaded.
 */
const SVG = '<svg xmlns="http://www.w3.org/2000/svg" width="5" height="4"/>';
/**
 * Leaves out inline scripts and data: images, and the page tries both.
 */
const POLICY = { "Content-Security-Policy": "script-src 'self'; img-src 'self' app-asset:" };
const BIG_FILE = 100 * 2 ** 20;

let opened: DrivenWindow;
let served: string[] = [];
let events: unknown[] = [];

/** Serves the whole platform domain. */
const platform = createServer((request, response) => {
  const isFrame = request.url === "/frame";
  served.push(`${request.headers["x-forwarded-host"]}${request.url}`);
  response.setHeader("Content-Type", isFrame ? "text/html" : "image/svg+xml");
  // One click follows the link and then asks for three more windows from a timer, where href is
  // the link's own address. The array from map is truthy whatever the calls return, so the write
  // runs in any case and shows the test that they are over.
  const link =
    '<a target="_blank" href="https://outside.example/d" onclick="setTimeout(() => [1, 2, 3].map(() => window.open(href)) && document.write(1))"><img src="https://cdn.orbiden.example/p"></a>';
  response.end(isFrame ? link : SVG);
});

/**
 * The method name picks the kind of answer, and an unknown one returns its arguments. The letter é
 * takes two bytes in UTF-8, so a length counted in bytes would differ from one counted in
 * characters.
 */
async function handleCall(_group: string, method: string, args: readonly unknown[]): Promise<unknown> {
  if (method === "fail") throw new Error("Download failed: 404 host/path");
  if (method === "bytes") return new Uint8Array(args[0] as number).fill(7);
  if (method === "long") return { text: "é".repeat(args[0] as number) };
  return method === "nothing" ? undefined : args;
}

beforeAll(async () => {
  // The server has to listen first, because its port goes into the window's settings.
  await new Promise<void>((resolve) => platform.listen(0, "127.0.0.1", resolve));
  opened = await openDrivenWindow({
    settings: { localPlatform: `http://127.0.0.1:${(platform.address() as AddressInfo).port}` },
    files: {
      "index.html": `<!doctype html><title>Page</title><iframe srcdoc="inner"></iframe>
        <a id="outside" href="https://outside.example/a">a</a>
        <a id="blank" target="_blank" href="https://outside.example/b">b</a>
        <a id="mail" href="mailto:a@b.example">c</a>
        <script>document.title = "inline ran";</script><script src="first.js"></script>`,
      "first.js": "globalThis.seenFirst = typeof channel;",
      "next.html": "<!doctype html><title>Next</title>",
    },
    options: {
      onCall: handleCall,
      // Logs each address it is asked about, and lets only next.html through.
      mayNavigate: (url) => {
        events.push(url);
        return url.endsWith("/next.html");
      },
      keyCommands: [
        { key: "F12", run: () => events.push("F12") },
        { key: "Escape", whileFullScreen: true, run: () => opened.window.setFullScreen(false) },
        { key: "I", modifiers: ["meta", "alt"], run: () => events.push("I") },
      ],
    },
    prepare({ session }, folder) {
      session.declarePrivilegedSchemes(["app-asset"]);
      session.handleScheme("app-asset", async (url) => {
        served.push(url);
        if (url.endsWith("none")) return { status: 404, body: "Not Found" };
        return { status: 200, body: { file: join(folder, new URL(url).pathname) } };
      });
      session.onBeforeRequest((url) =>
        url.startsWith("file:///assets/") ? url.replace("file:///assets", "app-asset://") : null,
      );
      session.onResponseHeaders((url) => (url.startsWith("file://") ? POLICY : {}));
      session.setPermissionHandler((name) => name !== "geolocation" && name !== "usb");
      // These files lie beside the page's folder and not in it, so the page gets them through the
      // scheme only.
      writeFileSync(join(folder, "p.svg"), SVG);
      writeFileSync(join(folder, "big.bin"), "");
      // Extends the empty file with zeros, so the test process never holds its 100 MiB in memory.
      truncateSync(join(folder, "big.bin"), BIG_FILE);
    },
  });
  const { window } = opened;
  window.on("newWindow", (url) => events.push(`new ${url}`));
  window.on("startLoading", () => events.push("startLoading"));
  window.on("enterFullScreen", () => events.push("enterFullScreen"));
  window.on("leaveFullScreen", () => events.push("leaveFullScreen"));
  window.on("maximize", () => events.push("maximize"));
  window.on("unmaximize", () => events.push("unmaximize"));
  // The arguments are kept as one array of code, name and address.
  window.on("loadFailed", (...failure) => events.push(failure));
  window.on("pageProcessGone", (reason) => events.push(reason));
});
afterAll(async () => {
  // The window is undefined if opening it failed, and the server still has to be closed then.
  await opened?.close();
  platform.close();
});
beforeEach(() => {
  // The listeners read the variables at each event, so they go on with the new arrays.
  served = [];
  events = [];
});

test("calls cross the bridge with their values, bytes and messages", async () => {
  const results = await opened.page.evaluate(async () => {
    const { channel } = globalThis;
    const bytes = await channel.call<Uint8Array>("files", "bytes", 300_000);
    return {
      first: Reflect.get(globalThis, "seenFirst"),
      echo: await channel.call("any", "echo", { a: [1, null, "x"] }, undefined),
      nothing: typeof (await channel.call("any", "nothing")),
      bytes: [bytes.constructor.name, bytes.length, bytes[299_999]],
      long: (await channel.call<{ text: string }>("any", "long", 100_000)).text.length,
      failure: await channel.call("any", "fail").catch((error: Error) => error.message),
    };
  });
  // The first script of the page already found the channel. The trailing undefined argument
  // doesn't arrive, so the echo holds one value, and the error's message comes without any
  // addition.
  expect(results).toEqual({
    first: "object",
    echo: [{ a: [1, null, "x"] }],
    nothing: "undefined",
    bytes: ["Uint8Array", 300_000, 7],
    long: 100_000,
    failure: "Download failed: 404 host/path",
  });
});

test("events reach every callback until it is removed", async () => {
  const { page, window } = opened;
  await page.evaluate(() => {
    const seen: unknown[] = [];
    Object.assign(globalThis, { seen });
    const callback = (value: unknown) => seen.push(value);
    // The same callback is registered twice and runs twice. Each remover ends one registration
    // only: the first change is seen two times, then the stop event calls one remover, and the
    // last change is seen once.
    const removers = [channel.on("change", callback), channel.on("change", callback)];
    channel.on("stop", removers[0]);
  });
  window.send("change", { at: 1 });
  window.send("stop");
  window.send("change", 2);
  await eventually(() => page.evaluate("seen")).toEqual([{ at: 1 }, { at: 1 }, 2]);
});

test("the page reads custom schemes, and obeys the host's policy", async () => {
  const results = await opened.page.evaluate(async () => {
    // Resolves in both cases, so a refused image gives a value to compare instead of a promise
    // that never settles.
    const image = (src: string) =>
      new Promise((resolve) => {
        const element = new Image();
        element.onload = () => resolve(element.naturalWidth);
        element.onerror = () => resolve("refused");
        element.src = src;
      });
    const viaXhr = new Promise((resolve) => {
      const request = new XMLHttpRequest();
      request.open("GET", "app-asset:///p.svg");
      request.onload = () => resolve(request.responseText);
      request.send();
    });
    const viaFetch = await fetch(new Request("app-asset:///p.svg"));
    return {
      image: await image("app-asset:///p.svg"),
      fetch: [viaFetch.status, viaFetch.headers.get("Content-Type"), await viaFetch.text()],
      rewritten: (await fetch("/assets/p.svg")).status,
      missing: (await fetch("app-asset:///none")).status,
      xhr: await viaXhr,
      outsidePolicy: await image("data:image/svg+xml,<svg/>"),
      title: document.title,
    };
  });
  // The title is still "Page", because the policy kept the inline script from changing it.
  expect(results).toEqual({
    image: 5,
    fetch: [200, "image/svg+xml", SVG],
    rewritten: 200,
    missing: 404,
    xhr: SVG,
    outsidePolicy: "refused",
    title: "Page",
  });
  // A set, as the same file is requested several times. The rewritten address shows up under the
  // scheme, and nothing went to the platform.
  expect(new Set(served)).toEqual(new Set(["app-asset:///p.svg", "app-asset:///none"]));
});

test("a large file streams through the host without being held there", async () => {
  const before = process.memoryUsage().rss;
  let peak = before;
  // The peak may lie between start and end, so the memory is sampled all through the transfer.
  const watch = setInterval(() => {
    peak = Math.max(peak, process.memoryUsage().rss);
  }, 5);
  const length = await opened.page.evaluate(async () => {
    const response = await fetch("app-asset:///big.bin");
    return (await response.arrayBuffer()).byteLength;
  });
  clearInterval(watch);
  expect(length).toBe(BIG_FILE);
  // Holding the whole file would add at least 100 MiB to this process, and half of that is the
  // limit.
  expect(peak - before).toBeLessThan(BIG_FILE / 2);
});

test("only the page can reach the host", async () => {
  const { page, folder } = opened;
  // The first frame is the page itself, and the second its srcdoc frame, which must not see the
  // channel.
  const frame = page.frames()[1];
  const leaks = "Object.getOwnPropertyNames(globalThis).filter((name) => /^(line|channel)/.test(name))";
  expect(await frame.evaluate(leaks)).toEqual([]);
  const statusOf = (path: string) => page.evaluate(async (url) => (await fetch(url)).status, path);
  // A file in the page's folder is served, and one in the folder above it is not, although both
  // exist.
  expect(await statusOf(join(folder, "page/first.js"))).toBe(200);
  expect(await statusOf(join(folder, "p.svg"))).toBe(404);

  const cookies = await page.context().cookies();
  // The page's scripts can't read an httpOnly cookie, so document.cookie is empty below.
  expect(cookies).toEqual([expect.objectContaining({ httpOnly: true, sameSite: "Strict" })]);
  expect(await page.evaluate(() => document.cookie)).toBe("");
});

test("the page stays where it is, and opens no window", async () => {
  const { page } = opened;
  // A plain click is a navigation, which mayNavigate logs and refuses. A link with a blank target
  // and window.open are reported as new windows instead.
  await page.click("#outside");
  await page.click("#blank");
  // What this click reports isn't compared. The count of pages below shows that it opened none.
  await page.click("#outside", { modifiers: ["Control"] });
  await page.click("#mail");
  expect(await page.evaluate(() => window.open("https://outside.example/c"))).toBeNull();
  // The order is left open, and further events are allowed.
  await eventually(() => events).toEqual(
    expect.arrayContaining([
      "https://outside.example/a",
      "new https://outside.example/b",
      "mailto:a@b.example",
      "new https://outside.example/c",
    ]),
  );
  expect(page.context().pages()).toHaveLength(1);
  expect(page.url()).toMatch(/\/page\/index\.html$/);
});

test("platform frames come from the local platform, and open one window per click", async () => {
  const { page } = opened;
  await page.evaluate(() => {
    const frame = document.createElement("iframe");
    frame.src = "https://www.orbiden.example/frame";
    document.body.append(frame);
  });
  // Both the frame and the image inside it, from another host of the platform, were asked of the
  // local server.
  await eventually(() => served).toEqual(["www.orbiden.example/frame", "cdn.orbiden.example/p"]);
  // The index counts from zero, so this is the added frame and not the srcdoc frame of the page.
  await page.frameLocator("iframe >> nth=1").locator("a").click();
  await page.frameLocator("iframe >> nth=1").getByText("1").waitFor(); // writing removes all listeners
  // The key comes after the window requests, so any further window would be logged before it. It
  // also shows that the host's keys work after the write.
  await page.keyboard.press("F12");
  await eventually(() => events).toEqual(["new https://outside.example/d", "F12"]);
  // Takes the frame away again, as the next tests use the same page.
  await page.evaluate(() => document.querySelectorAll("iframe")[1].remove());
  expect(page.context().pages()).toHaveLength(1);
});

test("the host's keys never reach the page", async () => {
  const { page, window } = opened;
  await page.evaluate(() => {
    Object.assign(globalThis, { keys: [] });
    addEventListener("keydown", ({ key }) => Reflect.get(globalThis, "keys").push(key), { capture: true });
  });
  // F12 is kept from the page altogether. Of Alt+Meta+i the page sees the two modifiers but not
  // the letter, while a plain i gets through. Escape does too, as its command applies in full
  // screen only.
  for (const key of ["a", "F12", "Alt+Meta+i", "i", "Escape"]) await page.keyboard.press(key);
  expect(await page.evaluate("keys")).toEqual(["a", "Alt", "Meta", "i", "Escape"]);
  await eventually(() => events).toEqual(["F12", "I"]);

  window.setFullScreen(true);
  await eventually(() => window.isFullScreen()).toBe(true);
  await page.keyboard.press("Escape");
  await eventually(() => window.isFullScreen()).toBe(false);
  // Now the window was in full screen, so this Escape went to the host, and the count stays at the
  // five keys from before.
  expect(await page.evaluate("keys.length")).toBe(5);
});

test("F11 toggles full screen, and reaches the page", async () => {
  const { page, window } = opened;
  await page.evaluate("presses = 0; addEventListener('keydown', () => presses++)");
  // The first press enters full screen and the second leaves it. Each waits for the state, or the
  // second could come before the window has changed.
  for (const isFullScreen of [true, false]) {
    await page.keyboard.press("F11");
    await eventually(() => window.isFullScreen()).toBe(isFullScreen);
  }
  expect(await page.evaluate("presses")).toBe(2);
});

test("the browser's own shortcuts are cancelled, and editing keys are not", async () => {
  const { page } = opened;
  await page.evaluate(() => {
    const cancelled: boolean[] = [];
    Object.assign(globalThis, { cancelled });
    // The state is read while the event bubbles through the body and is then stopped, so a
    // listener that waits for it at the window would cancel too late.
    document.body.onkeydown = (event) => {
      event.stopPropagation();
      // Control and Shift have keydown events of their own, and counting them would shift the list
      // against the keys.
      if (!["Control", "Shift"].includes(event.key)) cancelled.push(event.defaultPrevented);
    };
  });
  const browserKeys = ["F1", "F3", "F7", "Shift+Escape", "Control+Shift+Delete", "ControlOrMeta+p"];
  // Some differ from a browser shortcut by one modifier: Control+Delete has no Shift, Escape has
  // none either, and p comes without Control.
  const editingKeys = ["ControlOrMeta+c", "ControlOrMeta+Shift+z", "Control+Delete", "Escape", "p"];
  for (const key of [...browserKeys, ...editingKeys]) await page.keyboard.press(key);
  expect(await page.evaluate("cancelled")).toEqual([
    ...browserKeys.map(() => true),
    ...editingKeys.map(() => false),
  ]);
});

test("a text field shows no browser menu", async () => {
  const isCancelled = await opened.page.evaluate(() => {
    const field = document.body.appendChild(document.createElement("input"));
    // Dispatching returns false if a listener cancelled the event, which is what keeps the menu
    // away.
    return !field.dispatchEvent(new MouseEvent("contextmenu", { cancelable: true }));
  });
  expect(isCancelled).toBe(true);
});

test("the window emits its state changes", async () => {
  const { window } = opened;
  window.maximize();
  // Each change is awaited before the next is asked for, as the window takes some time to follow.
  await eventually(() => window.isMaximized()).toBe(true);
  window.unmaximize();
  await eventually(() => window.isMaximized()).toBe(false);
  window.minimize();
  await eventually(() => window.isMinimized()).toBe(true);
  window.restore();
  await eventually(() => window.isMinimized()).toBe(false);
  window.setFullScreen(true);
  await eventually(() => window.isFullScreen()).toBe(true);
  window.setFullScreen(false);
  // Minimizing and restoring have no listener here and so leave no entry, and they must not be
  // reported as one of the four others.
  await eventually(() => events).toEqual(["maximize", "unmaximize", "enterFullScreen", "leaveFullScreen"]);
});

test("the host decides every permission, without a prompt", async () => {
  const outcomes = await opened.page.evaluate(async () => ({
    geolocation: (await navigator.permissions.query({ name: "geolocation" })).state,
    storage: (await navigator.permissions.query({ name: "persistent-storage" })).state,
    usb: await Reflect.get(navigator, "usb")
      .requestDevice({ filters: [] })
      .catch((error: Error) => error.name),
  }));
  // The handler refuses geolocation and usb by name and grants the rest. An answer has to come at
  // once, since nobody is there to click on a prompt.
  expect(outcomes).toEqual({ geolocation: "denied", storage: "granted", usb: "SecurityError" });
});

test("a reload and a navigation restart the bridge", async () => {
  const { page, window, folder } = opened;
  await page.evaluate(() => channel.on("change", () => channel.call("late", "change")));
  await page.reload();
  await eventually(() => events).toContain("startLoading");
  // The page's scripts started anew with the reload, so this call needs a bridge that was set up
  // again.
  expect(await page.evaluate(() => channel.call("any", "echo", 1))).toEqual([1]);

  // The one address that mayNavigate allows.
  await page.evaluate(() => location.assign("next.html"));
  await page.waitForURL(/next\.html$/);
  expect(await page.title()).toBe("Next");

  const missing = join(folder, "page/missing.html");
  // A failed load is told twice, by the rejected promise and by the loadFailed event, with the
  // same code.
  await expect(window.loadFile(missing)).rejects.toThrow(/^ERR_FILE_NOT_FOUND \(-6\) loading 'file:/);
  expect(events).toContainEqual([-6, "ERR_FILE_NOT_FOUND", `file://${missing}`]);
  // Brings the page back for the test that follows.
  await window.loadFile(join(folder, "page/index.html"));
});

test("a crash of the page is reported, and the window can load it again", async () => {
  const { window, folder, page } = opened;
  const closed = vi.fn();
  window.on("closed", closed);
  const devtools = await page.context().newCDPSession(page);
  // The answer to this command may never come properly, as the page dies from it, and the
  // rejection must not fail the test run.
  devtools.send("Page.crash").catch(() => {});
  await eventually(() => events).toContain("crashed");
  // The window outlives its page, and the load below must succeed in it.
  expect(closed).not.toHaveBeenCalled();
  await window.loadFile(join(folder, "page/index.html"));
});
