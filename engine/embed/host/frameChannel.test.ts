import { expect, it, onTestFinished, vi } from "vitest";
import type { ApiMessage } from "../messageProtocol";
import { FrameChannel } from "./frameChannel";

it("keeps its listeners when the frame has got another page", async () => {
  let receive = (_event: object) => {};
  vi.stubGlobal("window", {
    addEventListener: (_type: string, listener: typeof receive) => {
      receive = listener;
    },
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  const subscribed = new Set<unknown>();
  const contentWindow = {
    postMessage(message: ApiMessage) {
      if (message.method === "addEventListener")
        subscribed.add((message.data as { eventType: string }).eventType);
      queueMicrotask(() => receive({ data: message, source: contentWindow }));
    },
  };
  const frame = { src: "https://shop.example/viewer?apiId=1", contentWindow };
  const channel = new FrameChannel(frame as unknown as HTMLIFrameElement);
  await channel.connect();
  await channel.addListener("configurator_state_change", () => {});
  subscribed.clear();
  frame.src = "https://shop.example/viewer?apiId=2";
  await channel.connect();
  expect([...subscribed]).toEqual(["configurator_state_change"]);

  // A page of the same project has the same id, and the former one may still have answered.
  subscribed.clear();
  receive({ data: { qelt_uuid: "2", method: "isReady", ok: true }, source: contentWindow });
  expect([...subscribed]).toEqual(["configurator_state_change"]);

  // The page that Back has restored answers for a while, though the frame's `src` has changed.
  receive({ data: { qelt_uuid: "0", method: "isReady", ok: true, isRestored: true }, source: contentWindow });
  subscribed.clear();
  receive({ data: { qelt_uuid: "2", method: "isReady", ok: true }, source: contentWindow });
  expect([...subscribed]).toEqual(["configurator_state_change"]);
});
