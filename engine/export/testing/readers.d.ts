/**
 * Gives types to two outside readers of exported files: one promises the issues it finds in glTF
 * bytes, the other starts a loader whose stage takes USD bytes and hands out meshes.
 */
declare module "gltf-validator" {
  export function validateBytes(
    bytes: Uint8Array,
    options?: { externalResourceFunction(uri: string): Promise<Uint8Array> },
  ): Promise<{ issues: { messages: { code: string; severity: number; pointer?: string }[] } }>;
}

declare module "tinyusdz/tinyusdz.js" {
  export interface UsdStage {
    loadFromBinary(bytes: Uint8Array, name: string): boolean;
    error(): string;
    numMeshes(): number;
    getMesh(index: number): { faceVertexIndices: ArrayLike<number> };
  }
  export default function start(): Promise<{ TinyUSDZLoaderNative: new () => UsdStage }>;
}
