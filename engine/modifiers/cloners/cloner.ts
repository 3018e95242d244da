import { FRAME_LIMITS } from "../../core/limits/frameBudget";
import { Matrix4 } from "../../core/math";
import {
  type BakedShape,
  type FlattenedGeometryBake,
  GeometryBake,
  groupGeometryBake,
} from "../../core/model/geometryBake";
import type { Plugin } from "../../scene/plugin/plugin";
import type { BakeSettings } from "../../scene/plugin/pluginBakes";
import { canCopyPieces } from "../copyLimit";
import { Modifier } from "../modifier";
import type { ModifierSettings } from "../modifierSettings";
import { createPiece, getLeafGeometry, type Piece } from "../piece";

/** The most meshes that a cloner shows. Counts come from files, and nested cloners multiply them. */
export const MAX_CLONED_PIECES = FRAME_LIMITS.meshes;

type Tree = GeometryBake<BakedShape>;
type Leaf = FlattenedGeometryBake<BakedShape>;

/** A baked tree of a child, and where its clones are. */
export interface ClonedTree {
  /** Its own matrix is the identity, so the leaves are placed relative to it. */
  readonly root: Tree;
  readonly leaves: readonly Leaf[];
  /** The matrix that the root was baked with: the child's local matrix. */
  readonly origMatrix: Matrix4;
  /** What replaces that matrix in each clone. */
  matrices: readonly Matrix4[];
}

/**
 * Repeats its children. A kind only says where the clones are: they share the children's meshes, unless the cloner has a
 * UV projection. Clone i of a mesh has the geometry instance id of the mesh, followed by ":i".
 */
export abstract class Cloner<
  Settings extends ModifierSettings = ModifierSettings,
> extends Modifier<Settings> {
  private readonly childToTrees = new Map<Plugin, readonly ClonedTree[]>();

  /** The matrix of every clone of a child with the given local matrix. They are read up to a limit. */
  protected abstract getCloneMatrices(origMatrix: Matrix4): Iterable<Matrix4>;

  override isGenerative(): boolean {
    return true;
  }

  // Reading the children

  override hasStoredBake(): boolean {
    return this.childToTrees.size > 0;
  }

  protected bakeChild(child: Plugin, ignoreVisibility: boolean): Tree[] {
    return child.getBakedGeometries({ ignoreVisibility, ignoreHiddenTransformation: true });
  }

  protected override takeChild(child: Plugin, ignoreVisibility: boolean): void {
    const trees = this.bakeChild(child, ignoreVisibility).map((root): ClonedTree => {
      const origMatrix = root.matrix;
      root.matrix = new Matrix4();
      return { root, leaves: GeometryBake.flatten([root]), origMatrix, matrices: [] };
    });
    this.childToTrees.set(
      child,
      trees.filter(({ leaves }) => leaves.length > 0),
    );
  }

  protected override forgetChild(child: Plugin): void {
    this.childToTrees.delete(child);
  }

  private getTrees(): ClonedTree[] {
    return [...this.childToTrees.values()].flat();
  }

  // Computing

  protected computePieces(): readonly Piece[] {
    this.updateMatrices();
    return this.getTrees().flatMap((tree) => this.getClonePieces(tree));
  }

  private updateMatrices(): void {
    const trees = this.getTrees();
    const leafCount = trees.reduce((sum, { leaves }) => sum + leaves.length, 0);
    const maxClones = Math.max(1, Math.floor(MAX_CLONED_PIECES / leafCount));
    for (const tree of trees) {
      const matrices: Matrix4[] = [];
      for (const matrix of this.getCloneMatrices(tree.origMatrix)) {
        if (matrices.length === maxClones) {
          this.logFailure(`More than ${MAX_CLONED_PIECES} cloned meshes: the rest are left out.`);
          break;
        }
        matrices.push(matrix);
      }
      tree.matrices = matrices;
    }
  }

  /** All clones of one mesh, then those of the next. */
  protected getClonePieces({ leaves, matrices }: ClonedTree): Piece[] {
    return leaves.flatMap((leaf) => matrices.map((matrix, i) => createClonePiece(leaf, matrix, i)));
  }

  /** Every clone gets UVs of its own, and its id a second suffix: its place among all of them. */
  protected override projectPieces(): void {
    if (!this.canCopy(this.pieces)) return;
    const leaves = GeometryBake.flatten(this.bakeProjectedTrees({ ignoreHiddenTransformation: true }));
    this.pieces = leaves.map((leaf, i) =>
      createPiece(leaf.original, getLeafGeometry(leaf), leaf.matrix, `:${i}`),
    );
  }

  // Baking

  override createBakedGeometries(settings: BakeSettings): Tree[] {
    const isProjected = this.hasAnyUVProjection() && canCopyPieces(this.pieces);
    return groupGeometryBake(
      isProjected ? this.bakeProjectedTrees(settings) : this.bakeTrees(settings),
      this,
    );
  }

  /** A tree for each clone, in the cloner's space. */
  protected bakeTrees({ enforceClone }: BakeSettings): Tree[] {
    return this.getTrees().flatMap(({ root, matrices }) =>
      matrices.map((matrix, i) => {
        const clone = root.clone(enforceClone);
        clone.matrix.copy(matrix);
        clone.forEachChildAndThis((node) => {
          if (node.vGeometry) node.instanceIdExtension += `:${i}`;
        });
        return clone;
      }),
    );
  }

  private bakeProjectedTrees(settings: BakeSettings): Tree[] {
    const trees = this.bakeTrees({ ...settings, enforceClone: true });
    this.applyUVProjection(
      GeometryBake.flatten(trees).map((leaf) => ({
        g: getLeafGeometry(leaf),
        id: leaf.original.getGeometryInstanceId(),
        m: leaf.matrix,
      })),
    );
    return trees;
  }
}

export function createClonePiece(leaf: Leaf, cloneMatrix: Matrix4, index: number): Piece {
  const matrix = cloneMatrix.clone().multiply(leaf.matrix);
  return createPiece(leaf.original, getLeafGeometry(leaf), matrix, `:${index}`);
}
