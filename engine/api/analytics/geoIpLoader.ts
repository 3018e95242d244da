import { deployment } from "../../core/platform/deployment";

export type Geolocation = Partial<
  Record<"country_code" | "region" | "city" | "timezone" | "accuracy", unknown>
>;

/** Looks up the visitor's rough location. */
export class GeoIpLoader {
  /** The response is the script `geoip({...})`, whose argument is parsed and never run. */
  async initialize(callback: (location: Geolocation) => void): Promise<void> {
    const response = await fetch(deployment.geoIpUrl);
    if (response.status >= 400) throw new Error("Failed to fetch GeoIp information, status >= 400");
    const argument = /geoip\s*\(\s*(\{.*\})\s*\)/s.exec(await response.text());
    if (!argument) throw new Error("The GeoIP response holds no location");
    callback(JSON.parse(argument[1]));
  }
}
