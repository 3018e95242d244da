/*
 * Loads a sample with the FBX loader if its path ends in ".fbx" and with the glTF loader
 * otherwise, returning a scene and its clips in either case.
 */
import type { AnimationClip, Object3D } from "three";
import { DRACOLoader } from "three/examples/jsm/loaders/DRACOLoader.js";
import { FBXLoader } from "three/examples/jsm/loaders/FBXLoader.js";
import { GLTFLoader } from "three/examples/jsm/loaders/GLTFLoader.js";

/** Reads a glTF or FBX sample with three's own loaders. */
export async function loadWithThree(path: string): Promise<{ scene: Object3D; animations: AnimationClip[] }> {
  const url = `/sample-files/${path}`;
  if (path.endsWith(".fbx")) {
    const scene = await new FBXLoader().loadAsync(url);
    // The FBX loader attaches the clips to the loaded group itself.
    return { scene, animations: scene.animations };
  }
  const draco = new DRACOLoader().setDecoderPath("/node_modules/three/examples/jsm/libs/draco/gltf/");
  try {
    // The `await` matters: without it, the decoder would be disposed before loading has finished.
    return await new GLTFLoader().setDRACOLoader(draco).loadAsync(url);
  } finally {
    draco.dispose();
  }
}
