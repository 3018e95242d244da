/*
 * Exercises the tracker in a real browser with a fake clock and synthetic window events. `track`
 * installs the fake timers before it builds the tracker, so the interval and the start times both
 * follow the clock that the tests advance.
 */
import { afterEach, expect, it, onTestFinished, vi } from "vitest";
import { type TimeOnPageOptions, TimeOnPageTracker } from "./timeOnPageTracker";

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

function track(options?: TimeOnPageOptions): TimeOnPageTracker {
  vi.useFakeTimers();
  const tracker = new TimeOnPageTracker(options);
  onTestFinished(() => tracker.dispose());
  return tracker;
}

it("runs only persistent timers while the user is away, and calls back as often as asked", () => {
  const tracker = track({ currentPageId: "page" });
  const [once, always, elapsed] = [vi.fn(), vi.fn(), vi.fn()];
  tracker.startTimer("ar", true);
  tracker.callWhenUserLeaves(once, 1);
  tracker.callWhenUserReturns(always);
  tracker.callAfterTimeElapsed(1500, elapsed);
  // The page's timer runs from 0 to 1000 and from 2000 to 3000, giving 2000, while the persistent
  // one runs through all 4000. The elapsed callback fires at the check at 2750, when the page's
  // total is 1750; at 2500 it is exactly 1500, which is not yet past the mark.
  for (const type of ["blur", "focus", "blur", "focus"]) {
    vi.advanceTimersByTime(1000);
    dispatchEvent(new Event(type));
  }
  expect([tracker.getTotalTime(), tracker.getTotalTime("ar")]).toEqual([2000, 4000]);
  expect([once, always, elapsed].map(({ mock }) => mock.calls.length)).toEqual([1, 2, 1]);

  tracker.resetRecordedTime("ar");
  expect(tracker.getAllTimeRecords()).toEqual([{ name: "page", time: 2000 }]);
  tracker.setCurrentPageId("next");
  // The new name has no timer, since changing the name starts none.
  expect(tracker.getTotalTime()).toBeNull();
  tracker.resetAllRecordedTimes();
  expect(tracker.getAllTimeRecords()).toEqual([]);
});

it("reports the times of the page and its elements over a WebSocket when the page unloads", () => {
  const sent: unknown[] = [];
  const socket = {
    readyState: 1,
    onopen() {},
    close() {},
    send: (text: string) => sent.push(JSON.parse(text)),
  };
  // Only construction is replaced. `WebSocket.OPEN` still comes from the real class and matches
  // the `readyState` of 1 above.
  vi.stubGlobal("WebSocket", new Proxy(WebSocket, { construct: () => socket }));
  const tracker = track({
    currentPageId: "page",
    websocketOptions: { host: "wss://log.example", appId: "shop" },
  });
  const element = document.body.appendChild(Object.assign(document.createElement("p"), { id: "price" }));
  onTestFinished(() => element.remove());
  tracker.trackTimeOnElement("price");
  // Calls the handler that the tracker has put in place of the empty one, which sends the `INIT`
  // message.
  socket.onopen();
  for (const type of ["mouseover", "mouseleave"]) {
    element.dispatchEvent(new Event(type));
    vi.advanceTimersByTime(300);
  }
  dispatchEvent(new Event("beforeunload"));
  // The pointer stays for the first 300 ms, while the page's timer runs for both steps.
  const elements = [{ elemId: "price", timeOnElemMs: 300 }];
  expect(sent).toEqual([
    { type: "INIT", appId: "shop" },
    { type: "INSERT_TIME", appId: "shop", pageId: "page", timeOnPageMs: 600, elements },
  ]);
});
