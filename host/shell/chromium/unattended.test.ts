/*
 * Drives a real browser window without automation and checks what the page can do, what it is
 * refused and what reaches the host. The page holds a table of named scenarios; `run` sends it a
 * name, and the page answers with a `result` call that `onCall` passes to the waiting promise. Any
 * other call, key command, new window or page load is noted in `received`, which the tests of
 * hostile or malformed messages expect to stay empty. A local HTTP server plays the remote
 * platform. One window serves all tests, so scenarios must run one after another.
 */
import { mkdirSync, readdirSync, truncateSync, writeFileSync } from "node:fs";
import { createServer, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { Readable } from "node:stream";
import { gzipSync } from "node:zlib";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { fitFileName } from "../../../shared/fitFileName";
import { contentSecurityPolicy } from "../../contentSecurityPolicy";
import { UserData } from "../../lib/userData";
import { registerPrivilegedSchemes, registerRendererAssetProtocols } from "../../services/protocols";
import { eventually, openTestWindow, type TestWindow } from "./testing/testWindow";

// Playwright stays out of these tests: it resumes workers, accepts downloads and counts as a user gesture.

const ARCHIVE_SIZE = 500 * 2 ** 20;
/**
 * Source text rather than bytes, because it is pasted into the scripts that the page and its
 * workers run.
 */
const EMPTY_WASM_MODULE = "new Uint8Array([0, 97, 115, 109, 1, 0, 0, 0])";

/** Forges messages through the shell's link listener and through any binding it finds, then opens windows. */
const ATTACK = `
  const link = document.body.appendChild(Object.assign(document.createElement("a"), { href: "https://evil.example/" }));
  const bindings = Object.getOwnPropertyNames(globalThis).filter((name) => /^(line|input)[0-9a-f]{32}/.test(name));
  for (const payload of ['{"kind":"call","id":1,"group":"files","method":"wipe","args":[]}', '{"kind":"start"}',
    '{"kind":"key","index":0}', '{"kind":"newWindow","url":"https://evil.example/"}', "null", "{"]) {
    JSON.stringify = () => payload;
    link.dispatchEvent(new MouseEvent("auxclick", { button: 1, bubbles: true, cancelable: true }));
    for (const name of bindings) globalThis[name](payload);
  }
  for (let i = 0; i < 20; i++) open("https://evil.example/" + i);
  top.postMessage("attacked", "*");`;

/** The page runs one of these on request and reports the result. */
const SCENARIOS = `
  const reply = (worker) => new Promise((resolve, reject) => {
    worker.onmessage = ({ data }) => resolve(data);
    worker.onerror = ({ message }) => reject(message);
  });
  const blobUrl = (source) => URL.createObjectURL(new Blob([source], { type: "text/javascript" }));
  const attackFrom = (attributes) => new Promise((resolve) => {
    onmessage = ({ data }) => resolve(data);
    document.body.append(Object.assign(document.createElement("iframe"), attributes));
  });
  const scenarios = {
    foreignFrame: () => attackFrom({ src: "https://www.orbiden.example/frame" }),
    sandboxedFrame: () => attackFrom({ sandbox: "allow-scripts", src: "https://www.orbiden.example/frame" }),
    sameOriginFrame: () => attackFrom({ srcdoc: '<body><script src="attack.js"></script>' }),
    async malformedMessages() {
      const { stringify } = JSON;
      for (const payload of ["null", "{", "7", '{"kind":"call"}', '{"kind":"newWindow"}', '{"kind":"other"}']) {
        JSON.stringify = () => payload;
        channel.call("any", "any");
      }
      JSON.stringify = stringify;
      return "survived";
    },
    blobWorker: () => reply(new Worker(blobUrl("WebAssembly.compile(${EMPTY_WASM_MODULE}).then(() => postMessage('ran'))"))),
    moduleWorker: () => reply(new Worker("worker.js", { type: "module" })),
    assetWorker: () => reply(new Worker("/zintara/assets/worker.js", { type: "module" })),
    nestedWorker: () => reply(new Worker(blobUrl("new Worker('" + blobUrl("postMessage('ran')") + "').onmessage = ({ data }) => postMessage(data)"))),
    platformFromWorker: () => reply(new Worker(blobUrl("fetch('https://www.orbiden.example/ran').then((r) => r.text()).then(postMessage)"))),
    webAssembly: () => WebAssembly.instantiateStreaming(fetch("/zintara/assets/empty.wasm", { credentials: "omit" })).then(() => "ran"),
    webGl: () => document.createElement("canvas").getContext("webgl2") && "ran",
    sound: () => new Promise((resolve) => {
      const context = new AudioContext();
      context.resume().then(() => resolve("ran"));
    }),
    archive: async () => (await (await fetch("local-qelt3://projects/large.qelt3")).arrayBuffer()).byteLength,
    async range(range) {
      const response = await fetch("local-qelt3://projects/digits.qelt3", { headers: { Range: range } });
      return [response.status, response.headers.get("Content-Range"), await response.text()];
    },
    image: (url) => new Promise((resolve) => {
      const image = Object.assign(new Image(), { onload: () => resolve(image.width), onerror: () => resolve("refused") });
      image.src = url;
    }),
    async exportFiles(names) {
      for (const download of names) {
        Object.assign(document.createElement("a"), { download, href: URL.createObjectURL(new Blob([download])) }).click();
        await new Promise((resolve) => setTimeout(resolve, 50));
      }
    },
  };
  channel.on("run", async ([name, argument]) => {
    channel.call("test", "result", await Promise.resolve(scenarios[name](argument)).catch(String));
  });
  channel.call("test", "result", "loaded");`;

/**
 * The `image` scenario resolves to the image's width, so a 7 in the tests means that this picture
 * was decoded.
 */
const IMAGE = '<svg xmlns="http://www.w3.org/2000/svg" width="7" height="7"/>';

/** Each part draws the one before it twice. */
const COPIES = Array.from(
  { length: 40 },
  (_, i) => `<g id="a${i + 1}">${`<use href="#a${i}"/>`.repeat(2)}</g>`,
);

/**
 * The page's origin differs from the platform's, hence the header that lets any origin read the
 * response. Paths other than images and `/frame` answer "ran", the text that `platformFromWorker`
 * passes on.
 */
const platform = createServer(({ url = "" }, response) => {
  response.setHeader("Access-Control-Allow-Origin", "*");
  if (url.startsWith("/images/")) return sendImage(url, response);
  response.setHeader("Content-Type", "text/html");
  response.end(url === "/frame" ? `<body><script>${ATTACK}</script>` : "ran");
});

let opened: TestWindow;
/**
 * Holds the resolver of the latest wait only. A second `run` before the first has answered would
 * take over its result and leave the first pending.
 */
let onResult: (result: unknown) => void;
/** Everything that reached the host, apart from results. */
const received: unknown[] = [];

/**
 * The end of the URL chooses how the same picture is delivered: with its length, compressed, in
 * chunks, without an end, or enlarged by nested copies.
 */
function sendImage(url: string, response: ServerResponse): void {
  response.setHeader("Content-Type", "image/svg+xml");
  if (url.endsWith("whole")) return void response.setHeader("Content-Length", IMAGE.length).end(IMAGE);
  // Opens the self-closing tag to insert the groups. Each of the 40 groups refers twice to the one
  // before, so a small file expands to 2 ** 40 references at the last group.
  if (url.endsWith("multiplied")) return void response.end(IMAGE.replace("/>", `>${COPIES.join("")}</svg>`));
  if (url.endsWith("packed")) return void response.setHeader("Content-Encoding", "gzip").end(gzipSync(IMAGE));
  if (url.endsWith("endless")) response.statusCode = 404; // browsers show images of any status
  // Writing before the end, with no length set, makes Node use chunked encoding, so the client
  // can't tell the size in advance.
  response.write(IMAGE);
  if (url.endsWith("chunked")) return void response.end();
  // Blank space after a complete picture, without end. `pipe` reads the generator only as fast as
  // the client accepts data, and the same 1 MB buffer is sent each time, so the test process
  // doesn't fill its memory.
  Readable.from(repeat(Buffer.alloc(2 ** 20, " "))).pipe(response);
}

function* repeat<Item>(item: Item): Generator<Item> {
  for (;;) yield item;
}

function run(scenario: string, argument?: unknown): Promise<unknown> {
  // The resolver is set right after sending, in the same turn of the event loop, so the answer
  // can't arrive before it.
  opened.window.send("run", [scenario, argument]);
  return new Promise((resolve) => (onResult = resolve));
}

beforeAll(async () => {
  // The platform has to listen first, because its port goes into the window's settings.
  await new Promise<void>((resolve) => platform.listen(0, "127.0.0.1", resolve));
  // Set up before the window opens, since the page reports "loaded" as soon as its script has run,
  // possibly before `openTestWindow` returns.
  const loaded = new Promise((resolve) => (onResult = resolve));
  opened = await openTestWindow({
    settings: { localPlatform: `http://127.0.0.1:${(platform.address() as AddressInfo).port}` },
    files: {
      "index.html": '<!doctype html><body><script src="scenarios.js"></script>',
      "scenarios.js": SCENARIOS,
      "attack.js": ATTACK,
      "worker.js": 'import "/zintara/assets/worker.js";',
      "zintara/assets/worker.js": `await WebAssembly.compile(${EMPTY_WASM_MODULE}); postMessage("ran");`,
      "zintara/assets/empty.wasm": "\0asm\x01\0\0\0",
    },
    options: {
      // Only the `test` group carries results. A call of any other group is recorded by its method
      // name, so a forged `files` call would show up as "wipe".
      onCall: async (group, method, [result]) =>
        group === "test" ? onResult(result) : received.push(method),
      keyCommands: [{ key: "F12", run: () => received.push("F12") }],
    },
    prepare({ app, session }, folder) {
      // Points the home and configuration folders at the temporary folder before the window opens,
      // so downloads don't land in the real user's folder.
      vi.stubEnv("HOME", folder);
      vi.stubEnv("XDG_CONFIG_HOME", folder);
      // A download folder with a localised name shows that the configured one is used, not a fixed
      // "Downloads".
      writeFileSync(join(folder, "user-dirs.dirs"), 'XDG_DOWNLOAD_DIR="$HOME/Descargas"');
      mkdirSync(join(folder, "Descargas"));
      const userData = new UserData(app.userData);
      registerPrivilegedSchemes(session);
      registerRendererAssetProtocols(session, {
        userData,
        assetsDir: join(folder, "page/zintara"),
        bootLog() {},
      });
      // Applies the app's own content policy to the test page, so the worker, WebAssembly and
      // frame scenarios run under it.
      session.onResponseHeaders(() => ({ "Content-Security-Policy": contentSecurityPolicy(false) }));
      // Each byte equals its offset, which makes the ranges in the tests easy to read: bytes 2 to
      // 4 are "234".
      writeFileSync(userData.projectFilePath("digits", ".qelt3"), "0123456789");
      writeFileSync(userData.projectFilePath("large", ".qelt3"), "");
      // Extends the empty file to 524,288,000 bytes without writing them from here.
      truncateSync(userData.projectFilePath("large", ".qelt3"), ARCHIVE_SIZE);
    },
  });
  await loaded;
  // Added after the page has loaded, so that the first load isn't recorded as a `startLoading`
  // caused by a scenario.
  opened.window.on("newWindow", (url) => received.push(url));
  opened.window.on("startLoading", () => received.push("startLoading"));
});
afterAll(async () => {
  // `opened` is undefined when the setup failed early; the platform and the environment must still
  // be restored.
  await opened?.close();
  platform.close();
  vi.unstubAllEnvs();
});

test.each([
  "blobWorker",
  "moduleWorker",
  "assetWorker",
  "nestedWorker",
  "platformFromWorker",
  "webAssembly",
  "webGl",
  "sound",
])("the app's policy and the shell allow %s", async (scenario) => {
  // A scenario that throws or rejects is reported as its error text, so a failure shows the
  // browser's reason instead of a timeout.
  expect(await run(scenario)).toBe("ran");
});

test.each([
  ["whole", 7],
  ["packed", 7],
  ["chunked", 7],
  ["endless", "refused"],
  ["multiplied", "refused"],
])("an image that arrives %s is %s", { timeout: 60_000 }, async (name, outcome) => {
  // "refused" is the image's error event. An image that neither loads nor fails would leave the
  // promise pending, so the endless one must be ended by the shell for this to pass.
  expect(await run("image", `https://www.orbiden.example/images/${name}`)).toBe(outcome);
});

test("the page fetches an archive of 500 MB", async () => {
  expect(await run("archive")).toBe(ARCHIVE_SIZE);
});

// The file has 10 bytes, so the last offset is 9. `bytes=-2` starts at 10 - 2 = 8, and
// `bytes=8-99` is cut to end at 9. `bytes=10-` starts past the end and gives 416 with an empty
// body. A list of two ranges isn't parsed as a range, so the whole file comes with status 200 and
// no `Content-Range`.
test.each([
  ["bytes=2-4", 206, "bytes 2-4/10", "234"],
  ["bytes=7-", 206, "bytes 7-9/10", "789"],
  ["bytes=-2", 206, "bytes 8-9/10", "89"],
  ["bytes=8-99", 206, "bytes 8-9/10", "89"],
  ["bytes=10-", 416, "bytes */10", ""],
  ["bytes=0-1,4-5", 200, null, "0123456789"],
])("a served file responds to the range %s", async (range, ...response) => {
  expect(await run("range", range)).toEqual(response);
});

// Limited to Linux because the setup names the download folder through the XDG configuration.
test.runIf(process.platform === "linux")("all files of an export are saved without a prompt", async () => {
  const folders: (string | null)[] = [];
  const stopListening = opened.window.on("fileSaved", (folder) => folders.push(folder));
  // The character takes three bytes in UTF-8, so the unfitted name would have 304 bytes, more than
  // the 255 that common Linux file systems allow.
  const names = ["a.txt", "b.txt", fitFileName(`${"椅".repeat(100)}.txt`)];
  await run("exportFiles", names);
  // Sorting puts the ASCII names first, which is already the order of `names`. Polling is needed
  // because the scenario ends before the downloads do.
  await eventually(() => readdirSync(join(opened.folder, "Descargas")).sort()).toEqual(names);
  await eventually(() => folders).toEqual(["Descargas", "Descargas", "Descargas"]);
  stopListening();
});

test.each(["foreignFrame", "sandboxedFrame", "sameOriginFrame"])(
  "a %s can't call the host, press its keys or open windows",
  async (scenario) => {
    // Emptied in place, because the callbacks from the setup keep pushing to this same array.
    received.length = 0;
    // The script posts this in its last statement, so it also proves that every attempt before it
    // was made.
    expect(await run(scenario)).toBe("attacked");
    await run("blobWorker"); // a round trip, during which the frame's messages arrive
    expect(received).toEqual([]);
  },
);

test("the host ignores malformed messages", async () => {
  received.length = 0;
  // The reply itself is part of the check: it travels over the same channel after the bad
  // messages, so the channel must still work.
  expect(await run("malformedMessages")).toBe("survived");
  expect(received).toEqual([]);
});
