/*
 * Follows a channel's subscriptions while its element swaps one viewer for another and calls are
 * still waiting.
 */
import { expect, it } from "vitest";
import { ElementChannel } from "./elementChannel";
import type { QeltModel } from "./qeltModel";

it("connects each listener once to the viewer that takes another one's place", async () => {
  const createApi = () => {
    const connected: unknown[] = [];
    const addEventListener = ({ eventType }: { eventType: string }) => connected.push(eventType);
    return { connected, isReady: () => ({}), addEventListener };
  };
  const [first, second] = [createApi(), createApi()];
  let shown: typeof first | undefined = first;
  const element = { isConnected: true, getApi: () => shown, getFailure: () => undefined };
  const channel = new ElementChannel(element as unknown as QeltModel);
  await channel.connect();
  await channel.addListener("early", () => {});

  // Without a viewer, all three calls wait in the polling loop of `request`. Both `connect` calls
  // then find the early listener on the former viewer, but only one may move it.
  shown = undefined;
  const pending = [channel.connect(), channel.addListener("late", () => {}), channel.connect()];
  shown = second;
  await Promise.all(pending);
  expect(first.connected).toEqual(["early"]);
  expect(second.connected.sort()).toEqual(["early", "late"]);
});
