/** The parent domain of all platform hosts. */
export const PLATFORM_DOMAIN = "orbiden.example";

export function isOrbidenHost(hostname: string): boolean {
  const host = hostname.toLowerCase();
  return host === PLATFORM_DOMAIN || host.endsWith(`.${PLATFORM_DOMAIN}`);
}
