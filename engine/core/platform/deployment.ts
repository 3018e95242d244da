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
  /** Where binaries are read by content hash. Uploads arrive there from every build. */
  contentDeliveryHosts: {
    production: `https://cloudfront.${PLATFORM_DOMAIN}`,
    other: `https://cloudfront.${PLATFORM_DOMAIN}`,
  },
  faviconUrl: `https://www.${PLATFORM_DOMAIN}/favicon.ico`,
  /** The folders that hold the stock environments. */
  stockEnvironmentFolderIds: ["3b1f7c52-9d64-4a0e-8c27-5e90a1d4f6b3", "a84e02d9-71c5-4f38-b6da-0c3f92e7185b"],
  /** The stage on which the upload mode shows models. */
  uploadSceneProjectId: "6c0d94e1-25ab-47f3-9e18-d7b2403a8f5c",
  /** Every viewer may import the projects of this workspace. */
  sharedLibraryWorkspaceId: "f2975ab8-0e43-4c6d-a3b1-84d61c5e09f7",
  /** The viewer shows no model for the projects of these workspaces. */
  skipLoadWorkspaceIds: [] as readonly string[],
  /** Responds with a script that passes the visitor's rough location to `geoip`. */
  geoIpUrl: `https://www.${PLATFORM_DOMAIN}/geoip`,
  /** The service that lists web fonts. Without a key it is never called, and scenes have only their own fonts. */
  webFontService: { url: "https://www.googleapis.com", key: "" } as { url: string; key: string },
  dashboardUrl: `https://www.${PLATFORM_DOMAIN}/dashboard/`,
  sharingHelpUrl: `https://www.${PLATFORM_DOMAIN}/help/sharing/`,
} as const;
