/** The platform that served this script; the host page is on another site. */
export const PLATFORM_ORIGIN = new URL(import.meta.url).origin;
