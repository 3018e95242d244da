import { isHttpUrl } from "./external";

/** Networks that no download may reach: the first octet and the range of the second. */
const PRIVATE_IPV4 = [
  [0, 0, 255], // this host
  [10, 0, 255], // private
  [100, 64, 127], // carrier-grade NAT
  [127, 0, 255], // loopback
  [169, 254, 254], // link-local, cloud metadata included
  [172, 16, 31], // private
  [192, 168, 168], // private
] as const;

function isPrivateIpv4(first: number, second: number): boolean {
  return PRIVATE_IPV4.some(([group, from, to]) => first === group && second >= from && second <= to);
}

/** Checks a host name as normalized by the URL parser; names are not resolved. */
export function isPrivateHost(hostname: string): boolean {
  const host = hostname
    .toLowerCase()
    .replace(/^\[|\]$/g, "")
    .replace(/(?<!\.)\.+$/, "");
  if (host === "localhost" || host.endsWith(".localhost") || host.endsWith(".local")) return true;

  const ipv4 = /^(?:::ffff:)?(\d{1,3})\.(\d{1,3})\.\d{1,3}\.\d{1,3}$/.exec(host);
  if (ipv4) return isPrivateIpv4(Number(ipv4[1]), Number(ipv4[2]));
  const mapped = /^::ffff:([0-9a-f]{1,4}):[0-9a-f]{1,4}$/.exec(host);
  if (mapped) {
    const high = Number.parseInt(mapped[1], 16);
    return isPrivateIpv4(high >> 8, high & 255);
  }
  // Unspecified, loopback, unique-local and link-local.
  return host === "::" || host === "::1" || /^f(?:[cd][0-9a-f]|e[89ab])[0-9a-f]:/.test(host);
}

/**
 * Throws for what only this device or its network can reach, since a project's author may have chosen the URL. Android's
 * web view serves the phone's files on localhost.
 */
export function assertFetchableUrl(url: string): void {
  if (!isHttpUrl(url)) throw new Error("Refusing to download from a non-http(s) URL");
  if (isPrivateHost(new URL(url).hostname)) {
    throw new Error("Refusing to download from a loopback or private host");
  }
}
