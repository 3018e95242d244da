/*
 * Checks which URLs a download may reach, by the host name that the URL parser makes of each
 * spelling and by the error thrown.
 */
import { expect, it } from "vitest";
import { assertFetchableUrl } from "./fetchableUrl";

const PRIVATE = "Refusing to download from a loopback or private host";

// The parser turns short, hexadecimal, octal, escaped and full-width forms into dotted decimals:
// 2130706433 is 127 * 2^24 + 1, so 127.0.0.1. For `::ffff:7f00:1`, 0x7f00 splits into 127 and 0.
it.each([
  ...["localhost", "LOCALHOST.", "a.localhost", "printer.local", "printer.local."],
  ...[
    "127.0.0.1",
    "127.0.0.1.",
    "10.1.2.3",
    "172.20.0.1",
    "192.168.1.1",
    "169.254.169.254",
    "100.100.0.1",
    "0.0.0.0",
  ],
  ...["127.1", "0x7f.1", "2130706433", "0177.0.0.1", "%31%32%37.0.0.1", "127。0。0。1"],
  ...[
    "[::1]",
    "[::]",
    "[0:0:0:0:0:0:0:1]",
    "[::ffff:7f00:1]",
    "[::ffff:10.0.0.1]",
    "[0:0::ffff:192.168.0.1]",
  ],
  ...["[fc00::1]", "[FDFF::1]", "[fe80::1]", "[febf::1]"],
])("refuses the private host %s", (host) => {
  expect(() => assertFetchableUrl(`https://user@${host}:8080/x`)).toThrow(PRIVATE);
});

// Near misses: 172.32 lies just past 16 to 31, 100.128 just past 64 to 127, and fec0 just past
// febf. An fc00 counts only as the first group of an IPv6 address.
it.each([
  ...["172.32.0.1", "100.128.0.1", "11.0.0.1", "192.169.0.1", "127.0.0.1.example", "mylocalhost", "local"],
  ...["[::ffff:808:808]", "[fec0::1]", "[2001:db8::fc00:1]", "fc00.example"],
])("accepts the public host %s", (host) => {
  expect(() => assertFetchableUrl(`http://${host}/x`)).not.toThrow();
});

// The first two parse but have another scheme; the last two don't parse without a base.
it.each(["ftp://a.example/x", "file:///etc/passwd", "/x", ""])(
  "refuses %j, which is not an http(s) URL",
  (url) => {
    expect(() => assertFetchableUrl(url)).toThrow("Refusing to download from a non-http(s) URL");
  },
);
