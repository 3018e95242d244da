import { SHELL_TOKEN } from "../../../shared/shellToken";
import type { Protocol } from "./protocol";

const PLATFORM_NAMES: Partial<Record<NodeJS.Platform, string>> = { darwin: "macOS", win32: "Windows" };

/** The browser's own user agent with the shell's token, the same with and without a display. */
export function shellUserAgent(
  version: Protocol.Browser.GetVersionResponse,
): Protocol.Emulation.SetUserAgentOverrideRequest {
  const [product, fullVersion] = version.product.replace("Headless", "").split("/");
  return {
    userAgent: `${version.userAgent.replace("Headless", "")} ${SHELL_TOKEN}`,
    // Overriding only the string would leave `navigator.userAgentData` empty.
    userAgentMetadata: {
      brands: [{ brand: product, version: fullVersion.split(".")[0] }],
      fullVersionList: [{ brand: product, version: fullVersion }],
      platform: PLATFORM_NAMES[process.platform] ?? "Linux",
      platformVersion: "",
      architecture: process.arch.startsWith("arm") ? "arm" : "x86",
      model: "",
      mobile: false,
    },
  };
}
