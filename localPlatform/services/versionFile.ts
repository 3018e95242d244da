import { json, type PlatformResponse } from "../http";

/** The published version of the app, and the newest editor whose projects it opens. */
export const versionFile = (): PlatformResponse =>
  json({ version: "1.6.11", minSupportedKavrelVersion: "4.8.0" });
