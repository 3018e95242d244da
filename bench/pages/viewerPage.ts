/*
 * Builds one scene of 25 tori as a project archive and as a GLB, and measures how long this viewer
 * and three take to show it. makeFiles returns the files in base64; the timing functions later
 * load them from /scene.qelt3, /scene.glb and /scene.exr, so they must be served there first. open
 * starts the viewer for timing, for counting the frames that a still scene draws, and for opening
 * and closing it repeatedly. Both viewers use the same size, eye point and up vector.
 */
import studio from "@pmndrs/assets/hdri/studio.exr.js";
import { zipSync } from "fflate";
import * as THREE from "three";
import { GLTFExporter } from "three/examples/jsm/exporters/GLTFExporter.js";
import { EXRLoader } from "three/examples/jsm/loaders/EXRLoader.js";
import { GLTFLoader } from "three/examples/jsm/loaders/GLTFLoader.js";
import { startEngine } from "../../app/viewer/engineHost/startEngine";
import { TestProject } from "../../engine/loading/testing/testProject";
import { HDRImage } from "../../engine/materials/environment/hdrImage";
import { MaterialPBR } from "../../engine/materials/materialPbr";
import { BufferObject } from "../../engine/scene/meshes/bufferObject";
import type { App } from "../../engine/viewer/index";
import { toBase64 } from "../../shared/base64";
import { makeGeometry, makeTorus } from "../support/torus";

const [WIDTH, HEIGHT] = [640, 400];
const [MESH_COUNT, TRIANGLES_EACH] = [25, 4000];
const EYE = new THREE.Vector3(0, -6000, 5000);
const UP = new THREE.Vector3(0, 0, 1);

const bytesOf = async (url: string) => new Uint8Array(await (await fetch(url)).arrayBuffer());

/** One scene as a project archive and as a GLB, and its environment, in base64. */
export async function makeFiles(): Promise<Record<"qelt3" | "glb" | "exr", string>> {
  const project = new TestProject();
  const scene = new THREE.Scene();
  for (let i = 0; i < MESH_COUNT; i++) {
    // The requested triangle count rises from 4,000 to 7,600, so the tori differ from each other
    // and none can stand in for another.
    const torus = makeTorus(TRIANGLES_EACH + 150 * i);
    // Five columns and five rows around the origin: torus 7 stands at (0, -900, 0).
    const position = new THREE.Vector3(900 * ((i % 5) - 2), 900 * (Math.floor(i / 5) - 2), 0);
    const color = `#${new THREE.Color().setHSL(i / MESH_COUNT, 0.6, 0.5).getHexString()}`;
    const object = new BufferObject(makeGeometry(torus));
    object.setActiveMaterial(null, Object.assign(new MaterialPBR(), { baseColorInput: color }));
    object.setPosition(position);
    project.add(object, `Torus ${i}`);

    // Only indices, positions and UVs are taken from the torus, so the normals for the GLB are
    // computed here.
    const geometry = new THREE.BufferGeometry().setIndex(torus.indices);
    geometry.setAttribute("position", new THREE.Float32BufferAttribute(torus.positions, 3));
    geometry.setAttribute("uv", new THREE.Float32BufferAttribute(torus.uvs, 2));
    geometry.computeVertexNormals();
    const mesh = new THREE.Mesh(geometry, new THREE.MeshStandardMaterial({ color, roughness: 0.2 }));
    // The mesh has no rotation, so moving along its own axes equals setting the world position.
    // Both translate calls return the mesh, which is what add needs.
    scene.add(mesh.translateX(position.x).translateY(position.y));
  }
  const exr = await bytesOf(studio);
  const { hdrOptions } = project.library.rendererSettings.background;
  // The project holds the EXR inside a zip, while three later gets the same bytes unpacked.
  hdrOptions.hdrImage = new HDRImage(new Blob([zipSync({ "studio.exr": exr }) as BlobPart]), "studio");
  hdrOptions.intensity = 1;
  project.camera.setView(EYE, new THREE.Vector3(), UP);
  // With binary set, the exporter yields an ArrayBuffer rather than a JSON object, hence the cast.
  const glb = (await new GLTFExporter().parseAsync(scene, { binary: true })) as ArrayBuffer;
  return { qelt3: toBase64(await project.pack()), glb: toBase64(new Uint8Array(glb)), exr: toBase64(exr) };
}

/** Waits until the GPU has drawn all that it was given. */
function finish(canvas: HTMLCanvasElement): void {
  // Returns the context that the canvas already has. If that is of another kind the result is
  // null, and nothing is waited for.
  const gl = canvas.getContext("webgl2");
  gl?.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(4));
}

/** Opens the project as the viewer screen does, which waits until the GPU has drawn the first picture. */
async function open() {
  const host = document.body.appendChild(document.createElement("div"));
  // The host is in the document and has its size before the engine starts, but stays invisible
  // until the start is done.
  host.style.cssText = `width: ${WIDTH}px; height: ${HEIGHT}px; opacity: 0`;
  const controller = new AbortController();
  const started: App[] = [];
  const { signal } = controller;
  await startEngine({
    host,
    fileUrl: "/scene.qelt3",
    readBase64: undefined,
    signal,
    onStarted: (app) => started.push(app),
  });
  // Relies on onStarted having been called by the time that startEngine resolves; with an empty
  // list this line throws.
  const [{ renderer }] = started;
  host.style.opacity = "1";
  // The engine is told to stop through the signal that it was started with, and then its host
  // leaves the document. Whoever calls open has to call this too, unless the page ends anyway.
  const close = (): void => {
    controller.abort();
    host.remove();
  };
  return { renderer, close };
}

export async function timeOurs(): Promise<number> {
  const start = performance.now();
  // The viewer stays open afterwards and lives as long as the page does.
  await open();
  return performance.now() - start;
}

export async function timeThree(): Promise<number> {
  const start = performance.now();
  const renderer = new THREE.WebGLRenderer();
  renderer.setSize(WIDTH, HEIGHT);
  document.body.append(renderer.domElement);
  // Both files load at the same time, so the wait is that of the slower one.
  const [gltf, environment] = await Promise.all([
    new GLTFLoader().loadAsync("/scene.glb"),
    new EXRLoader().loadAsync("/scene.exr"),
  ]);
  const scene = new THREE.Scene().add(gltf.scene);
  // Without this mapping three wouldn't treat the flat picture as a panorama around the scene.
  scene.environment = Object.assign(environment, { mapping: THREE.EquirectangularReflectionMapping });
  const camera = new THREE.PerspectiveCamera(35, WIDTH / HEIGHT, 1, 20000);
  camera.position.copy(EYE);
  camera.up.copy(UP);
  camera.lookAt(0, 0, 0);
  renderer.render(scene, camera);
  await new Promise(requestAnimationFrame); // as ours does before it shows the canvas
  finish(renderer.domElement);
  return performance.now() - start;
}

/** Counts from the moment when the still image is fully refined. */
export async function countFramesAtRest(seconds: number): Promise<number> {
  const { renderer, close } = await open();
  let frames = 0;
  renderer.sigPreRender.connect(() => frames++);
  // Sets the counter back to 0, lets the given time pass and returns how many frames began in it,
  // after the GPU has caught up.
  const countFor = async (ms: number): Promise<number> => {
    frames = 0;
    await new Promise((resolve) => setTimeout(resolve, ms));
    finish(renderer.canvas);
    return frames;
  };
  // The condition does the work: windows of 3 seconds follow each other until one passes without a
  // frame. After 20 windows, about a minute, the count below starts even if frames are still being
  // drawn.
  for (let round = 0; round < 20 && (await countFor(3000)) > 0; round++);
  const count = await countFor(1000 * seconds);
  close();
  return count;
}

export async function openAndClose(times: number): Promise<void> {
  // Each viewer is closed before the next one opens, so what remains after the loop is what
  // closing didn't release.
  for (let i = 0; i < times; i++) (await open()).close();
}
