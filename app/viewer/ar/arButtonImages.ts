/*
 * Finds the first AR button image that really loads. useProbedImage lines up the scene's blob,
 * then its path or URL, then the fallback's paths; arImageUrlCandidates turns each into full URLs,
 * and loads tries them one after the other. The effect owns the object URL it makes for a blob and
 * revokes it when the image changes or the component goes.
 */
import { useEffect, useState } from "react";
import { isQuickImageUrl } from "../../../shared/quickDrawing";
import { mimeTypeFromName } from "../../downloads/imageDataUrl";
import { isShowable } from "../../lib/isShowable";
import { getPlatformBaseUrl } from "../../platform/platformUrl";

/** Joins paths of which the first that loads is meant. */
export const PROBE_SEPARATOR = "|PROBE|";
const AR_DATA_PATH = "/ar/data/";

/** The image of a scene's button settings. */
export type SceneImage =
  | string
  | { readonly file?: Blob; readonly blob?: Blob; readonly name?: string; readonly url?: string }
  | null
  | undefined;

export function arImageUrlCandidates(reference: string): string[] {
  const name = reference.trim();
  // A missing value may arrive as the text "null" or "undefined", which must not become a path.
  if (/^(?:null|undefined)?$/i.test(name)) return [];
  if (/^(?:(?:https?|capacitor):\/\/|data:|blob:)/i.test(name)) return [name];
  // Both "a.png" and "/a.png" become "/ar/data/a.png", while a path that already has the prefix
  // stays as it is. The result is tried on the page's origin and then on the platform's, once if
  // they are equal.
  const path = name.startsWith(AR_DATA_PATH) ? name : AR_DATA_PATH + name.replace(/^\//, "");
  return [...new Set([window.location.origin, getPlatformBaseUrl()])]
    .filter(Boolean)
    .map((origin) => origin + path);
}

function toObjectUrl(image: SceneImage): string | undefined {
  if (!image || typeof image === "string") return undefined;
  const data = image.file ?? image.blob;
  if (!(data instanceof Blob)) return undefined;
  // A browser draws an SVG blob only if its type says so. A blob without an image type therefore
  // gets the one that its name suggests.
  const type = mimeTypeFromName(image.name ?? "");
  return URL.createObjectURL(type && !data.type.startsWith("image/") ? new Blob([data], { type }) : data);
}

/** Reads the drawing of a blob URL, which may stop the page like one in a data URL. */
async function toCheckableUrl(url: string): Promise<string> {
  if (!url.startsWith("blob:")) return url;
  const blob = await (await fetch(url)).blob();
  return blob.type.startsWith("image/svg")
    ? `data:${blob.type},${encodeURIComponent(await blob.text())}`
    : url;
}

async function loads(url: string): Promise<boolean> {
  const checkable = await toCheckableUrl(url).catch(() => null);
  // The check comes before the URL is given to an image element, so a drawing that is turned down
  // never starts to render.
  if (checkable === null || !isQuickImageUrl(checkable)) return false;
  return new Promise((resolve) => {
    const image = new Image();
    // A width of 0 is accepted for blob and data URLs only, as an SVG without a size of its own
    // may report it.
    image.onload = () =>
      resolve((image.naturalWidth > 0 || /^(?:blob|data):/.test(url)) && isShowable(image));
    image.onerror = () => resolve(false);
    image.src = url;
  });
}

/** The first image that loads, of the scene's own and then the fallback's; with a function that drops it. */
export function useProbedImage(
  image: SceneImage,
  fallback: string | undefined,
): [url: string | null, drop: () => void] {
  const [resolved, setResolved] = useState<string | null>(null);
  useEffect(() => {
    const objectUrl = toObjectUrl(image);
    const references = [objectUrl, typeof image === "string" ? image : image?.url];
    // The word "default" names no file, so the caller's own default image applies.
    if (fallback && fallback !== "default") references.push(...fallback.split(PROBE_SEPARATOR));
    const candidates = [...new Set(references.flatMap((reference) => arImageUrlCandidates(reference ?? "")))];
    let isCurrent = true;
    void (async () => {
      for (const url of candidates) {
        const isLoaded = await loads(url);
        // The image may have changed during the wait, and the result of an outdated run must not
        // replace the newer one.
        if (!isCurrent) return;
        if (isLoaded) return setResolved(url);
      }
      if (candidates.length > 0)
        console.warn("[ARButton] no AR button image candidate could be loaded", candidates);
      // Also clears the image of an earlier run, even when there was nothing to try.
      setResolved(null);
    })();
    return () => {
      isCurrent = false;
      if (objectUrl) URL.revokeObjectURL(objectUrl); // an image that shows it keeps its pixels
    };
  }, [image, fallback]);
  return [resolved, () => setResolved(null)];
}
