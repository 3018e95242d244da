/*
 * Tests the polling hook through a component that renders nothing and copies the hook's result
 * into a shared variable. Each test gets a new detached root, moves fake time forward inside act,
 * then reads that variable and the call counts of the two mocks. Only the interval functions are
 * faked, so promises settle as usual.
 */
import { act } from "react";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { PlatformBridge } from "../platform/platformBridge";
import { PlatformContext } from "../platform/usePlatform";
import { useVerificationPolling } from "./useVerificationPolling";

const onVerified = vi.fn();
const graphql = vi.fn();
const platform = { api: { graphql } } as unknown as PlatformBridge;
const responseWith = (verificationToken: string | null) => ({
  data: { user: { emailDetails: { verificationToken } } },
});
let root: Root;
let state: string;

function Card({ enabled }: { readonly enabled: boolean }) {
  state = useVerificationPolling({ enabled, onVerified });
  return null;
}
const show = (enabled: boolean) =>
  act(async () =>
    root.render(
      <PlatformContext value={platform}>
        <Card enabled={enabled} />
      </PlatformContext>,
    ),
  );
const pass = (seconds: number) => act(() => vi.advanceTimersByTimeAsync(seconds * 1000));

beforeEach(() => {
  vi.stubGlobal("IS_REACT_ACT_ENVIRONMENT", true);
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  vi.clearAllMocks();
  // Set anew for each test, since the second one replaces the default answer with a null token.
  graphql.mockResolvedValue(responseWith("t"));
  root = createRoot(document.createElement("div"));
});
afterEach(async () => {
  await act(async () => root.unmount());
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

it("gives up after 100 requests, and starts over when it is enabled again", async () => {
  await show(true);
  // 500 s hold 100 ticks of 5 s, each with one request. The next tick, at 505 s, sends nothing and
  // gives up.
  await pass(500);
  expect([state, graphql.mock.calls.length]).toEqual(["polling", 100]);
  await pass(5);
  expect(state).toBe("timedOut");
  await pass(50);
  expect(graphql).toHaveBeenCalledTimes(100);
  // Disabling cleans up the effect and enabling runs it afresh with its count at zero, so the next
  // tick sends request 101.
  await show(false);
  await show(true);
  await pass(5);
  expect([state, graphql.mock.calls.length]).toEqual(["polling", 101]);
});

it("sends one request at a time, survives a failure and reports the verification once", async () => {
  let reply = (_: unknown) => {};
  graphql.mockReturnValueOnce(
    new Promise((resolve) => {
      reply = resolve;
    }),
  );
  await show(true);
  // Six ticks pass while the first request is still open, and none of them may send another.
  await pass(30);
  expect(graphql).toHaveBeenCalledTimes(1);
  await act(async () => reply({ errors: [{ message: "busy" }] }));
  graphql.mockResolvedValue(responseWith(null));
  // The first of these six ticks gets the null token and reports it. That clears the interval, so
  // the other five add neither a request nor a report.
  await pass(30);
  expect([graphql.mock.calls.length, onVerified.mock.calls.length]).toEqual([2, 1]);
});
