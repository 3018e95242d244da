/*
 * Checks the logger through the requests it makes. `recordRequests` replaces the global `fetch`,
 * answers the lookup and the log calls itself and hands back the list it fills, so a test must
 * call it before it creates a logger. The first two tests cover the two modes a source can select,
 * and the last a viewer that ends up without a logger.
 */
import { expect, it, onTestFinished, vi } from "vitest";
import { TestProject } from "../../loading/testing/testProject";
import { TestApp } from "../../viewer/testing/testApp";
import { AnalyticsLogger } from "./analyticsLogger";
import { getSessionCookieName } from "./cookies";

function recordRequests(geoIp: string) {
  const sent: { url: string; body: { info: Record<string, unknown>; sid: string } }[] = [];
  const realFetch = fetch;
  vi.stubGlobal("fetch", async (url: string, init?: RequestInit) => {
    // Requests that are neither lookup nor log calls still reach the real network function.
    if (!/\/api\/|geoip/.test(url)) return realFetch(url, init);
    // The lookup has no body, so `String(null)` is parsed and recorded as null.
    sent.push({ url, body: JSON.parse(String(init?.body ?? null)) });
    return url.endsWith("geoip") ? ({ status: 200, text: async () => geoIp } as Response) : Response.json({});
  });
  onTestFinished(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });
  return sent;
}

it("logs the page view and the active time, with the location and only a hash of the session", async () => {
  const sent = recordRequests('geoip({"city": "Oslo", "ip": "10.0.0.1"});');
  // Just the first cookie read gets this text. It goes to the session id, which the logger's
  // fields read before `_gid`.
  vi.spyOn(document, "cookie", "get").mockReturnValueOnce(
    `a=1; ${getSessionCookieName(location.href)}=secret`,
  );
  // Display frames stay real: a minute of them would take long to run.
  vi.useFakeTimers({ toFake: ["Date", "performance", "setInterval", "clearInterval"] });
  const logger = new AnalyticsLogger({ source: "zintara_4" });
  await vi.advanceTimersByTimeAsync(60_000);
  logger.dispose();

  // The first request is the location lookup, which the records wait for.
  const [, view, idle, ...others] = sent;
  expect(view.url).toBe("/api/qelt-log/v1/log/pv/unloged/zintara_4?event=pv");
  expect(view.body.sid).toMatch(/^[0-9a-f]{40}$/);
  expect(idle.url).toMatch(/event=zintara_time_interaction$/);
  // Checks run every 250 ms and the count must exceed 30,000, which the 122nd check finds: 122 ×
  // 250 = 30,500. The `ip` of the answer is not passed on.
  expect(idle.body.info).toEqual({ time: 30_500, geolocation: { city: "Oslo" } });
  // At 60,000 ms the minute's record is due, but the user has been idle since 30,500 ms, so it is
  // left out.
  expect(others).toEqual([]);
});

it("logs the events of marked elements for other sources", async () => {
  const sent = recordRequests("geoip({})");
  vi.spyOn(console, "info").mockImplementationOnce(() => {});
  const logger = new AnalyticsLogger({ source: "shop", user: { uuid: "ada" }, logPageView: false });
  const marked = document.body.appendChild(document.createElement("div"));
  marked.innerHTML = `<p id="buy" size="L" qelt-log-event="click" qelt-event-name="order" qelt-event-attrs="id, size ,none"><b></b></p>`;
  marked.querySelector("b")?.click();
  marked.remove();
  logger.dispose();
  await expect.poll(() => sent.at(-1)?.url).toMatch(/\/log\/pa\/ada\/shop\?event=order$/);
  // `id` is read as a property, `size` as an attribute because a paragraph has no such property,
  // and `none` exists as neither.
  expect(sent.at(-1)?.body.info).toEqual({ attributes: { id: "buy", size: "L", none: "" } });
});

it("asks for no identity and logs nothing in a viewer that skips identity", async () => {
  const sent = recordRequests("");
  const { app } = await TestApp.open(new TestProject(), { width: 32, height: 32 });
  await app.identityManager.initUser();
  expect(app.getLogger()).toBeUndefined();
  expect(sent).toEqual([]);
});
