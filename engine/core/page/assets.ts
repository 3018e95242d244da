import { errorMessage } from "../../../shared/errorMessage";
import { sleep } from "../../../shared/sleep";

const RETRY_DELAY_MS = 250;
/** These files are small. A viewer would wait for ever for a server that has fallen silent. */
const TIMEOUT_MS = 60_000;

/** A file of the engine's asset folder. Later attempts bypass the browser's cache. */
export async function fetchAssetBlob(url: string, attempts = 3): Promise<Blob> {
  const failures: string[] = [];
  for (let attempt = 1; ; attempt++) {
    try {
      const cache = attempt === 1 ? "default" : "reload";
      const signal = AbortSignal.timeout(TIMEOUT_MS);
      const response = await fetch(url, { credentials: "omit", mode: "cors", cache, signal });
      if (!response.ok) throw new Error(`HTTP ${response.status} for ${url}`);
      return await response.blob();
    } catch (error) {
      failures.push(`#${attempt}: ${errorMessage(error)}`);
      if (attempt >= attempts) throw new Error(`Failed to fetch asset blob ${url} (${failures.join("; ")})`);
      await sleep(RETRY_DELAY_MS * attempt);
    }
  }
}
