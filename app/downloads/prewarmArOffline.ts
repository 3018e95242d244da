import { normalizeError } from "../platform/normalizeError";

/** Lets an Android phone get ready for AR without a network; undefined where that isn't tried or fails. */
export async function prewarmArOffline(): Promise<boolean | undefined> {
  if (!/android/i.test(navigator.userAgent)) return undefined;
  try {
    const { ARViewer } = await import("../platform/phone/arViewer");
    return (await ARViewer.prepareArOffline({ userRequested: false })).ready === true;
  } catch (error) {
    console.warn("[Downloads] AR offline pre-warm skipped", normalizeError(error));
    return undefined;
  }
}
