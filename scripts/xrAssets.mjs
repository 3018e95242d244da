import { execFileSync } from "node:child_process";
import { mkdirSync, writeFileSync } from "node:fs";
import * as THREE from "three";
import { GLTFExporter } from "three/examples/jsm/exporters/GLTFExporter.js";
import { mergeGeometries } from "three/examples/jsm/utils/BufferGeometryUtils.js";

/** Makes the models and the sound of XR sessions in `assets/`. Lengths are in metres. The sound needs `lame`. */
const ASSETS = new URL("../assets/", import.meta.url);
const { PI } = Math;

/** The exporter reads its blobs as a page would. */
class BlobReader {
  onloadend = () => {};
  /** @param {Blob} blob */
  async readAsArrayBuffer(blob) {
    Object.assign(this, { result: await blob.arrayBuffer() }).onloadend();
  }
}
Object.assign(globalThis, { FileReader: BlobReader });

/** @param {number} color @param {number} emissive */
const plastic = (color, emissive = 0) => new THREE.MeshStandardMaterial({ color, emissive, roughness: 0.55 });
/** @param {string} name @param {THREE.BufferGeometry} geometry @param {THREE.Material} material */
const mesh = (name, geometry, material) => Object.assign(new THREE.Mesh(geometry, material), { name });
/** @param {string} name @param {THREE.Object3D[]} parts */
const group = (name, ...parts) => Object.assign(new THREE.Group(), { name }).add(...parts);
/** Lies flat and faces +y. @param {number} radius @param {number} tube */
const ring = (radius, tube) => new THREE.TorusGeometry(radius, tube, 6, 40).rotateX(PI / 2);
/** @param {number} radius @param {number} height */
const disc = (radius, height) => new THREE.CylinderGeometry(radius, radius, height, 20);

/** Modelled in the grip space, where the handle runs along z. @param {1 | -1} side */
function controller(side) {
  /** @param {THREE.BufferGeometry} geometry */
  const onHead = (geometry) => geometry.rotateX(-0.25 * PI).translate(0, 0, -0.04);
  const body = mergeGeometries([
    new THREE.CapsuleGeometry(0.017, 0.075, 5, 16).rotateX(PI / 2),
    onHead(new THREE.SphereGeometry(0.033, 20, 10).scale(1, 0.5, 1)),
  ]);
  const buttons = [
    onHead(new THREE.CapsuleGeometry(0.007, 0.014, 3, 10).translate(0, -0.02, -0.018)),
    new THREE.CapsuleGeometry(0.007, 0.018, 3, 10).rotateX(PI / 2).translate(-side * 0.013, -0.003, -0.005),
    onHead(disc(0.006, 0.003).translate(side * 0.016, 0.012, 0.012)),
    onHead(
      mergeGeometries([disc(0.003, 0.012), disc(0.008, 0.004).translate(0, 0.007, 0)]).translate(
        side * 0.009,
        0.018,
        -0.01,
      ),
    ),
    onHead(disc(0.005, 0.006).translate(-side * 0.007, 0.015, 0.01)),
    onHead(disc(0.005, 0.006).translate(-side * 0.014, 0.014, -0.003)),
  ];
  for (const geometry of [body, ...buttons]) geometry.rotateX(0.3 * PI); // the viewer turns it back
  // The viewer replaces the glow, but keeps its strength.
  const keys = plastic(0x34373f, 0x010101);
  return group(
    "Controller",
    mesh("Body", body, plastic(0xe9ebef, 0x303136)),
    ...buttons.map((shape, i) => mesh(`button${i}`, shape, keys)),
  );
}

/** A tube for each finger, from the wrist through its joints, with every ring bound to one joint. */
function hand() {
  const parts = ["metacarpal", "phalanx-proximal", "phalanx-intermediate", "phalanx-distal", "tip"];
  const radii = [0.017, 0.0125, 0.0095, 0.0085, 0.0075];
  const correction = new THREE.Quaternion(0, Math.SQRT1_2, -Math.SQRT1_2, 0);
  /** @type {THREE.Bone[]} */
  const bones = [];
  /** @param {string} name @param {number} x @param {number} z */
  const addBone = (name, x, z) => {
    const bone = Object.assign(new THREE.Bone(), { name });
    bone.position.set(x, 0, z);
    bone.quaternion.copy(correction);
    return bones.push(bone) - 1;
  };
  addBone("wrist", 0, 0);
  const tubes = ["thumb", "index-finger", "middle-finger", "ring-finger", "pinky-finger"].map((finger, f) => {
    const girth = [1.15, 1, 1.03, 0.97, 0.87][f];
    /** Each is a joint, a radius and a shift along the finger. */
    const rings = [
      [0, 0, 0.022],
      [0, 0.014, 0.016],
      [0, 0.021, 0],
    ];
    for (const [i, part] of parts.entries()) {
      if (f === 0 && i === 2) continue;
      rings.push([addBone(`${finger}-${part}`, 0.04 - 0.02 * f, -0.03 * (i + 1)), girth * radii[i], 0]);
    }
    const [tip, radius] = rings[rings.length - 1];
    rings.push([tip, 0.7 * radius, -0.7 * radius], [tip, 0, -radius]);
    const tube = new THREE.CylinderGeometry(1, 1, 1, 12, rings.length - 1, true).rotateX(PI / 2);
    const { position } = tube.attributes;
    const joints = [];
    for (let i = 0; i < position.count; i++) {
      const [joint, size, shift] = rings[Math.floor(i / 13)];
      const { x, z } = bones[joint].position;
      position.setXYZ(i, x + size * position.getX(i), size * position.getY(i), z + shift);
      joints.push(joint, 0, 0, 0);
    }
    tube.setAttribute("skinIndex", new THREE.Uint16BufferAttribute(joints, 4));
    return tube.setAttribute(
      "skinWeight",
      new THREE.Float32BufferAttribute(
        joints.map((_, i) => Number(i % 4 === 0)),
        4,
      ),
    );
  });
  const skin = Object.assign(new THREE.SkinnedMesh(mergeGeometries(tubes), plastic(0xd5dae6, 0x34373f)), {
    name: "Skin",
  });
  const root = group("Hand", skin, ...bones);
  root.updateMatrixWorld();
  skin.bind(new THREE.Skeleton(bones));
  return root;
}

/** @param {number} color @param {number} dot */
const marker = (color, dot) =>
  group(
    "Marker",
    mesh("Ring", ring(0.005, 0.0007), plastic(color)),
    mesh("Dot", disc(dot, 0.0004), plastic(color)),
  );
/** @param {string} name @param {number} from @param {number} to */
const laserPiece = (name, from, to) =>
  mesh(name, new THREE.CylinderGeometry(to, from, 0.1, 8).translate(0, 0.05, 0), plastic(0xffffff, 0xdde4ff));
const glow = plastic(0xffffff, 0xffffff);

const MODELS = {
  xr_controller_left: controller(-1),
  xr_controller_right: controller(1),
  xr_hand_left: hand(),
  xr_target_floor: group(
    "Reticle",
    mesh("Ring", ring(0.09, 0.004), glow),
    mesh("Dot", disc(0.012, 0.002), glow),
  ),
  xr_intersection_default: marker(0xffffff, 0.001),
  xr_intersection_active: marker(0xa8b6ff, 0.003),
  xr_laser: group(
    "Laser",
    laserPiece("Start", 0.0004, 0.0018),
    laserPiece("Mid", 0.0018, 0.0018),
    laserPiece("End", 0.0018, 0.0003),
  ),
};
mkdirSync(new URL("models/", ASSETS), { recursive: true });
for (const [name, model] of Object.entries(MODELS)) {
  const bytes = /** @type {ArrayBuffer} */ (await new GLTFExporter().parseAsync(model, { binary: true }));
  writeFileSync(new URL(`models/${name}.glb`, ASSETS), new Uint8Array(bytes));
}

// Three soft bells, rising
const RATE = 44100;
const samples = Int16Array.from({ length: 1.2 * RATE }, (_, i) =>
  [523.25, 783.99, 1046.5].reduce((sum, pitch, note) => {
    const time = Math.max(i / RATE - 0.09 * note, 0);
    return sum + 6000 * Math.min(time / 0.01, 1) * Math.exp(-6 * time) * Math.sin(2 * PI * pitch * time);
  }, 0),
);
const sound = execFileSync("lame", ["--quiet", "-r", "-s", "44.1", "-m", "m", "-b", "64", "-t", "-", "-"], {
  input: samples,
});
writeFileSync(new URL("xr_sound_startup.mp3", ASSETS), sound);
