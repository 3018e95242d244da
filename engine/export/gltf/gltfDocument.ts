/*
 * Turns the records of an export into glTF JSON and fills the binary buffer along the way.
 * `getOutputJSON` converts the root transforms, then walks the trees, which creates nodes, meshes,
 * materials, cameras and lights. Skins and animations follow, because they look up the nodes and
 * meshes of that walk, and the list of extensions is last, because it reads the finished JSON. The
 * records themselves are changed, so a second call would scale the roots again.
 */
import { TRIANGLES_MODE } from "../../formats/gltf/constants";
import type { GltfAnimationJson, GltfJson, GltfMesh, GltfNode } from "../../formats/gltf/gltfJson";
import type { GltfAnimation } from "../../interactions/animation/animationExport";
import { ExportCameraData } from "../../scene/cameras/exportCameraData";
import { ExportLightData } from "../../scene/lights/exportLightData";
import {
  ExportBoneData,
  type ExportMesh,
  ExportMeshData,
  ExportObjectData,
} from "../../scene/plugin/exportObjectData";
import type { ExportGltfOptions } from "../exportSettings";
import { bakeTransformations } from "../model/bakeRecords";
import type { ExportData } from "../model/exportData";
import { processCamera, processLight } from "./camerasAndLights";
import type { DracoEncoder } from "./dracoEncoder";
import { append, GltfBuffer } from "./gltfBuffer";
import { GltfGeometryWriter } from "./gltfGeometryWriter";
import { GltfMaterialWriter } from "./gltfMaterialWriter";

const TEXTURE_TRANSFORM = "KHR_texture_transform";
const COMPRESSION = "KHR_draco_mesh_compression";
/** The order in which files name them. Any other comes last. */
const EXTENSION_ORDER = [
  TEXTURE_TRANSFORM,
  "KHR_lights_punctual",
  "QELT_lights",
  COMPRESSION,
  "KHR_materials_ior",
  "KHR_materials_volume",
  "KHR_materials_transmission",
  "KHR_materials_clearcoat",
];
/**
 * Morph weights are plain scalars: the accessor holds one number per target for every item, so its
 * count is items times targets.
 */
const OUTPUT_TYPES = { translation: "VEC3", scale: "VEC3", rotation: "VEC4", weights: "SCALAR" } as const;

/** Lays out the JSON and the binary buffer of one export. */
export class GltfDocument {
  readonly json: GltfJson = { asset: { version: "2.0", generator: "ORBIDEN" } };
  /**
   * Fields are initialised in order, so `json` has to stand above this line.
   */
  readonly buffer = new GltfBuffer(this.json);
  readonly materials: GltfMaterialWriter;
  private readonly geometries: GltfGeometryWriter;
  private readonly nodes: GltfNode[] = [];
  private readonly meshes: GltfMesh[] = [];
  /**
   * Filled by `processTrees`. A record that is absent got no node, and skins and animations take
   * that as a reason to pass over it.
   */
  private readonly nodeIndices = new Map<ExportObjectData, number>();

  constructor(
    private readonly data: ExportData,
    private readonly options: ExportGltfOptions,
    { glb, encoder }: { glb: boolean; encoder: DracoEncoder | null },
  ) {
    this.materials = new GltfMaterialWriter(this.json, glb ? this.buffer : null, data, options);
    this.geometries = new GltfGeometryWriter(this.buffer, encoder);
  }

  getOutputJSON(): GltfJson {
    const { json, data } = this;
    const { unitMeters, project } = data.header;
    // The roots convert to metres and to y up; all below them stays in scene units.
    const roots = ExportObjectData.getRootObjectData(data.objects);
    // With a unit of 0.01 m, a root at x = 200 moves to 2 and gets the scale 0.01. A child 50
    // units away keeps its 50, which the root's scale turns into 0.5 m.
    for (const root of roots) {
      root.switchUpVectorToY();
      root.position.multiplyScalar(unitMeters);
      root.scale.multiplyScalar(unitMeters);
    }
    // Keys and skins would place baked geometry a second time.
    const isStill =
      data.animations.length === 0 && !data.objects.some((record) => record instanceof ExportBoneData);
    // Runs after the conversion of the roots, so metres and the y axis are baked in too, and
    // before the walk, which reads the transforms and geometries.
    if (this.options.bakeTransformations && isStill) bakeTransformations(data.objects);

    json.scene = 0;
    json.scenes = [{ nodes: this.processTrees(roots), name: project }];
    // Materials enter the JSON only when a mesh asks for them, so this can be told only after the
    // walk. A scene of cameras and lights alone ends here.
    if (!json.materials) throw new Error("There are no materials in the scene");
    json.nodes = this.nodes;
    // glTF allows no empty arrays, so the property is left out instead.
    if (this.meshes.length > 0) json.meshes = this.meshes;
    this.processSkins();
    this.processAnimations();
    this.listExtensions();
    return json;
  }

  /** Returns the nodes of the given records. */
  private processTrees(records: readonly ExportObjectData[]): number[] {
    // A node gets its index before its children do: a root with two leaves becomes 0, the leaves 1
    // and 2. The children are therefore attached to a node that is already in the list. A record
    // without a node takes its whole subtree with it, as its children are never visited.
    return records.flatMap((record) => {
      const node = this.processObjectData(record);
      if (!node) return [];
      const index = append(this.nodes, node);
      this.nodeIndices.set(record, index);
      const children = this.processTrees(record.children.map((child) => this.data.objects[child]));
      if (children.length > 0) node.children = children;
      return index;
    });
  }

  /** Null for a light that isn't written. */
  private processObjectData(record: ExportObjectData): GltfNode | null {
    const { json } = this;
    const { unitMeters } = this.data.header;
    // glTF demands unit quaternions for rotations. An empty name becomes undefined, which
    // `JSON.stringify` leaves out.
    const createNode = (name: string, scale = record.scale): GltfNode => ({
      translation: record.position.toArray(),
      scale: scale.toArray(),
      rotation: record.quaternion.normalize().toArray(),
      name: name || undefined,
    });

    if (record instanceof ExportCameraData) {
      record.rotateUpVectorToY();
      json.cameras ??= [];
      const camera = append(json.cameras, processCamera(record, unitMeters));
      // Cancels the unit factor that the root passes down, so that a camera isn't shrunk: 0.01 /
      // 0.01 is 1 again. The clone keeps the scale of the record as it is.
      return { ...createNode(record.name, record.scale.clone().divideScalar(unitMeters)), camera };
    }
    if (record instanceof ExportLightData) {
      // `KHR_lights_punctual` knows directional, point and spot lights only, so these shapes go
      // into an extension of their own, and only on request.
      const isAdditional = record.rectangle || record.tube || record.hemisphere;
      if (isAdditional && !this.options.additionalLights) return null;
      const key = isAdditional ? "QELT_lights" : "KHR_lights_punctual";
      const lights = json.extensions?.[key]?.lights ?? [];
      // The rebuilt object holds the same `lights` array that is appended to below, so the new
      // light still reaches the JSON.
      json.extensions = { ...json.extensions, [key]: { lights } };
      return {
        ...createNode(record.name),
        extensions: { [key]: { light: append(lights, processLight(record, unitMeters)) } },
      };
    }
    return {
      ...createNode(record.name.trim()),
      mesh: record.hasGeometry() ? this.processMesh(record) : undefined,
    };
  }

  private processMesh(mesh: ExportMesh): number | undefined {
    const { geometry } = mesh;
    // Asked for before the check for emptiness, so even a mesh that shows nothing brings its
    // material into the file.
    const material = this.materials.getMaterialIdx(mesh.getMaterialId());
    if (geometry.isEmpty()) return undefined;
    const primitive = { mode: TRIANGLES_MODE, material, ...this.geometries.getAccessors(mesh) };
    const given = mesh.morphWeights.length > 0 ? mesh.morphWeights : geometry.morphWeights;
    // glTF wants as many weights as targets: a given [0.5] for three targets becomes [0.5, 0, 0].
    // Weights of the mesh take precedence over those of its geometry.
    const weights = given.length > 0 ? primitive.targets?.map((_, i) => given[i] ?? 0) : undefined;
    // Meshes aren't shared even if their geometry is, since material and weights belong to the
    // single record.
    return append(this.meshes, { primitives: [primitive], weights });
  }

  private getNode(record: ExportObjectData) {
    const index = this.nodeIndices.get(record);
    // No array has an element at -1, so a missing index ends as undefined instead of throwing.
    const node = this.nodes[index ?? -1] as GltfNode | undefined;
    return { index, node, mesh: this.meshes[node?.mesh ?? -1] as GltfMesh | undefined };
  }

  private processSkins(): void {
    const { objects } = this.data;
    // A map keeps the last entry for a key. Reversing the records first lets the earliest one win
    // when ids repeat.
    const recordsById = new Map(objects.toReversed().map((record) => [record.boundLoId, record]));
    for (const record of ExportMeshData.getMeshData(objects)) {
      const { jointIDs, jointInverseBindMatrices } = record;
      const { node, mesh } = this.getNode(record);
      // Accessor 0 is a valid index, hence the comparison with undefined. A skin needs joint
      // attributes in the mesh, so a mesh written without them gets none.
      if (!jointIDs?.length || !node || mesh?.primitives[0].attributes.JOINTS_0 === undefined) continue;
      const joints = jointIDs.flatMap(
        (id) => this.nodeIndices.get(recordsById.get(id) as ExportObjectData) ?? [],
      );
      // The vertices name their joints by position, so none may be missing.
      if (joints.length < jointIDs.length) {
        console.error("Error: Skin joint not found.");
        continue;
      }
      const matrices = Float32Array.from(jointInverseBindMatrices?.flatMap(({ elements }) => elements) ?? []);
      const inverseBindMatrices = this.buffer.addAccessor(matrices, "MAT4", { hasBounds: true });
      this.json.skins ??= [];
      node.skin = append(this.json.skins, { inverseBindMatrices, joints });
    }
  }

  private processAnimations(): void {
    // A failure costs the file all of its animations, as they are assigned together at the end,
    // but the rest of the model is still exported.
    try {
      const animations = this.data.animations
        .map((animation) => this.processAnimation(animation))
        .filter(({ channels }) => channels.length > 0);
      if (animations.length > 0) this.json.animations = animations;
    } catch (error) {
      console.error("glTF Export: Cannot export animations.", error);
    }
  }

  /** Animated records are never roots, so their keys need no conversion. */
  private processAnimation({ name, channels }: GltfAnimation): GltfAnimationJson {
    const animation: GltfAnimationJson = { name: name || undefined, channels: [], samplers: [] };
    for (const { targetNodeIdx, targetPath: path, interpolation, time, values } of channels) {
      const record = this.data.objects[targetNodeIdx];
      const { index: node, mesh } = this.getNode(record);
      // A cubic spline stores an in-tangent, a value and an out-tangent for each key, so 2 keys
      // make 6 items.
      const itemCount = time.length * (interpolation === "CUBICSPLINE" ? 3 : 1);
      const numbers =
        path === "weights"
          ? fitWeights(values, itemCount, itemCount > time.length, mesh)
          : record instanceof ExportLightData
            ? record.placeKeys(path, values)
            : values;
      // Checked before anything is written, so a skipped channel leaves no data in the buffer.
      // Weights come back empty when the mesh has no targets.
      if (node === undefined || numbers.length === 0) continue;
      // glTF requires the bounds of key times; players take the length of an animation from them.
      const input = this.buffer.addAccessor(Float32Array.from(time), "SCALAR", { hasBounds: true });
      const output = this.buffer.addAccessor(Float32Array.from(numbers), OUTPUT_TYPES[path], {
        hasBounds: true,
      });
      const sampler = append(animation.samplers, { interpolation, input, output });
      animation.channels.push({ sampler, target: { node, path } });
    }
    return animation;
  }

  private listExtensions(): void {
    const { json } = this;
    // Without the lights, a model is still worth showing.
    const required = this.options.compression ? [COMPRESSION] : [];
    // The scan covers the top level and the materials. Texture transforms and compression sit
    // deeper, in texture references and primitives, so they are added by name.
    const written = new Set([
      TEXTURE_TRANSFORM,
      ...required,
      ...[json, ...(json.materials ?? [])].flatMap(({ extensions }) => Object.keys(extensions ?? {})),
    ]);
    json.extensionsUsed = [...new Set([...EXTENSION_ORDER.filter((name) => written.has(name)), ...written])];
    if (required.length > 0) json.extensionsRequired = required;
  }
}

/** A channel ends at the last weight that it animates, but a file needs one for each morph target. */
function fitWeights(
  values: readonly number[],
  itemCount: number,
  hasTangents: boolean,
  mesh?: GltfMesh,
): number[] {
  // The number of weights per item in the channel. With 2 linear keys and 4 values it is 2; a mesh
  // with the weights [0, 0, 0.7] then gets 0.7 as the third number of both keys.
  const width = values.length / itemCount;
  const targets = mesh?.primitives[0].targets ?? [];
  return Array.from({ length: itemCount }, (_, item) => {
    // Of each three items, the middle one is the value. A weight that isn't animated needs
    // tangents of 0 around it to stay constant.
    const isTangent = hasTangents && item % 3 !== 1;
    return targets.map((_, i) =>
      i < width ? values[item * width + i] : isTangent ? 0 : (mesh?.weights?.[i] ?? 0),
    );
  }).flat();
}
