/*
 * Copies in two stages: selected objects are cloned into a buffer, and each paste clones that
 * buffer again, so one copy can be pasted many times. Cloning alone leaves skins and references
 * pointing at the old objects, so both stages build a map from old to new objects and redirect
 * them with it. The same map later moves keyframes and second UV sets to the pasted objects. The
 * class keeps no state of its own; buffers are passed in and returned.
 */
import { ErrorReportType } from "../../core/enums";
import { GeometryBake } from "../../core/model/geometryBake";
import { getSplitSelectionGeometry } from "../../geometry/edits/getSplitSelectionGeometry";
import { StructuredGeometryCopyMaps } from "../../geometry/polygonMesh/copyMaps";
import { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import type { AnimationSelection } from "../../interactions/animation/animationSelection";
import {
  cloneKeyframesMap,
  type KeyframesMap,
  selectKeyframesByIds,
} from "../../interactions/animation/keyframesMap";
import { BoneObject } from "../../scene/meshes/boneObject";
import { BufferObject } from "../../scene/meshes/bufferObject";
import { MeshObject } from "../../scene/meshes/meshObject";
import { Plugin } from "../../scene/plugin/plugin";
import type { Selection } from "../../scene/selection/selection";
import { GeometryUV1Data } from "../collections/geometryUV1Data";
import type { UV1DataLibrary } from "../collections/uv1DataLibrary";
import type { ProblemReporter } from "../sceneLibrary";
import { flattenTrees } from "../treeNodes";
import { DuplicatedKeyframes, DuplicatedObjects } from "./copyBuffers";

export type CopyMap = ReadonlyMap<Plugin, Plugin>;

/**
 * The result of one paste. The objects and UV sets are new and have yet to be added to the
 * library.
 */
export interface PasteObjectData {
  /** The elements to merge into `targetLineObject`, a mesh that is being edited. */
  readonly geometry: StructuredGeometryCopyMaps | null;
  /**
   * Null unless the target passed in has polygon geometry.
   */
  readonly targetLineObject: BufferObject | null;
  readonly objects: Plugin[];
  /** For every object of the copied subtrees. */
  readonly sourceToNewObjects: Map<Plugin, Plugin>;
  readonly uv1Data: GeometryUV1Data[];
}

/**
 * Pairs the roots by index, so both lists need the same length and order. `fillCopyMap` adds the
 * entries for each pair.
 */
function mapCopies(originals: readonly Plugin[], copies: readonly Plugin[]): Map<Plugin, Plugin> {
  const map = new Map<Plugin, Plugin>();
  for (const [i, original] of originals.entries()) original.fillCopyMap(copies[i], map);
  return map;
}

/** Extends a map of roots to their descendants, by position among the children. */
export function mapCopiedDescendants(rootMap: CopyMap): Map<Plugin, Plugin> {
  // The given pairs are spread last, so they win over derived ones for the same object.
  return new Map([...mapCopies([...rootMap.keys()], [...rootMap.values()]), ...rootMap]);
}

/**
 * Meshes that decline to have their joints copied are left out, so neither the selection of bones
 * nor the rebinding touches them.
 */
function getSkinnedMeshes(roots: Iterable<Plugin>): MeshObject[] {
  const meshes = flattenTrees(roots).filter((object) => object instanceof MeshObject);
  return meshes.filter((mesh) => mesh.skinJoints.length > 0 && mesh.copyJointsOnDuplicate());
}

function getPolygons(object: Plugin | null): StructuredGeometry | null {
  return object instanceof BufferObject && object.geometry instanceof StructuredGeometry
    ? object.geometry
    : null;
}

/** Fills copy buffers, and makes new objects and keyframes of them for each paste. */
export class Duplicator {
  /** Adds the skeletons of skinned meshes to the selection. */
  getDuplicateObject(selection: Selection): DuplicatedObjects {
    const { object: owner } = selection;
    const polygons = getPolygons(owner);
    let geometry: StructuredGeometry | null = null;
    // Elements are copied only from a polygon mesh with some of them selected; otherwise
    // `geometry` stays null.
    if (owner && polygons && !selection.isGeometryEmpty()) {
      geometry = getSplitSelectionGeometry(polygons, selection);
      // The buffer stores bare geometry without its owner, so the owner's matrix is applied to it
      // here.
      geometry.applyMatrix(owner.getMatrix());
    }

    // Must run before the sources are read, so that the bones are cloned as well. It changes the
    // caller's selection.
    this.addRelatedBonesToSelection(selection);
    const sources = [...selection.getObjects()];
    const clones = sources.map((source) => source.clone());
    const copyMap = mapCopies(sources, clones);
    this.replaceBoneReferences(clones, copyMap);
    for (const source of copyMap.keys()) source.replaceReferencesInCopies(copyMap);
    return new DuplicatedObjects(geometry, clones, sources);
  }

  cloneFromDuplicateObject(
    buffer: DuplicatedObjects | null,
    target: Plugin | null,
    uv1Library: UV1DataLibrary,
    report?: ProblemReporter,
  ): PasteObjectData | null {
    // Nothing has been copied yet, or the last copy held keyframes only.
    if (!buffer) return null;
    const targetLineObject = getPolygons(target) ? (target as BufferObject) : null;
    // A target without elements to merge is reported and answered with an empty result, not with
    // null.
    if (targetLineObject && !buffer.geometry) {
      const list = (objects: readonly Plugin[]) =>
        objects.map((object) => `${object.getName()}-${object.getType()}`).join(",");
      const message = "No geometry to duplicate";
      report?.(ErrorReportType.MESSAGE, message, {
        objects: list(buffer.objects),
        sourceObjects: list(buffer.sourceObjects),
      });
      console.error(message);
      return {
        geometry: null,
        targetLineObject: null,
        objects: [],
        sourceToNewObjects: new Map(),
        uv1Data: [],
      };
    }

    const objects = buffer.objects.map((clone) => clone.clone());
    // Keyed by the originals in the scene, not by the buffered clones, because references and
    // keyframes name the originals.
    const sourceToNewObjects = mapCopies(buffer.sourceObjects, objects);
    for (const source of sourceToNewObjects.keys()) source.replaceReferencesInCopies(sourceToNewObjects);
    // The skins cloned from the buffer point at the buffer's own bones, so this lookup needs the
    // buffered clones as keys.
    this.replaceBoneReferences(objects, mapCopies(buffer.objects, objects));
    const geometry = targetLineObject && buffer.geometry && new StructuredGeometryCopyMaps(buffer.geometry);
    return {
      geometry,
      targetLineObject,
      objects,
      sourceToNewObjects,
      uv1Data: copyUV1Data(sourceToNewObjects, uv1Library),
    };
  }

  getDuplicateKeyframes(selection: AnimationSelection): DuplicatedKeyframes {
    const { animation, keyframes: ids } = selection;
    if (!animation || selection.isAnimationEmpty()) return new DuplicatedKeyframes();
    const sources = selectKeyframesByIds(animation, ids);
    return new DuplicatedKeyframes(animation, cloneKeyframesMap(sources), sources);
  }

  /** With a map, the keyframes move to the pasted objects, and those of other objects are dropped. */
  cloneFromDuplicateKeyframes(
    buffer: DuplicatedKeyframes | null | undefined,
    targetMap?: CopyMap | null,
  ): KeyframesMap | null {
    if (!buffer || buffer.isEmpty()) return null;
    // Cloned again, so that changes to pasted keyframes don't reach the buffer.
    const keyframes = cloneKeyframesMap(buffer.keyframes);
    if (!targetMap) return keyframes;
    const images = mapCopiedDescendants(targetMap);
    const moved: KeyframesMap = new Map();
    for (const [object, channels] of keyframes) {
      const image = images.get(object);
      if (image) moved.set(image, channels);
    }
    return moved;
  }

  /** Selects the topmost bones that the selected meshes need, unless they are copied anyway. */
  addRelatedBonesToSelection(selection: Selection): void {
    const selected = selection.getObjects();
    // Joints without a bone become empty lists, which `flatMap` drops.
    const bones = new Set(
      getSkinnedMeshes(selected).flatMap(({ skinJoints }) => skinJoints.flatMap(({ joint }) => joint ?? [])),
    );
    // For a chain hip, knee, foot with nothing of it selected, only the hip is missing: the other
    // two have an ancestor in `bones` and come along with it. If a selected group holds the hip,
    // nothing is missing.
    const missing = [...bones].filter(
      (bone) =>
        !bone.findParent((ancestor) => bones.has(ancestor)) &&
        !bone.findParentAndThis((object) => selected.has(object)),
    );
    if (missing.length > 0) selection.addObjects(missing);
  }

  /** Binds copied meshes to the copied bones. A mesh that lacks one loses its skin. */
  replaceBoneReferences(objects: readonly Plugin[], copyMap: CopyMap): void {
    for (const mesh of getSkinnedMeshes(objects)) {
      // A bone outside the copy map becomes null, which the check below detects.
      for (const skinJoint of mesh.skinJoints)
        skinJoint.joint = (skinJoint.joint && copyMap.get(skinJoint.joint)) ?? null;
      // One unbound joint is enough: with three joints of which two were mapped, the mesh still
      // loses all three.
      if (mesh.skinJoints.every(({ joint }) => joint instanceof BoneObject)) continue;
      mesh.skinJoints = [];
      console.error("could not find skin joint when copying object");
    }
  }
}

function copyUV1Data(copyMap: CopyMap, uv1Library: UV1DataLibrary): GeometryUV1Data[] {
  // Spares baking every object when there is no second UV set to copy.
  if (uv1Library.getAll().length === 0) return [];
  const bakeLeaves = (object: Plugin) =>
    GeometryBake.flatten(object.getBakedBufferGeometries({ ignoreVisibility: true }));
  // A mesh turns up in its own bake and in that of each ancestor.
  const copies = new Map<string, GeometryUV1Data>();
  for (const [source, copy] of copyMap) {
    const copiedLeaves = bakeLeaves(copy);
    // Matches leaves by position, which relies on the source and its copy baking to leaves in the
    // same order.
    for (const [i, { original }] of bakeLeaves(source).entries()) {
      const data = uv1Library.getUV1Data(original.getGeometryInstanceId());
      const leaf = copiedLeaves[i]?.original;
      if (!data || !(leaf?.originalLo instanceof Plugin) || copies.has(leaf.getGeometryInstanceId()))
        continue;
      // The copy gets an array of its own, so edits to one UV set don't show in the other.
      const uvs = data.getUVs().slice();
      copies.set(
        leaf.getGeometryInstanceId(),
        new GeometryUV1Data(data.material, leaf.originalLo, leaf.instanceIdExtension, uvs),
      );
    }
  }
  return [...copies.values()];
}
