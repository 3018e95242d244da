import { getPlatformOrigin } from "../../platform/platformUrl";

/** The address of a user's picture, if there is one. */
export function resolveUserPictureUrl(picture?: string): string | null {
  if (!picture?.trim()) return null;
  return picture.startsWith("/") ? getPlatformOrigin() + picture : picture;
}

/** The first character, also where that is a sign of two units. */
export const getInitials = (name: string): string => [...name.trim()][0]?.toUpperCase() ?? "?";
