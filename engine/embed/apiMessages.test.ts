/*
 * Checks the message helpers: which buffers are transferred, which names count as engine events,
 * and the form of a request id.
 */
import { expect, it, vi } from "vitest";
import { createRequestId, isApiEvent, postMessageWithTransfer } from "./apiMessages";

it("transfers each buffer of a message once, also of one that refers to itself", () => {
  const [first, second] = [new ArrayBuffer(1), new ArrayBuffer(2)];
  const message = { first, nested: [{ second, first }, new Uint8Array(3), null], self: {} };
  message.self = message;
  const postMessage = vi.fn();
  postMessageWithTransfer({ postMessage }, message);
  // The buffer behind the `Uint8Array` is absent, because the walk skips views.
  expect(postMessage).toHaveBeenCalledWith(message, "*", [first, second]);
});

it("knows events by their values, and makes ids of four bytes", () => {
  expect(["mouse_move", "MOUSE_MOVE"].map(isApiEvent)).toEqual([true, false]);
  expect(createRequestId()).toMatch(/^\d{1,3}(-\d{1,3}){3}$/);
});
