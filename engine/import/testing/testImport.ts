/*
 * Runs the importer on files within a test project and exposes the outcome in forms that are easy
 * to compare. Creating a project waits for the import to finish; meshes and animations are then
 * looked up in the library at each access. Points and bounds both come from the same walk over the
 * corners, so they reflect the current pose, including one set from an animation.
 */
import { Box3, Vector3 } from "../../core/math";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import type { Animation } from "../../interactions/animation/animation";
import { TestProject } from "../../loading/testing/testProject";
import type { MaterialPBR } from "../../materials/materialPbr";
import { BufferObject } from "../../scene/meshes/bufferObject";
import { ImportManager } from "../importManager";

export const file = (name: string, content: BlobPart, type?: string) => new File([content], name, { type });

export const geometryOf = (mesh: BufferObject) => mesh.getGeometry() as QeltBufferGeometry;
export const materialOf = (mesh: BufferObject) => mesh.getActiveMaterial() as MaterialPBR;

/** A project that files are imported into. */
export class TestImport extends TestProject {
  readonly manager = new ImportManager(this.loader, this.library);

  static async of(...files: Blob[]): Promise<TestImport> {
    const project = new TestImport();
    await project.manager.import(files);
    return project;
  }

  get meshes(): BufferObject[] {
    return this.library.getAllRecursive().filter((object) => object instanceof BufferObject);
  }

  get animations(): Animation[] {
    return this.library.animations.getAll();
  }

  /** Every corner in the world, with morph targets and skins applied. */
  *corners(): Generator<Vector3> {
    // The offset is scratch space shared by the whole walk. The yielded point is new for each
    // corner, so that callers may keep it.
    const offset = new Vector3();
    for (const mesh of this.meshes) {
      const geometry = geometryOf(mesh);
      const matrix = mesh.getMatrix();
      const joints = mesh.isUsingJoints() ? mesh.getJointMatrices() : null;
      for (let corner = 0; corner < geometry.getVerticesLength(); corner++) {
        const point = new Vector3().fromArray(geometry.vertices, 3 * corner);
        // Morph targets act before the matrix, as their offsets are in the mesh's own space.
        // Weights are matched to targets by index.
        for (const [i, { positions }] of geometry.morphTargets.entries())
          point.addScaledVector(offset.fromArray(positions, 3 * corner), mesh.morphWeights[i]);
        // For a skinned mesh, the blended joint matrix takes the place of the mesh's matrix; the
        // two aren't combined.
        yield point.applyMatrix4(joints ? geometry.getJointMatrix(joints, corner) : matrix);
      }
    }
  }

  /** The corners, rounded to two decimals. */
  points(): number[][] {
    // Adding 0 turns -0 into 0, which `toEqual` would tell apart: -0.001 rounds to -0.
    return Array.from(this.corners(), (point) =>
      point.toArray().map((value) => Math.round(100 * value) / 100 + 0),
    );
  }

  bounds(): Box3 {
    const box = new Box3();
    for (const point of this.corners()) box.expandByPoint(point);
    return box;
  }

  /**
   * Writes the values at a time into the objects and returns the project, so that a call for its
   * points can follow directly.
   */
  pose(time: number, animation = this.animations[0]): this {
    for (const [object, values] of animation.getValues(time))
      for (const [path, value] of values) object.setStateField(path, value as number);
    return this;
  }
}
