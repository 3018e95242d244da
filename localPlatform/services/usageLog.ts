import { appendFileSync, renameSync, statSync } from "node:fs";
import { json, type PlatformRequest, type PlatformResponse } from "../http";
import type { Platform } from "../platform";

const MAX_RECORD_BYTES = 16 * 1024;
const MAX_LOG_BYTES = 8 * 1024 * 1024;

/** Appends a page view or an event to the log, as a line of JSON. A full log replaces the one kept before it. */
export async function logUsage(
  { usageLogPath }: Platform,
  request: PlatformRequest,
): Promise<PlatformResponse> {
  const event = request.url.searchParams.get("event");
  const record = await request.json(MAX_RECORD_BYTES);
  const line = { ...request.params, event, at: new Date().toISOString(), record };
  appendFileSync(usageLogPath, `${JSON.stringify(line)}\n`);
  if (statSync(usageLogPath).size > MAX_LOG_BYTES) renameSync(usageLogPath, `${usageLogPath}.old`);
  return json({});
}

/** A loopback address has no location: only the machine's time zone is known. */
export function locateVisitor(): PlatformResponse {
  const { timeZone: timezone } = Intl.DateTimeFormat().resolvedOptions();
  return {
    status: 200,
    headers: { "Content-Type": "text/javascript" },
    body: `geoip(${JSON.stringify({ timezone })})`,
  };
}
