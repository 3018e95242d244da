import UAParser from "ua-parser-js";
import { ARPlatform } from "../enums";

/** The first iOS version whose browser hands models to the AR viewer. */
const FIRST_AR_IOS = 12;

/** Where AR models can be shown: on Android, on iOS, and on tablets that identify as Macs. */
export function getARPlatform(): ARPlatform {
  const parser = new UAParser(navigator.userAgent);
  const { name = "", version = "" } = parser.getOS();
  const system = name.toLowerCase();
  if (system === "android") return ARPlatform.ANDROID;
  if (system.includes("ios") && Number.parseInt(version, 10) >= FIRST_AR_IOS)
    return ARPlatform.IOS_AR_SUPPORTED;
  if (system === "mac os") {
    const type = parser.getDevice().type?.toLowerCase() ?? "";
    if (["tablet", "mobile", "wearable"].includes(type) || navigator.maxTouchPoints >= 5)
      return ARPlatform.IOS_AR_SUPPORTED;
  }
  return ARPlatform.NONE;
}

export function isMacOSPlatform(): boolean {
  return new UAParser(navigator.userAgent).getOS().name?.toLowerCase() === "mac os";
}

/** The headset's browser identifies as a Mac, so it is detected by its number of touch points. */
export function isAppleVisionPro(): boolean {
  try {
    return navigator.userAgent.includes("Macintosh") && navigator.maxTouchPoints === 5;
  } catch (error) {
    console.error("Error determining if the device is an Apple Vision Pro: ", error);
    return false;
  }
}

export function getChromeMajorVersion(): number | null {
  const match = /Chrom(?:e|ium)\/(\d+)\./.exec(navigator.userAgent);
  return match === null ? null : Number(match[1]);
}
