import { getPlatformOrigin } from "../../platform/platformUrl";

/** The URL of a user's avatar, if there is one. */
export function resolveUserPictureUrl(picture?: string): string | null {
  if (!picture?.trim()) return null;
  return picture.startsWith("/") ? getPlatformOrigin() + picture : picture;
}

/** The first character, also if it is a surrogate pair. */
export const getInitials = (name: string): string => [...name.trim()][0]?.toUpperCase() ?? "?";
