import { normalizeError } from "../../lib/normalizeError";
import { getArViewer } from "../../platform/phone/arViewer";

/** Prepares offline AR on Android; undefined on other systems and on failure. */
export async function prewarmArOffline(): Promise<boolean | undefined> {
  if (!/android/i.test(navigator.userAgent)) return undefined;
  try {
    return (await getArViewer().prepareArOffline({ userRequested: false })).ready === true;
  } catch (error) {
    console.warn("[Downloads] AR offline pre-warm skipped", normalizeError(error));
    return undefined;
  }
}
