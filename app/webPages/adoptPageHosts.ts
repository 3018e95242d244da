import { deployment } from "../../engine/core/platform/deployment";

/** Points the engine at the services of the platform that has served this page, which names its delivery host. */
export function adoptPageHosts(): void {
  const { contentHost } = document.documentElement.dataset;
  const urlOf = (path: string) => new URL(path, location.href).href;
  Object.assign(deployment, {
    geoIpUrl: urlOf("/geoip"),
    dashboardUrl: urlOf("/dashboard/"),
    sharingHelpUrl: urlOf("/help/sharing/"),
    ...(contentHost && { contentDeliveryHosts: { production: contentHost, other: contentHost } }),
  });
}
