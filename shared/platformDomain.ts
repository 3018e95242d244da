/** The domain under which every address of the platform lies. */
export const PLATFORM_DOMAIN = "orbiden.example";

export function isOrbidenHost(hostname: string): boolean {
  const host = hostname.toLowerCase();
  return host === PLATFORM_DOMAIN || host.endsWith(`.${PLATFORM_DOMAIN}`);
}
