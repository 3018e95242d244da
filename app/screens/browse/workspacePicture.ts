import { getPlatformOrigin } from "../../platform/platformUrl";

/** The URL of a workspace's image, if there is one. */
export function resolveWorkspacePictureUrl(picture?: string | null): string | null {
  if (!picture?.trim()) return null;
  if (/^(https?:)?\/\//i.test(picture)) return picture;
  return `${getPlatformOrigin()}${picture.startsWith("/") ? "" : "/"}${picture}`;
}
