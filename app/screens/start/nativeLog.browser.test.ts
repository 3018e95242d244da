/*
 * Runs the console patch against a fake phone and checks which lines reach its log and which reach
 * the original console.
 */
import { afterEach, expect, it, vi } from "vitest";
import { FakePhone } from "../../platform/phone/testing/fakePhone";
import {
  NATIVE_LOG_MAX_PER_WINDOW,
  NATIVE_LOG_MESSAGE_MAX_CHARS,
  NATIVE_LOG_WINDOW_MS,
  patchConsoleForXcode,
} from "./nativeLog";

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

it("copies console lines to the phone's log, within its rate and length limits", async () => {
  // Only the date is faked, so it stands still and the lines share one window, while promises and
  // timers go on.
  vi.useFakeTimers({ toFake: ["Date"] });
  const printed = vi.fn();
  vi.stubGlobal("console", { ...console, log: printed, warn: printed });
  patchConsoleForXcode(); // not in a phone's shell
  expect(console.log).toBe(printed);

  const phone = new FakePhone();
  const lines: { tag: string; message: string }[] = [];
  const nativeLog = async (line: (typeof lines)[number]) => {
    lines.push(line);
    // A rejected call must stay without effect on the page, as nobody awaits it.
    throw new Error("nobody listens");
  };
  Object.assign(phone.native.AuthCookies, { nativeLog });
  vi.stubGlobal("Capacitor", phone.shell);
  patchConsoleForXcode();
  // Patching twice would otherwise forward each line twice.
  patchConsoleForXcode();
  console.log("state", { count: 1 }, null);
  console.warn("x".repeat(NATIVE_LOG_MESSAGE_MAX_CHARS + 1));
  await phone.settle();
  expect(lines).toEqual([
    { tag: "JS", message: 'state {"count":1} null' },
    { tag: "JS:warn", message: `${"x".repeat(NATIVE_LOG_MESSAGE_MAX_CHARS)}…[truncated]` },
  ]);

  // Two lines have been counted already, so 38 of these 40 are forwarded, yet all 42 are printed.
  for (let i = 0; i < NATIVE_LOG_MAX_PER_WINDOW; i++) console.log(i);
  await phone.settle();
  expect(lines).toHaveLength(NATIVE_LOG_MAX_PER_WINDOW);
  expect(printed).toHaveBeenCalledTimes(NATIVE_LOG_MAX_PER_WINDOW + 2);
  // The extra millisecond matters: a window ends only when more than its length has passed.
  vi.setSystemTime(Date.now() + NATIVE_LOG_WINDOW_MS + 1);
  console.log("again");
  await phone.settle();
  expect(lines.at(-1)?.message).toBe("again");
});
