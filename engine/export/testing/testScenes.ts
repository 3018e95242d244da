/*
 * Builds the scenes that export tests run on, from real scene objects. `addMesh` puts a mesh with
 * one active material into a project, and `animate` adds an animation with linear keys to the
 * project's library. `buildArm` uses both and adds bones, skin weights and a turned group, so a
 * single project holds a hierarchy, a skin and movement.
 */
import { Matrix4, Quaternion, Vector3 } from "../../core/math";
import { InterpolationType } from "../../core/math/interpolation";
import { createBox } from "../../geometry/builders/box";
import { TestImport } from "../../import/testing/testImport";
import { Animation } from "../../interactions/animation/animation";
import type { TestProject } from "../../loading/testing/testProject";
import type { MaterialInterface } from "../../materials/materialInterface";
import type { MaterialPBR } from "../../materials/materialPbr";
import { box, pbr } from "../../render/testing/testModels";
import { EmptyObject } from "../../scene/groups/emptyObject";
import { BoneObject } from "../../scene/meshes/boneObject";
import { BufferObject } from "../../scene/meshes/bufferObject";
import { SkinJoint } from "../../scene/meshes/skinJoint";
import type { Plugin } from "../../scene/plugin/plugin";

/**
 * Renames the material it is given and returns that same one, so a shared material would change
 * its name everywhere. Without one, `pbr` is called anew each time.
 */
export function named(name: string, material = pbr({ doubleSided: false })): MaterialPBR {
  material.setName(name);
  return material;
}

export interface MeshOptions {
  readonly geometry?: BufferObject["geometry"];
  readonly material?: MaterialInterface;
  readonly at?: readonly [x: number, y: number, z: number];
  readonly parent?: Plugin;
}

/** By default a box of 100 mm around the origin. */
export function addMesh(project: TestProject, name: string, options: MeshOptions = {}): BufferObject {
  const { geometry = box(100), material = named("Paint"), at = [0, 0, 0], parent } = options;
  const mesh = new BufferObject(geometry);
  mesh.setPosition(new Vector3(...at));
  mesh.addMaterialToList(null, material, true);
  mesh.setActiveMaterial(null, material);
  return project.add(mesh, name, parent);
}

/** Linear keys, one a second. */
export function animate(
  project: TestProject,
  tracks: readonly (readonly [Plugin, string, readonly number[]])[],
): Animation {
  const animation = new Animation("Move");
  // A value's index is its time in seconds, so three values last 2 seconds, and the longest track
  // sets the end. At least one track is needed, as the maximum of nothing is -Infinity.
  animation.end = Math.max(...tracks.map(([, , values]) => values.length - 1));
  for (const [plugin, path, values] of tracks)
    for (const [time, value] of values.entries())
      animation.setKeyframe(null, { plugin, path, time, value, interpolationType: InterpolationType.LINEAR });
  project.library.animations.add(animation);
  return animation;
}

/** A bar whose upper half follows a second bone, in a turned group. Both bones move for two seconds. */
export function buildArm(): TestImport {
  const project = new TestImport();
  const rig = project.add(new EmptyObject(), "Rig");
  rig.setOrientation(new Quaternion().setFromAxisAngle(new Vector3(0, 0, 1), 0.5));
  const shoulder = project.add(new BoneObject(), "Shoulder", rig);
  const elbow = project.add(new BoneObject(), "Elbow", shoulder);
  // The offsets add up along the chain: 80 above a shoulder at -80 puts the elbow at height 0,
  // which is where the joints below switch from one bone to the other.
  shoulder.setPosition(new Vector3(0, 0, -80));
  elbow.setPosition(new Vector3(0, 0, 80));

  const geometry = createBox({ width: 1, height: 1, depth: 1, createUVs: true });
  geometry.applyMatrix(new Matrix4().makeScale(30, 30, 160));
  // Each vertex has four joints and four weights, of which only the first is used here.
  const perCorner = { length: 4 * geometry.getVerticesLength() };
  // Every fourth index starts a vertex, and 0.75 * i + 2 finds its z among three coordinates a
  // vertex: i = 8 is vertex 2, whose z is at 8. Above 0 the joint is 1, otherwise 0.
  geometry.joints = Uint16Array.from(perCorner, (_, i) =>
    Number(i % 4 === 0 && geometry.vertices[0.75 * i + 2] > 0),
  );
  geometry.jointWeights = Float32Array.from(perCorner, (_, i) => (i % 4 === 0 ? 0.8 : 0)); // as in some files, short of 1
  // Outside the group of its bones, which alone place it.
  const arm = addMesh(project, "Arm", { geometry, material: named("Skin", pbr({ color: [0.9, 0.5, 0.3] })) });
  // The order matters: the indices in `geometry.joints` refer to it, with 0 for the shoulder and 1
  // for the elbow. The inverse matrices are asked for once the bones have their rest positions.
  arm.skinJoints = [shoulder, elbow].map(
    (bone) => new SkinJoint(bone.getName(), bone, bone.getMatrixInverse()),
  );
  animate(project, [
    [shoulder, "position_x", [0, 40, 80]],
    [elbow, "euler_y", [0, 0.6, 1.2]],
  ]);
  return project;
}
