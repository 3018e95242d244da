/*
 * Measures how long a user spends on a page, its elements or other named activities. Window,
 * document and observer events, together with a periodic idle check, feed two transitions,
 * `triggerUserHasLeftOrGoneIdle` and `triggerUserHasReturned`, which call the registered callbacks
 * and stop or start timers. A timer is a list of periods, so pausing closes the last period and
 * resuming opens a new one. Methods without a name act on the current page's timer, which the
 * constructor starts.
 */
import { Listeners } from "../../core/listeners";

export interface TimeOnPageOptions {
  /** The name of the page's timer. */
  readonly currentPageId?: string;
  /**
   * Inactivity in ms before the user counts as idle. 0 selects the default of 30,000, as it does
   * for the next option with its 250.
   */
  readonly idleTimeout?: number;
  /**
   * The step in ms between two checks, and so the precision of the idle and elapsed times.
   */
  readonly idleStateRateCheck?: number;
  readonly trackWhenUserLeavesPage?: boolean;
  /**
   * Switching this off also removes the periodic check, and with it the calls registered by
   * `callAfterTimeElapsed`.
   */
  readonly trackWhenUserGoesIdle?: boolean;
  /** Watches whether the body is on screen, in place of the window's focus. */
  readonly trackWhenPageIsVisible?: boolean;
  /** Where the times are reported when the page unloads. */
  readonly websocketOptions?: { readonly host: string; readonly appId: string };
  /**
   * Makes the page's own timer persistent.
   */
  readonly persistOnLeaveOrIdle?: boolean;
  /**
   * Backdates the page's first period, as a `Date.now()` value.
   */
  readonly startTime?: number;
}

interface Period {
  readonly startTime: number;
  /**
   * Absent while the period is still running.
   */
  stopTime?: number;
}

interface LimitedCallback {
  readonly callback: () => void;
  /** The calls that are left; negative for no limit. */
  limitTriggers: number;
}

/**
 * A running period is measured up to now, so times can be read without stopping the timer.
 */
const lengthOf = ({ startTime, stopTime = Date.now() }: Period): number => stopTime - startTime;

function callAll(callbacks: readonly LimitedCallback[]): void {
  for (const entry of callbacks) {
    if (entry.limitTriggers === 0) continue;
    // Counting down before the call keeps the limit even if the callback sets off the same
    // transition again. A limit of 1 reaches 0 and is skipped from then on, while -1 moves away
    // from 0 and never meets it.
    entry.limitTriggers--;
    entry.callback();
  }
}

/** A set of named stopwatches that notices when the user leaves the page, goes idle and returns. Times are in ms. */
export class TimeOnPageTracker {
  /**
   * False during idleness as well as after leaving; `isUserCurrentlyIdle` tells the two apart.
   */
  isUserCurrentlyOnPage = true;
  isUserCurrentlyIdle = false;
  private currentPageId: string;
  /**
   * Counted in steps of the check interval, not read from the clock.
   */
  private currentIdleTime = 0;
  private readonly idleTimeout: number;
  private readonly idleStateRateCheck: number;
  /** A persistent timer runs on while the user is away. */
  private readonly recordedTimes = new Map<string, { periods: Period[]; persistent: boolean }>();
  private readonly userReturnCallbacks: LimitedCallback[] = [];
  private readonly userLeftCallbacks: LimitedCallback[] = [];
  private readonly elapsedCallbacks = new Set<{ callback: () => void; time: number }>();
  private readonly listeners = new Listeners();

  constructor(options: TimeOnPageOptions = {}) {
    const {
      trackWhenUserLeavesPage = true,
      trackWhenUserGoesIdle = true,
      trackWhenPageIsVisible = false,
    } = options;
    this.currentPageId = options.currentPageId || "default-page-id";
    this.idleTimeout = options.idleTimeout || 30_000;
    this.idleStateRateCheck = options.idleStateRateCheck || 250;
    if (trackWhenUserLeavesPage || trackWhenPageIsVisible) this.watchPresence(trackWhenPageIsVisible);
    if (trackWhenUserGoesIdle) this.watchActivity();
    if (options.websocketOptions && "WebSocket" in globalThis) this.openWebsocket(options.websocketOptions);
    this.startTimer(undefined, options.persistOnLeaveOrIdle, options.startTime || undefined);
  }

  /**
   * Ends the watching and closes the socket without a report. The records stay readable, and
   * periods that are open keep growing.
   */
  dispose(): void {
    this.listeners.removeAll();
  }

  // Timers

  setCurrentPageId(name: string): void {
    // The timer of the former page is neither stopped nor renamed; call `stopTimer` before and
    // `startTimer` after to switch pages.
    this.currentPageId = name;
  }

  /**
   * Does nothing while the timer runs, so frequent events may call it freely. `persistent` counts
   * when the name is first used; a later call cannot change it until the record is reset.
   */
  startTimer(name = this.currentPageId, persistent = false, startTime = Date.now()): void {
    const record = this.recordedTimes.get(name) ?? { periods: [], persistent };
    this.recordedTimes.set(name, record);
    const last = record.periods.at(-1);
    if (!last || last.stopTime !== undefined) record.periods.push({ startTime });
  }

  stopTimer(name = this.currentPageId, stopTime = Date.now()): void {
    const last = this.recordedTimes.get(name)?.periods.at(-1);
    // The first stop wins: stopping again does not lengthen a closed period. Unknown names are
    // ignored.
    if (last) last.stopTime ??= stopTime;
  }

  stopAllTimers(onlyNonPersistent = true): void {
    for (const [name, { persistent }] of this.recordedTimes) {
      if (!onlyNonPersistent || !persistent) this.stopTimer(name);
    }
  }

  resetRecordedTime(name: string): void {
    // Also forgets a running period and the persistent flag, so the next start begins from
    // nothing.
    this.recordedTimes.delete(name);
  }

  resetAllRecordedTimes(): void {
    this.recordedTimes.clear();
  }

  /**
   * The last period alone, finished or not; null if the timer was never started.
   */
  getMostRecentTime(name = this.currentPageId): number | null {
    const last = this.recordedTimes.get(name)?.periods.at(-1);
    return last ? lengthOf(last) : null;
  }

  getTotalTime(name = this.currentPageId): number | null {
    return this.recordedTimes.get(name)?.periods.reduce((sum, period) => sum + lengthOf(period), 0) ?? null;
  }

  getAllTimeRecords(): { name: string; time: number | null }[] {
    return [...this.recordedTimes.keys()].map((name) => ({ name, time: this.getTotalTime(name) }));
  }

  /** The timer is named after the element. */
  trackTimeOnElement(id: string): void {
    const element = document.getElementById(id);
    // The element must already exist, as a missing one is skipped without notice.
    if (!element) return;
    // After an absence only the page's timer resumes by itself. Listening to `mousemove` lets this
    // one resume when the pointer is still over the element.
    this.listeners.on(element, ["mouseover", "mousemove", "keypress", "focus"], () => this.startTimer(id));
    this.listeners.on(element, "mouseleave", () => this.stopTimer(id));
  }

  // Leaving and returning

  /** A limit of 0 is none. */
  callWhenUserLeaves(callback: () => void, limit = 0): void {
    this.userLeftCallbacks.push({ callback, limitTriggers: limit || -1 });
  }

  callWhenUserReturns(callback: () => void, limit = 0): void {
    this.userReturnCallbacks.push({ callback, limitTriggers: limit || -1 });
  }

  callAfterTimeElapsed(time: number, callback: () => void): void {
    // Waits for the total of whatever page is current at the check, not for time on the clock, so
    // absences postpone the call.
    this.elapsedCallbacks.add({ callback, time });
  }

  triggerUserHasLeftOrGoneIdle(): void {
    // One departure can raise `blur`, `visibilitychange` and `pagehide` together; the flag lets
    // the callbacks run for the first of them.
    if (this.isUserCurrentlyOnPage) {
      this.isUserCurrentlyOnPage = false;
      callAll(this.userLeftCallbacks);
    }
    // Comes after the callbacks, so a timer they start survives only if it is persistent.
    this.stopAllTimers();
  }

  triggerUserHasReturned(): void {
    if (!this.isUserCurrentlyOnPage) {
      // Precedes the callbacks so that they see a user who is present and no longer idle.
      this.resetIdleCountdown();
      this.isUserCurrentlyOnPage = true;
      callAll(this.userReturnCallbacks);
    }
    this.startTimer();
  }

  userActivityDetected(): void {
    // Activity ends idleness but not an absence noted by `blur`, which takes a focus, visibility
    // or page event.
    if (this.isUserCurrentlyIdle) this.triggerUserHasReturned();
    this.resetIdleCountdown();
  }

  checkElapsedCallbacksAndIdleState(): void {
    for (const entry of this.elapsedCallbacks) {
      if (entry.time >= (this.getTotalTime() ?? 0)) continue;
      // Removed before the call, so the callback runs once even if it throws.
      this.elapsedCallbacks.delete(entry);
      entry.callback();
    }
    // The comparison is strict and the count grows after it, so idleness is noticed two steps past
    // the timeout. With 1000 and 250 the count reads 1000 after four checks, 1250 after the fifth,
    // and the sixth finds the user idle at 1500 ms.
    if (!this.isUserCurrentlyIdle && this.currentIdleTime > this.idleTimeout) {
      this.isUserCurrentlyIdle = true;
      this.triggerUserHasLeftOrGoneIdle();
    } else {
      this.currentIdleTime += this.idleStateRateCheck;
    }
  }

  private resetIdleCountdown(): void {
    this.isUserCurrentlyIdle = false;
    this.currentIdleTime = 0;
  }

  private watchPresence(byIntersection: boolean): void {
    const { listeners } = this;
    const report = (isPresent: boolean) =>
      isPresent ? this.triggerUserHasReturned() : this.triggerUserHasLeftOrGoneIdle();
    listeners.on(document, "visibilitychange", () => report(document.visibilityState === "visible"));
    listeners.on(window, ["pageshow", "pagehide"], ({ type }) => report(type === "pageshow"));
    // Focus is left out in the on-screen mode, so a page that stays in view beside another active
    // window still counts as present.
    if (!byIntersection) {
      listeners.on(window, ["focus", "blur"], ({ type }) => report(type === "focus"));
      return;
    }
    // The observer also reports once soon after `observe`, so a body that starts off screen counts
    // as left.
    const observer = new IntersectionObserver((entries) => {
      for (const { intersectionRatio } of entries) report(intersectionRatio > 0);
    });
    observer.observe(document.body);
    listeners.add(() => observer.disconnect());
  }

  private watchActivity(): void {
    const onActivity = () => this.userActivityDetected();
    this.listeners.on(document, ["mousemove", "keyup", "touchstart"], onActivity, { passive: true });
    this.listeners.on(window, "scroll", onActivity, { passive: true });
    // Pauses both checks during idleness; an activity or return event clears the flag and lets
    // them go on.
    const check = () => this.isUserCurrentlyIdle || this.checkElapsedCallbacksAndIdleState();
    const interval = setInterval(check, this.idleStateRateCheck);
    this.listeners.add(() => clearInterval(interval));
  }

  private openWebsocket({ host, appId }: NonNullable<TimeOnPageOptions["websocketOptions"]>): void {
    let socket: WebSocket;
    try {
      // Throws at once for a malformed address. A connection that fails later arrives at
      // `onerror`.
      socket = new WebSocket(host);
    } catch (error) {
      console.info("Failed to connect to websocket host.  Error:", error);
      return;
    }
    socket.onopen = () => socket.send(JSON.stringify({ type: "INIT", appId }));
    socket.onmessage = ({ data }) => console.info("Message received:", data);
    socket.onerror = (error) => console.info("Error occurred in websocket connection:", error);
    this.listeners.add(() => socket.close());
    this.listeners.on(window, "beforeunload", () => {
      // Without an open connection the times are dropped, as the page is about to go.
      if (socket.readyState !== WebSocket.OPEN) return;
      const pageId = this.currentPageId;
      const elements = this.getAllTimeRecords()
        .filter(({ name }) => name !== pageId)
        .map(({ name, time }) => ({ elemId: name, timeOnElemMs: time }));
      socket.send(
        JSON.stringify({ type: "INSERT_TIME", appId, pageId, timeOnPageMs: this.getTotalTime(), elements }),
      );
    });
  }
}
