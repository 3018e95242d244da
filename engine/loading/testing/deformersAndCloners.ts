/*
 * Builds one deep chain of modifiers with two meshes at its end, plus one separate twist. The
 * modifiers get settings that differ from one to the next, and the deformers and the radial cloner
 * also get a helper matrix. They are all configured before the first is added to the project.
 */
import { Matrix4, Vector3 } from "../../core/math";
import { GridCloner } from "../../modifiers/cloners/gridCloner";
import { LinearCloner } from "../../modifiers/cloners/linearCloner";
import { ObjectCloner } from "../../modifiers/cloners/objectCloner";
import { RadialCloner } from "../../modifiers/cloners/radialCloner";
import { Randomize } from "../../modifiers/cloners/randomize";
import { Bend } from "../../modifiers/deformers/bend";
import { Noise } from "../../modifiers/deformers/noise";
import { Skew } from "../../modifiers/deformers/skew";
import { SpherifyPlugin } from "../../modifiers/deformers/spherifyPlugin";
import { Stretch } from "../../modifiers/deformers/stretch";
import { Taper } from "../../modifiers/deformers/taper";
import { Twist } from "../../modifiers/deformers/twist";
import { wrap } from "../../modifiers/testing/testModifiers";
import type { Plugin } from "../../scene/plugin/plugin";
import type { TestProject } from "./testProject";

/** Adds every deformer and cloner, each inside the one before, and a twist that shares its settings with another. */
export function addDeformersAndCloners(project: TestProject, makeMesh: () => Plugin): void {
  const deformers = [
    wrap(new Twist(), [], { angle: 75, axis: "-y" }),
    wrap(new Bend(), [], { direction: 30, limits: "limited" }),
    wrap(new Taper(), [], { curvature: 0.5, fillet: false }),
    wrap(new Skew(), [], { strength: -0.25 }),
    wrap(new Stretch(), [], { factor: 0.3 }),
    wrap(new SpherifyPlugin(), [], { strength: 0.5 }),
    wrap(new Noise(), [], { amount: new Vector3(1, 2, 3), levels: 2 }),
  ];
  // Turned, scaled unevenly and moved, so losing any one of these parts gives a different matrix.
  const handle = new Matrix4()
    .makeRotationX(0.5)
    .scale(new Vector3(20, 30, 40))
    .setPosition(1, 2, 3);
  for (const deformer of deformers) deformer.setHelperBoxLocalMatrix(handle);
  const ring = wrap(new RadialCloner(), [], { count: 2, keepPositions: false, plane: "YZ" });
  ring.setHelperLocalMatrix(handle);
  const cloners = [
    wrap(new Randomize(), [], { seed: 7, distributionType: "gaussian" }),
    wrap(new LinearCloner(), [], { count: 2, parameterMode: "endPoint", stepRotate: new Vector3(0, 0, 45) }),
    ring,
    wrap(new GridCloner(), [], { count: new Vector3(1, 2, 1) }),
    wrap(new ObjectCloner(), [], { vertices: false, faces: true, size: 0.5 }),
  ];

  // The first twist has no parent, and each modifier then becomes the parent of the next. Seven
  // deformers and five cloners make a chain of twelve, with the object cloner innermost.
  let parent: Plugin | undefined;
  for (const modifier of [...deformers, ...cloners])
    parent = project.add(modifier, modifier.getName(), parent);
  // Both meshes are children of the object cloner, in this order.
  for (const name of ["Scattered over", "Scattered"]) project.add(makeMesh(), name, parent);
  // Takes the settings object of the first deformer, so the twist must stay first in the list; the
  // cast would hide a change of order from the type checker.
  project.add(new Twist(deformers[0].settings as Twist["settings"]), "Linked twist").setTurnedOn(false);
}
