import { deployment } from "../../engine/core/platform/deployment";
import { isOrbidenHost } from "../../shared/platformDomain";

/** On this machine, a plain browser reaches all the platform's services through the host of the page. */
export function adoptPageHosts(): void {
  if (isOrbidenHost(location.hostname)) return;
  const urlOf = (path: string) => new URL(path, location.href).href;
  const contentHost = urlOf("/~cloudfront");
  Object.assign(deployment, {
    geoIpUrl: urlOf("/geoip"),
    dashboardUrl: urlOf("/dashboard/"),
    sharingHelpUrl: urlOf("/help/sharing/"),
    contentDeliveryHosts: { production: contentHost, other: contentHost },
  });
}
