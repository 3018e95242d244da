/*
 * Turns the animation stacks of an FBX document into clips of keyframes per scene node. The
 * connections lead from each curve node of a stack's first layer to its target; its curves are
 * read in seconds, joined into a position, rotation or scale track and merged into the node's
 * entry, while morph curves go to a mesh by target index. Rotations become quaternions through the
 * node's transform data, so the nodes must exist before parsing. One key allowance covers all
 * clips of the file.
 */
import { Vector3 } from "../../core/math";
import { FBX_TICKS_PER_SECOND } from "../../formats/fbx/constants";
import { Allowance } from "../model/allowance";
import type { ImportKeyframes } from "../model/importAnimation";
import { type FbxCurve, interpolateRotations, joinCurves } from "./fbxCurves";
import type { FbxDocument, FbxObject } from "./fbxDocument";
import { FbxMeshNode, type FbxNode } from "./fbxNodes";
import { createRotationFunction, type FbxTransformData } from "./fbxTransform";

/** What one clip does to one node. Positions are those of `Lcl Translation`, without the effect of pivots. */
export interface FbxTracks {
  position?: ImportKeyframes;
  rotation?: ImportKeyframes;
  scale?: ImportKeyframes;
  /** Percentages, by the index of the morph target. */
  readonly weights: Map<number, FbxCurve>;
}

export interface FbxClip {
  readonly name: string;
  readonly tracks: ReadonlyMap<FbxNode, FbxTracks>;
}

type Axes = readonly (FbxCurve | undefined)[];

const AXES = ["X", "Y", "Z"];
/** Of one file, whose tracks can share their curves. */
const MAX_KEYS = 20_000_000;

export const fbxTimeToSeconds = (ticks: number) => ticks / FBX_TICKS_PER_SECOND;

/** Reads one clip from the first layer of each animation stack. Keys are joined by straight lines. */
export class FbxAnimationParser {
  private readonly keys = new Allowance(MAX_KEYS);

  constructor(
    private readonly document: FbxDocument,
    private readonly nodes: ReadonlyMap<FbxObject, FbxNode>,
  ) {}

  /** When one clip can't be read, the file imports without any. */
  parse(): FbxClip[] {
    if (this.document.getAll("AnimationCurve").length === 0) return [];
    try {
      // A stack without layers is dropped here because parseClip reads the first layer
      // unconditionally.
      const stacks = this.document.getAll("AnimationStack").filter(({ children }) => children.length > 0);
      return stacks.map((stack) => this.parseClip(stack));
    } catch (error) {
      console.warn("The animations of the file are left out:", error);
      return [];
    }
  }

  private parseClip({ attrName: name, children }: FbxObject): FbxClip {
    if (children.length > 1)
      console.warn(
        "FBXLoader: Encountered an animation stack with multiple layers, this is currently not supported. Ignoring subsequent layers.",
      );
    const tracks = new Map<FbxNode, FbxTracks>();
    const getTracks = (node: FbxNode) => {
      // Position, rotation and scale of a node come from separate curve nodes, so the first of
      // them creates the entry and the others add to it.
      const nodeTracks = tracks.get(node) ?? { weights: new Map() };
      tracks.set(node, nodeTracks);
      return nodeTracks;
    };

    for (const curveNode of children[0].object.getChildren("AnimationCurveNode")) {
      // The animated object is the parent linked through a named property; a link without a name,
      // such as that to the layer, is passed over.
      const target = curveNode.parents.find(({ relationship }) => relationship !== undefined)?.object;
      if (!target) continue;
      if (curveNode.attrName === "DeformPercent") {
        const mesh = this.findMorphedMesh(target);
        const curve = readCurve(curveNode, "DeformPercent");
        this.keys.spend(curve?.times.length ?? 0);
        if (mesh && curve) getTracks(mesh).weights.set(mesh.morphNames.indexOf(target.attrName), curve);
        continue;
      }
      const node = this.nodes.get(target);
      const axes = AXES.map((axis) => readCurve(curveNode, axis));
      if (!node?.transformData || !axes.some(Boolean)) continue;
      const track = generateTrack(curveNode.attrName, axes, node.transformData);
      // The track has a key for each distinct time on its axes, so three curves of 10 keys at
      // different times cost 30. An attribute other than T, R or S gives no track and costs
      // nothing.
      this.keys.spend((track.position ?? track.rotation ?? track.scale)?.times.length ?? 0);
      Object.assign(getTracks(node), track);
    }
    return { name, tracks };
  }

  /** A channel hangs under a blend shape, that under a geometry, and that under a model. */
  private findMorphedMesh(channel: FbxObject): FbxMeshNode | null {
    if (channel.className !== "Deformer")
      console.warn(`FBX importer: There is no deformer with this ID: ${channel.id}`);
    // If a step of this chain is missing, the lookup finds no node, and the caller skips the
    // curve.
    const model = channel.getParents("Deformer")[0]?.getParents("Geometry")[0]?.getParents("Model")[0];
    const node = this.nodes.get(model);
    return node instanceof FbxMeshNode ? node : null;
  }
}

/** The curve for a component of a curve node, which the link names: "d|X". */
function readCurve({ children }: FbxObject, component: string): FbxCurve | undefined {
  const curve = children.findLast(({ relationship }) => relationship?.includes(component))?.object;
  const ticks = curve?.getArray("KeyTime");
  // A missing or empty curve is no error: joinCurves holds that axis at its start value, provided
  // another axis has keys.
  if (!ticks?.length) return undefined;
  const values = curve?.getArray("KeyValueFloat");
  if (values?.length !== ticks.length || !ticks.every(Number.isFinite) || !values.every(Number.isFinite))
    throw new Error("A curve has keys without a time or a value");
  return { times: Float64Array.from(ticks, fbxTimeToSeconds), values };
}

function generateTrack(attribute: string, axes: Axes, data: FbxTransformData): Partial<FbxTracks> {
  const join = (curves: Axes, rest = new Vector3()) => ({ ...joinCurves(curves, rest.toArray()), size: 3 });
  if (attribute === "T") return { position: join(axes, data.translation) };
  if (attribute === "S") return { scale: join(axes, data.scale ?? new Vector3(1, 1, 1)) };
  if (attribute !== "R") return {};

  // Long turns must be split before the axes are joined, while each curve still has its own keys.
  // A curve from 0 degrees at 0 s to 540 at 3 s gains keys of 180 at 1 s and 360 at 2 s, so the
  // quaternions made from them keep the full turns.
  const { times, values: angles } = join(
    axes.map((curve) => curve && interpolateRotations(curve)),
    data.rotation,
  );
  const getRotation = createRotationFunction(data);
  const values = new Float64Array(4 * times.length);
  const degrees = new Vector3();
  // Three angles become four quaternion components: key 2 reads angles 6 to 8 and writes values 8
  // to 11.
  for (let i = 0; i < times.length; i++) getRotation(degrees.fromArray(angles, 3 * i)).toArray(values, 4 * i);
  return { rotation: { times, values, size: 4 } };
}
