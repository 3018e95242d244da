import type { Recorder } from "../../core/undoRedo";
import type { Face } from "../../geometry/polygonMesh/face";
import type { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import type { Selection } from "../../scene/selection/selection";
import type { SelectionMask } from "../../scene/selection/selectionMask";
import type { BeveledEdge } from "./beveledEdge";
import type { BeveledEdgeCorner } from "./beveledEdgeCorner";
import type { BevelSettings } from "./bevelSettings";
import { createEdgeStructures, type EdgeStructures } from "./edgeStructures";
import { createFaceBevels, type FaceBevels, updateFacesWithAmount } from "./faceBevels";
import { setMoveLimits, setMoveLimitsForFaces } from "./moveLimits";
import { adjustMoveNodes, createMoveNodes, type MoveNodes } from "./moveNodes";
import { connectMoveNodes, reconstructFaces } from "./reconstructFaces";
import { validateSelection } from "./validateSelection";

/** What a run is given. Its steps read this, change the mesh and return what they make. */
export interface BevelRun {
  readonly workingGeometry: StructuredGeometry;
  readonly selection: Selection;
  readonly settings: BevelSettings;
  readonly undoredo: Recorder;
}

/**
 * Bevels the selected edges and vertices of a mesh in place, and insets the selected faces that touch none of them.
 *
 * A run is `validateSelection`, `init` and one `updateWithAmount`; in between the mesh has holes, and it keeps them when
 * a step throws.
 */
export class BevelAlgorithm implements BevelRun {
  static readonly validateSelection = validateSelection;

  // Set by `init`.
  workingGeometry!: StructuredGeometry;
  selection!: Selection;
  settings!: BevelSettings;
  private structures!: EdgeStructures;
  private nodes!: MoveNodes;
  /** The amount beyond which nothing moves any more. */
  globalMoveLimit = Infinity;

  /** Limits for the nodes of inset faces, which a caller may set in place of the computed ones. */
  faceMoveLimits: readonly number[] = [];
  /** Set by `updateWithAmount`. */
  faceBevels!: FaceBevels;

  constructor(readonly undoredo: Recorder = null) {}

  /** The strips, then the fake ones. */
  get beveledEdges(): BeveledEdge[] {
    return [...this.structures.edgeToBevelEdgeMap.values(), ...this.nodes.fakeEdges];
  }

  get beveledEdgeCorners(): BeveledEdgeCorner[] {
    return [...this.structures.vertexToEdgeCornerMap.values()];
  }

  /** Plans the bevel and removes the beveled vertices. The mask's `vertex` and `edge` say how the moves are limited. */
  init(
    workingGeometry: StructuredGeometry,
    selection: Selection,
    selectionMask: SelectionMask,
    settings: BevelSettings,
  ): void {
    this.workingGeometry = workingGeometry;
    this.selection = selection;
    this.settings = settings;
    this.structures = createEdgeStructures(this);
    this.nodes = createMoveNodes(this, this.structures);
    adjustMoveNodes(this.nodes.fakeEdges);
    this.globalMoveLimit = setMoveLimits(this.nodes, selectionMask, settings);
    for (const vertex of this.structures.vertexToEdgeCornerMap.keys())
      workingGeometry.removeVertex(this.undoredo, vertex);
  }

  /** Builds the bevel and returns the inset faces. The margin keeps every node that far from the ends of its range. */
  updateWithAmount(amount: number, margin = 0): Set<Face> {
    const { undoredo, structures, nodes, beveledEdgeCorners: corners } = this;
    this.faceBevels = createFaceBevels(this);
    this.globalMoveLimit = setMoveLimitsForFaces(this.faceBevels, this);
    for (const strip of this.beveledEdges) strip.updatePositions(undoredo, amount, margin);
    for (const corner of corners) corner.updatePositions(undoredo, amount, margin);
    updateFacesWithAmount(this.faceBevels, amount, margin);
    connectMoveNodes(this, nodes, structures);
    for (const corner of corners) corner.weldToEdges(undoredo);
    reconstructFaces(this, nodes, structures);
    return this.faceBevels.newFaces;
  }
}
