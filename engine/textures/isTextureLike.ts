import type { QeltTexture } from "./qeltTexture";

/** A damaged project can hold any kind of node where a texture belongs. */
export function isTextureLike(value: unknown): value is QeltTexture {
  const texture = value as Partial<QeltTexture> | null | undefined;
  return [texture?.load, texture?.getOriginalSize, texture?.getType].every(
    (method) => typeof method === "function",
  );
}
