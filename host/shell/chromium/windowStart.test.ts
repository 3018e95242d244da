/*
 * Opens real windows through `openTestWindow` and checks how they start on Linux displays and
 * profiles. The first test samples one pixel of a virtual display while the window opens and
 * compares the colours in the order seen. The second plants a profile lock before the start and
 * passes if the window opens and closes.
 */
import { spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { closeSync, mkdirSync, openSync, readSync, rmSync, symlinkSync } from "node:fs";
import { mkdtemp } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { eventually, openTestWindow } from "./testing/testWindow";

const [WIDTH, HEIGHT] = [1280, 800];
/**
 * A null status means that the program could not be started, so the display test is skipped there.
 */
const hasVirtualDisplay = spawnSync("Xvfb", ["-help"]).status !== null;

/** Reads a pixel beside the pointer from a virtual display's frame buffer, a file in the XWD format. */
function readPixel(frameBuffer: number): string {
  const header = Buffer.alloc(100);
  readSync(frameBuffer, header, 0, header.length, 0);
  const [headerSize, bytesPerLine, colors] = [0, 12, 19].map((field) => header.readUInt32BE(4 * field));
  const pixel = Buffer.alloc(3);
  // The pixels follow the header and the colour table of 12-byte entries. The pixel is at x = 320,
  // y = 200, so it lies 200 lines and 4 * 320 = 1280 bytes further on.
  const start = headerSize + 12 * colors + (HEIGHT / 4) * bytesPerLine + 4 * (WIDTH / 4);
  readSync(frameBuffer, pixel, 0, 3, start);
  return pixel.reverse().toString("hex");
}

test.runIf(hasVirtualDisplay)("the window has its background from the first frame", async () => {
  const folder = await mkdtemp(join(tmpdir(), "orbiden-display-"));
  const screen = ["-screen", "0", `${WIDTH}x${HEIGHT}x24`];
  const display = spawn("Xvfb", ["-displayfd", "1", "-fbdir", folder, ...screen], {
    stdio: ["ignore", "pipe", "ignore"],
  });
  onTestFinished(async () => {
    vi.unstubAllEnvs();
    display.kill();
    await once(display, "exit");
    rmSync(folder, { recursive: true });
  });
  // With `-displayfd`, the server picks a free display number and writes it once it accepts
  // connections.
  const [number] = await once(display.stdout, "data");
  vi.stubEnv("DISPLAY", `:${String(number).trim()}`);
  const frameBuffer = openSync(join(folder, "Xvfb_screen0"), "r");
  const colors = new Set<string>();
  const watch = setInterval(() => colors.add(readPixel(frameBuffer)), 5);
  const window = await openTestWindow({
    files: { "index.html": "<!doctype html><body style='background: #123456'>" },
    settings: { headless: false },
  });
  await eventually(() => [...colors]).toContain("123456");
  clearInterval(watch);
  closeSync(frameBuffer);
  await window.close();
  // A set keeps insertion order, so an extra flash of colour or a different order fails here.
  expect([...colors]).toEqual(["000000", "0f1117", "123456"]);
});

test.runIf(process.platform === "linux")(
  "the window opens in a home folder from another computer",
  async () => {
    const window = await openTestWindow({
      files: { "index.html": "" },
      prepare({ app }) {
        const profile = join(app.userData, "chromium");
        mkdirSync(profile, { recursive: true });
        symlinkSync("another-computer-1234", join(profile, "SingletonLock"));
      },
    });
    await window.close();
  },
);
