import { isHttpUrl } from "../shared/url/external";
import type { BootLog } from "./bootLog";
import type { HostShell } from "./shell/hostShell";

export type OpenExternalUrl = (url: string) => Promise<void>;

/** Opens http(s) URLs in the system browser and refuses all others. */
export function externalUrlOpener(shell: HostShell, bootLog: BootLog): OpenExternalUrl {
  return async (url) => {
    if (isHttpUrl(url)) await shell.openExternal(url);
    else bootLog("openExternal refused a non-http url");
  };
}
