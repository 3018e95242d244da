import { appendFileSync } from "node:fs";
import { json, type PlatformRequest, type PlatformResponse } from "../http";
import type { Platform } from "../platform";

/** Appends a page view or an event to the log, as a line of JSON. */
export async function logUsage(platform: Platform, request: PlatformRequest): Promise<PlatformResponse> {
  const event = request.url.searchParams.get("event");
  const line = { ...request.params, event, at: new Date().toISOString(), record: await request.json() };
  appendFileSync(platform.usageLogPath, `${JSON.stringify(line)}\n`);
  return json({});
}

/** A loopback address has no place: only the machine's time zone is known. */
export function locateVisitor(): PlatformResponse {
  const { timeZone: timezone } = Intl.DateTimeFormat().resolvedOptions();
  return {
    status: 200,
    headers: { "Content-Type": "text/javascript" },
    body: `geoip(${JSON.stringify({ timezone })})`,
  };
}
