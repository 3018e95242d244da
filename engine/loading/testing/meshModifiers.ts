/*
 * Builds one deep chain of mesh modifiers in a test project, so that a single scene covers them
 * all. The modifiers are created first, then added from the outside in, and the innermost, the
 * boolean, receives three meshes.
 */
import { Matrix4 } from "../../core/math";
import { Bevel } from "../../modifiers/bevel/bevel";
import { BooleanOperator } from "../../modifiers/mesh/boolean/booleanOperator";
import { Simplify } from "../../modifiers/mesh/simplify/simplify";
import { SmoothNormals } from "../../modifiers/mesh/smoothNormals";
import { SubdivisionSurface } from "../../modifiers/mesh/subdivisionSurface";
import { Symmetry } from "../../modifiers/mesh/symmetry/symmetry";
import { wrap } from "../../modifiers/testing/testModifiers";
import type { Plugin } from "../../scene/plugin/plugin";
import type { TestProject } from "./testProject";

/** Adds every mesh modifier, each inside the one before, around a boolean whose children have different operations. */
export function addMeshModifiers(project: TestProject, makeMesh: () => Plugin): void {
  // Has a variable of its own because its mirror plane is set separately, moved by 0.25 along the
  // same axis y.
  const symmetry = wrap(new Symmetry(), [], { axis: "y", cutAndMerge: true });
  symmetry.setHelperPlaneLocalMatrix(new Matrix4().makeTranslation(0, 0.25, 0));
  const operator = wrap(new BooleanOperator(), [], { separateByMaterial: true });
  const modifiers = [
    wrap(new SmoothNormals(), [], { angle: 25 }),
    wrap(new Simplify(), [], { numOfVertices: 0.25, weldPoints: true, newImpl: false }),
    wrap(new SubdivisionSurface(), [], { level: 2 }),
    symmetry,
    wrap(new Bevel(), [], { amount: 0.1, segments: 0, selectionAngle: 120, amountLimits: false }),
    operator,
  ];

  let parent: Plugin | undefined;
  // The first round passes no parent, which puts the modifier at the top level; each later one
  // goes into the object added just before.
  for (const modifier of modifiers) parent = project.add(modifier, modifier.getName(), parent);
  for (const operation of ["Union", "Intersection", "Subtract"]) {
    // The mesh is added before its operation is set, since the operator finds it by id. Each round
    // calls `makeMesh` anew, as one object cannot stand in three places.
    operator.refreshChildrenOperator(project.add(makeMesh(), operation, operator).databaseId, operation);
  }
}
