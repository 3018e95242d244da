import { expect, it, onTestFinished, vi } from "vitest";
import { TestProject } from "../../loading/testing/testProject";
import { TestApp } from "../../viewer/testing/testApp";
import { AnalyticsLogger } from "./analyticsLogger";
import { getSessionCookieName } from "./cookies";

function recordRequests(geoIp: string) {
  const sent: { url: string; body: { info: Record<string, unknown>; sid: string } }[] = [];
  const realFetch = fetch;
  vi.stubGlobal("fetch", async (url: string, init?: RequestInit) => {
    if (!/\/api\/|geoip/.test(url)) return realFetch(url, init);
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
  vi.spyOn(document, "cookie", "get").mockReturnValueOnce(
    `a=1; ${getSessionCookieName(location.href)}=secret`,
  );
  vi.useFakeTimers();
  const logger = new AnalyticsLogger({ source: "zintara_4" });
  await vi.advanceTimersByTimeAsync(60_000);
  logger.dispose();

  const [, view, idle, ...others] = sent;
  expect(view.url).toBe("/api/qelt-log/v1/log/pv/unloged/zintara_4?event=pv");
  expect(view.body.sid).toMatch(/^[0-9a-f]{40}$/);
  expect(idle.url).toMatch(/event=zintara_time_interaction$/);
  expect(idle.body.info).toEqual({ time: 30_500, geolocation: { city: "Oslo" } });
  expect(others).toEqual([]);
});

it("asks for no identity and logs nothing in a viewer that skips identity", async () => {
  const sent = recordRequests("");
  const { app } = await TestApp.open(new TestProject(), { width: 32, height: 32 });
  await app.identityManager.initUser();
  expect(app.getLogger()).toBeUndefined();
  expect(sent).toEqual([]);
});
