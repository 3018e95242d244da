import { PLATFORM_DOMAIN } from "../../../shared/platformDomain";

/** The names and hosts that differ between installations of the platform. */
export const deployment = {
  platformDomain: PLATFORM_DOMAIN,
  applicationHost: `app.${PLATFORM_DOMAIN}`,
  /** The developer environment that runs on production infrastructure. */
  developerEnvironment: "ada",
  /** Services under this domain are reached without the gateway and its path prefix. */
  internalServiceDomain: "services.internal",
  /** Where published projects are read without a session, by environment. */
  publicContentHosts: new Map([
    ["www", `https://public.${PLATFORM_DOMAIN}`],
    ["delta", `https://public.delta.${PLATFORM_DOMAIN}`],
  ]),
  /** Where binaries are read by content hash. */
  contentDeliveryHosts: {
    production: `https://cloudfront.${PLATFORM_DOMAIN}`,
    other: `https://cloudfront.staging.${PLATFORM_DOMAIN}`,
  },
} as const;
