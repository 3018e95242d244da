/*
 * Builds records about a visit to a page and posts them to the log service. Constructing a logger
 * starts the frame counter, the location lookup, the page view unless it is switched off and,
 * depending on the source, either active time tracking or listeners for marked elements. Page
 * views and `logEvent` records wait for the lookup, which settles even when it fails, while
 * `oldLogEvent` does not wait. All of them end in `send`, which adds the session fields as they
 * stand at that moment. Timers and listeners are registered in one `Listeners` object, which
 * `dispose` empties.
 */
import { sha256 } from "@noble/hashes/sha2.js";
import { uint8ArrayToHexString } from "../../core/files/hash";
import { Listeners } from "../../core/listeners";
import type { Cloud } from "../../core/platform/cloud";
import { Signal } from "../../core/signal";
import { getUuidV4String } from "../../core/uuid";
import { fetchRequest, fetchResult, qeltFetch } from "../qeltFetch";
import type { JsonObject } from "../records/apiRecords";
import { getGidCookie, getSessionId } from "./cookies";
import { GeoIpLoader, type Geolocation } from "./geoIpLoader";
import { TimeOnPageTracker } from "./timeOnPageTracker";

const LOG_API_URL = "/api/qelt-log/v1";
/**
 * Names the stopwatch within the tracker and is not sent; the event names are built from the
 * source's prefix.
 */
const ACTIVE_TIMER = "time_beign_active";
const TRACKING_INTERVAL_MS = 60_000;

/** The sources whose active time is logged. Any other logs the page's marked elements. */
const TIMED_SOURCES = new Map([
  ["zintara_4", { prefix: "zintara", idleTimeout: 30_000 }],
  ["kavrel_4", { prefix: "kavrel", idleTimeout: 7_200_000 }],
]);

export interface LoggerOptions {
  readonly source: string;
  readonly user?: { readonly uuid: string } | null;
  readonly workspaceId?: string;
  readonly projectId?: string;
  readonly gpu?: string;
  readonly cloud?: Cloud;
  readonly logPageView?: boolean;
}

/** The cookie signs its owner in, so records carry only its hash. */
const hashSessionId = (id: string): string =>
  id && uint8ArrayToHexString(sha256(new TextEncoder().encode(id)));

function supportsWebGL2(): boolean {
  const context = document.createElement("canvas").getContext("webgl2");
  context?.getExtension("WEBGL_lose_context")?.loseContext(); // a page may have only a few
  // A lost context is still an object, so giving it up above does not change the answer.
  return context !== null;
}

/**
 * A `source` query parameter takes precedence over the browser's referrer. `get` has already
 * decoded it once, so this undoes a second encoding: `a%2520b` arrives as `a%20b` and becomes `a
 * b`. A value such as `100%` is malformed for the second decoding, which throws, and is returned
 * as it is.
 */
function getReferrer(): string {
  const source = new URLSearchParams(location.search).get("source");
  if (!source) return document.referrer;
  try {
    return decodeURIComponent(source);
  } catch {
    return source;
  }
}

/**
 * A size of 0 is reported as null, as is a missing orientation.
 */
const getScreenInfo = () => ({
  height: screen.availHeight || null,
  width: screen.availWidth || null,
  orientation: screen.orientation?.type ?? null,
});

/** Sends a page view and named events to the platform's log service. No request of it ever rejects. */
export class AnalyticsLogger {
  /** Whether the lookup has succeeded. */
  readonly sigGeoLoaded = new Signal<boolean>();
  private readonly browser = navigator.userAgent;
  private readonly sessionId = hashSessionId(getSessionId());
  private readonly gID = getGidCookie();
  /**
   * Made anew for each logger, so it tells apart page loads that share a session.
   */
  private readonly pageSessionId = getUuidV4String();
  private readonly webgl2 = supportsWebGL2();
  private readonly listeners = new Listeners();
  private readonly geolocation: Promise<Geolocation>;
  private ids: Pick<LoggerOptions, "workspaceId" | "projectId">;
  private externalUuid: string | undefined;
  private fps: number | null = null;

  constructor(private readonly options: LoggerOptions) {
    this.ids = options;
    this.startFps();
    // Must be assigned before `logPageView` and `trackActiveTime` run, since their records await
    // this promise.
    this.geolocation = this.initGeoIp();
    if (options.logPageView ?? true) void this.logPageView();
    const timed = TIMED_SOURCES.get(options.source);
    if (timed) this.trackActiveTime(timed.prefix, timed.idleTimeout);
    else {
      const types = ["click", "change", "submit", "blur", "keyup"];
      // Capturing is needed for `blur`, which does not bubble up to the document. It also sees
      // events whose propagation an element stops later on.
      this.listeners.on(document, types, (event) => this.oldEventHandler(event), { capture: true });
    }
  }

  /** Stops its timers and listeners. Records that wait for the location are still sent. */
  dispose(): void {
    this.listeners.removeAll();
  }

  setExternalUuid(id: string): void {
    this.externalUuid = id;
  }

  set(ids: Pick<LoggerOptions, "workspaceId" | "projectId">): void {
    // Replaces both ids, so one that is left out is cleared. Records still waiting for the
    // location go out with the new ids.
    this.ids = ids;
  }

  /**
   * Read by `send` just before the request. Fields that are undefined vanish from the JSON,
   * whereas `fps` is sent as null until the first frame has been counted.
   */
  getSessionInfo() {
    return {
      browser: this.browser,
      sid: this.sessionId,
      gid: this.gID,
      page_session_id: this.pageSessionId,
      projectid: this.ids.projectId,
      workspaceid: this.ids.workspaceId,
      externaluuid: this.externalUuid,
      fps: this.fps,
      graphic: this.options.gpu,
      webgl2: this.webgl2,
    };
  }

  async logEvent(
    [name, data]: readonly [name: string, data?: JsonObject],
    source = this.options.source,
  ): Promise<void> {
    // The location comes last and so replaces a `geolocation` key in the data.
    const info = { ...data, geolocation: await this.geolocation };
    await this.send("pa", `${source}?event=${name}`, info, this.options.cloud);
  }

  async logPageView(): Promise<void> {
    const geolocation = await this.geolocation;
    // Collected after the wait, so an address that changed during the lookup is logged in its new
    // form.
    const info = { screen: getScreenInfo(), referrer: getReferrer(), location: location.href, geolocation };
    await this.send("pv", `${this.options.source}?event=pv`, info, this.options.cloud);
  }

  /** Sends at once, without a location, to the default environment. */
  oldLogEvent(name: string, data: JsonObject): Promise<void> {
    return this.send("pa", `${this.options.source}?event=${name}`, data, undefined);
  }

  /** Logs the event under the name that the nearest element marked for its type gives. */
  oldEventHandler(event: Event): void {
    // The target can be the document itself, which has no `closest`. The type needs no escaping in
    // the selector because the constructor registers five plain names.
    const element =
      event.target instanceof Element ? event.target.closest(`[qelt-log-event="${event.type}"]`) : null;
    const name = element?.getAttribute("qelt-event-name");
    if (!element || !name) return;
    const list = element.getAttribute("qelt-event-attrs");
    const keys = list ? list.split(",").map((key) => key.trim()) : [];
    // The property goes first because it holds the live state, such as the text typed into an
    // input, where the attribute keeps the initial value. A falsy property falls back to the
    // attribute and then to an empty string.
    const values = keys.map((key) => [key, Reflect.get(element, key) || (element.getAttribute(key) ?? "")]);
    console.info(event);
    void this.oldLogEvent(name, { attributes: Object.fromEntries(values) });
  }

  /**
   * `target` holds the source together with the query string, and `unloged` fills the place of a
   * missing user. The `try` also covers building the body, so data that cannot be serialized ends
   * as a console message like a failed request. Callers can therefore drop the promise.
   */
  private async send(kind: "pv" | "pa", target: string, info: JsonObject, cloud: Cloud): Promise<void> {
    const path = `${LOG_API_URL}/log/${kind}/${this.options.user?.uuid ?? "unloged"}/${target}`;
    try {
      const body = JSON.stringify({ info, ...this.getSessionInfo() });
      await fetchResult(await qeltFetch(path, fetchRequest("POST", body), cloud));
    } catch (error) {
      console.info(
        kind === "pv" ? "Error posting the event view page!" : "Error posting the engine event!",
        error,
      );
    }
  }

  /**
   * Resolves in every case the lookup can end in: a failure gives a location of nulls, so the
   * waiting records are still sent. Picking the five fields by name keeps the rest of the answer,
   * such as the IP address, out of the logs.
   */
  private async initGeoIp(): Promise<Geolocation> {
    let found: Geolocation | undefined;
    try {
      await new GeoIpLoader().initialize(({ country_code, region, city, timezone, accuracy }) => {
        found = { country_code, region, city, timezone, accuracy };
      });
    } catch (error) {
      console.warn(error);
    }
    // At least one await has passed by now, so code that connects right after constructing the
    // logger still hears this.
    this.sigGeoLoaded.emit(found !== undefined);
    return found ?? { country_code: null, region: null, city: null, timezone: null, accuracy: null };
  }

  /**
   * Counts the frames of the last second in a sliding window. With a frame every 20 ms the window
   * holds those from `now - 980` to `now`, which makes 50; the one at exactly `now - 1000` is
   * dropped. During the first second the number is still climbing from 1.
   */
  private startFps(): void {
    const times: number[] = [];
    const sample = () => {
      const now = performance.now();
      // On an empty list this compares undefined, which is false, and the loop ends.
      while (times[0] <= now - 1000) times.shift();
      // `push` returns the new length, which is the count.
      this.fps = times.push(now);
      frame = requestAnimationFrame(sample);
    };
    let frame = requestAnimationFrame(sample);
    // Reads `frame` when it is called, so it cancels the latest request and not the first.
    this.listeners.add(() => cancelAnimationFrame(frame));
  }

  private trackActiveTime(prefix: string, idleTimeout: number): void {
    const stopWatch = new TimeOnPageTracker({ currentPageId: this.options.source, idleTimeout });
    stopWatch.startTimer(ACTIVE_TIMER);
    // On return the tracker restarts just the page's own timer, so this one has to be restarted
    // here.
    stopWatch.callWhenUserReturns(() => stopWatch.startTimer(ACTIVE_TIMER));
    // Runs once per absence, whether the user left or went idle. The time covers the stretch since
    // the last return, including the idle wait before it was noticed. Disposing does not trigger
    // it, so a stretch that is still running is not logged then.
    stopWatch.callWhenUserLeaves(() => {
      stopWatch.stopTimer(ACTIVE_TIMER);
      void this.logEvent([`${prefix}_time_interaction`, { time: stopWatch.getMostRecentTime(ACTIVE_TIMER) }]);
    });
    // Reports the running total over all stretches, where the record above holds one stretch. Time
    // away is skipped because the total stands still.
    const interval = setInterval(() => {
      if (!stopWatch.isUserCurrentlyOnPage) return;
      void this.logEvent([`${prefix}_time_tracking`, { time: stopWatch.getTotalTime(ACTIVE_TIMER) }]);
    }, TRACKING_INTERVAL_MS);
    this.listeners.add(() => clearInterval(interval));
    this.listeners.add(() => stopWatch.dispose());
  }
}
