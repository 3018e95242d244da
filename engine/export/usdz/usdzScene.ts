/*
 * Turns export records into USDA text: one main layer with the tree of prims, and a layer of its
 * own for each geometry id, which the main layer references. The constructor alters the records in
 * place, and its steps depend on their order: animations are prepared first, then units and up
 * axis change, then bones are read, and last skins are detached and transforms baked. `write`
 * walks the finished tree and fills `geometryLayers` as it meets meshes, so that map is complete
 * only once `write` has returned.
 */
import { Matrix4 } from "../../core/math";
import { ExportCameraData } from "../../scene/cameras/exportCameraData";
import {
  ExportBoneData,
  type ExportMesh,
  ExportMeshData,
  ExportObjectData,
} from "../../scene/plugin/exportObjectData";
import {
  bakePoses,
  bakeTransformations,
  copyGeometry,
  findRecordsWithGeometry,
  getWorldMatrix,
} from "../model/bakeRecords";
import type { ExportData } from "../model/exportData";
import { ExportMaterialDataPBR } from "../model/exportMaterialData";
import { getSingleIndexedGeometryData } from "../model/geometryData";
import { makeNameSafe, matrixToString, tokensToString } from "./usdText";
import { type Line, USDWriter } from "./usdWriter";
import { type FrameAnimation, prepareAnimations, writeAnimation } from "./usdzAnimation";
import {
  bindSkinToGeometry,
  buildSkeleton,
  type ExportedBone,
  findJoints,
  prepareBones,
  SKEL_BINDING,
} from "./usdzSkeleton";

export const STAGE_UNITS = ["metersPerUnit = 1", 'upAxis = "Y"'];
const PER_VERTEX = ['interpolation = "vertex"'];
const VERTICAL_APERTURE = 0.036;
const IDENTITY = new Matrix4();

/**
 * USD recognises the text format by its first line, so nothing may be written before this header.
 * Each metadata entry becomes a line inside the parentheses.
 */
export function createLayer(metadata: readonly string[]): USDWriter {
  const writer = new USDWriter();
  writer.appendLines(["#usda 1.0", "(", ...metadata.map((entry) => `\t${entry}`), ")", ""]);
  return writer;
}

/** Writes the prims of the records into the main layer, and each geometry into a layer of its own. */
export class UsdzScene {
  /** By the id of the geometry. */
  readonly geometryLayers = new Map<string, { path: string; file: Blob }>();
  /**
   * Loses the entries of detached skins, so it can hold fewer records than the animation moves.
   */
  private readonly animations: Map<ExportObjectData, FrameAnimation>;
  /**
   * When empty, no SkelRoot is written and `findJoints` gives null for each mesh, so all meshes go
   * out without a skin.
   */
  private readonly bones: readonly ExportedBone[];
  /** The records with a geometry in their subtree. */
  private readonly filled: ReadonlySet<ExportObjectData>;
  /**
   * The world matrix of each detached skin, kept so that its skin binding can undo what was baked
   * into the points.
   */
  private readonly bakedMatrices = new Map<ExportMesh, Matrix4>();
  private readonly materialIndices: ReadonlyMap<string, number>;

  /** Converts the records to metres and to y up. */
  constructor(
    private readonly data: ExportData,
    private readonly isAR: boolean,
  ) {
    const { objects, header } = data;
    // Only the first animation is exported. It is prepared before the loop below changes the
    // roots.
    const [animation] = data.animations;
    this.materialIndices = new Map(data.materials.map(({ id }, index) => [id, index]));
    this.animations = animation ? prepareAnimations(animation, objects, header.unitMeters) : new Map();
    for (const root of ExportObjectData.getRootObjectData(objects)) {
      root.switchUpVectorToY();
      root.position.multiplyScalar(header.unitMeters);
      // Children inherit the root's scale: with unitMeters 0.01, a root at x = 200 with scale 1
      // moves to x = 2 and gets scale 0.01. A root camera keeps its scale, because `buildCamera`
      // converts its lengths itself.
      if (!(root instanceof ExportCameraData)) root.scale.multiplyScalar(header.unitMeters);
    }

    const animated = [...this.animations.keys()];
    const bonesAreAnimated = animated.some((record) => record instanceof ExportBoneData);
    const hasBones = objects.some((record) => record instanceof ExportBoneData);
    // In AR, bones count only if the animation moves one of them. They are read after the unit
    // change, so their matrices are in metres, and before skins are detached or transforms baked.
    this.bones = hasBones && (bonesAreAnimated || !isAR) ? prepareBones(objects) : [];
    // The length is checked as well because `prepareBones` returns nothing when no mesh has bind
    // matrices.
    const skinsMove = bonesAreAnimated && this.bones.length > 0;
    // Baking everything needs an export without animation, or one that moves bones while no
    // animated record has geometry in its subtree. A keyed node above a mesh, or a mesh attached
    // below a keyed bone, rules it out.
    const filled = findRecordsWithGeometry(objects);
    // A prim that moves would place baked geometry a second time.
    const bakesAll = !animation || (skinsMove && !animated.some((record) => filled.has(record)));
    const isSkin = (mesh: ExportMesh) => findJoints(mesh, this.bones) !== null;
    bakePoses(objects, isSkin);
    // If only records other than bones move, skins keep their place in the tree.
    if (bakesAll || skinsMove)
      for (const mesh of ExportMeshData.getMeshData(objects).filter(isSkin)) this.detachSkin(mesh);
    // Skins are detached by now, so they are already roots with an identity matrix when the other
    // transforms are baked.
    if (bakesAll) bakeTransformations(objects);
    // Computed again because detaching a skin may leave its former ancestors without geometry, and
    // they then need no prim.
    this.filled = findRecordsWithGeometry(objects);
  }

  /** Readers differ on whether the prims above a skin place it, so it becomes a root without a transform. */
  private detachSkin(mesh: ExportMesh): void {
    const { objects } = this.data;
    // Must be read while the mesh still hangs below its parent, as the ancestors' transforms are
    // part of it.
    const worldMatrix = getWorldMatrix(objects, mesh);
    this.bakedMatrices.set(mesh, worldMatrix);
    // A mesh that is already a root has parent -1, which finds no record, so there is nothing to
    // unlink.
    const parent = objects[mesh.parent];
    if (parent) parent.children = parent.children.filter((child) => objects[child] !== mesh);
    mesh.parent = -1;
    mesh.geometry = copyGeometry(mesh.geometry, worldMatrix);
    // The points now contain the world matrix; keeping the mesh's own matrix too would apply its
    // transform twice.
    mesh.setMatrix(IDENTITY);
    // Otherwise `writeTransform` would find the keys and give the root a transform again.
    this.animations.delete(mesh);
  }

  write(writer: USDWriter, mainPrimName: string): void {
    // Has to match the names and nesting of the blocks opened below, and those that
    // `buildSkeleton` opens.
    const skelPath = `/${mainPrimName}/Scenes/Scene/SkelRoot/Skel`;
    writer.beginBlock(`def Xform "${mainPrimName}"`);
    writer.beginBlock('def Scope "Scenes"', ['kind = "sceneLibrary"']);
    writer.beginBlock('def Xform "Scene"', [
      "customData = {",
      "\tbool preliminary_collidesWithEnvironment = 0",
      '\tstring sceneName = "Scene"',
      "}",
    ]);
    writer.appendLines([
      'token preliminary:anchoring:type = "plane"',
      'token preliminary:planeAnchoring:alignment = "horizontal"',
      "",
    ]);
    // USD skins only meshes that lie below a SkelRoot, so this block stays open around all
    // records. The two relationships are inherited by the prims inside it.
    if (this.bones.length > 0) {
      writer.beginBlock('def SkelRoot "SkelRoot"', ['kind = "component"', SKEL_BINDING]);
      writer.appendLines([
        `rel skel:animationSource = <${skelPath}/Anim>`,
        `rel skel:skeleton = <${skelPath}>`,
      ]);
      buildSkeleton(writer, this.bones, this.animations);
    }
    for (const [index, record] of this.data.objects.entries()) {
      if (!record.isRoot()) continue;
      this.processModel(writer, index);
      writer.appendLine();
    }
    // Closes the main prim, Scenes and Scene, and SkelRoot as a fourth if there are bones.
    for (let open = this.bones.length > 0 ? 4 : 3; open > 0; open--) writer.closeBlock();
  }

  /**
   * Goes depth first. A record without a prim opens no block, but its children are still visited,
   * so a camera below an empty node is found.
   */
  private processModel(writer: USDWriter, index: number): void {
    const record = this.data.objects[index];
    const isCamera = record instanceof ExportCameraData;
    const isWritten = this.filled.has(record) || (isCamera && !this.isAR);
    if (isWritten) {
      // The index keeps names unique when records share a name or differ only in characters that
      // `makeNameSafe` changes.
      const name = `${makeNameSafe(record.name)}_${index}`;
      // Comes before `writeTransform`, which reads the camera's matrix.
      if (isCamera) record.rotateUpVectorToY();
      if (record.hasGeometry())
        this.beginMesh(writer, record, name, record.isRoot() ? name : `Mesh_${index}`);
      else writer.beginBlock(`def ${isCamera ? "Camera" : "Xform"} "${name}"`);
      this.writeTransform(writer, record, name);
      if (isCamera) writer.appendLines(buildCamera(record, this.data.header.unitMeters));
    }
    // Runs before the block is closed, so the children's prims are nested in this one.
    for (const child of record.children) this.processModel(writer, child);
    if (isWritten) writer.closeBlock();
  }

  private beginMesh(writer: USDWriter, mesh: ExportMesh, meshName: string, primName: string): void {
    const id = mesh.geometry.getDatabaseId();
    // Meshes with the same geometry id share the layer built for the first of them. The path takes
    // the map's size before the insertion, so the third distinct geometry becomes geom/G_2.usda.
    const layer = this.geometryLayers.get(id) ?? {
      path: `geom/G_${this.geometryLayers.size}.usda`,
      file: this.buildMeshObject(mesh, meshName),
    };
    this.geometryLayers.set(id, layer);
    const hasJoints = this.bones.some(({ bone }) => mesh.jointIDs?.includes(bone.boundLoId));
    const schemas = tokensToString(["MaterialBindingAPI", ...(hasJoints ? ["SkelBindingAPI"] : [])], ", ");
    writer.beginBlock(`def Xform "${primName}"`, [
      `prepend references = @./${layer.path}@</Geometry>`,
      `prepend apiSchemas = ${schemas}`,
    ]);
    const material = this.materialIndices.get(mesh.getMaterialId());
    // Index 0 is a valid material, hence the comparison with undefined.
    if (material !== undefined) writer.appendLine(`rel material:binding = </Mat/M_${material}>`);
  }

  /**
   * Animated records get the operations that `writeAnimation` returns, others a single matrix, and
   * an unmoved record nothing.
   */
  private writeTransform(writer: USDWriter, record: ExportObjectData, name: string): void {
    const animation = this.animations.get(record);
    const operations = animation ? writeAnimation(writer, record, animation) : [];
    const matrix = record.getMatrix();
    if (!animation && !matrix.equals(IDENTITY)) {
      // The determinant is negative when an odd number of axes is mirrored: scale (-1, 1, 1)
      // warns, (-1, -1, 1) doesn't. The matrix is written either way.
      if (matrix.determinant() < 0)
        console.warn("THREE.USDZExporter: USDZ does not support negative scales", name);
      writer.appendLine(`matrix4d xformOp:transform = ${matrixToString(matrix)}`);
      operations.push("xformOp:transform");
    }
    // USD ignores transform operations that xformOpOrder doesn't list.
    if (operations.length > 0)
      writer.appendLine(`uniform token[] xformOpOrder = ${tokensToString(operations, ", ")}`);
  }

  private buildMeshObject(mesh: ExportMesh, name: string): Blob {
    const data = getSingleIndexedGeometryData(mesh, { forceIndices: true });
    // An unknown material id reads index -1, which gives undefined, and the mesh stays
    // single-sided.
    const material = this.data.materials[this.materialIndices.get(mesh.getMaterialId()) ?? -1];
    const joints = data.jointData.length > 0 ? findJoints(mesh, this.bones) : null;
    const hasNormals = data.normalData.length > 0;
    if (!hasNormals) console.warn("USDZExporter: Normals missing.");

    const writer = createLayer(STAGE_UNITS);
    writer.beginBlock('def "Geometry"');
    writer.beginBlock(`def Mesh "${name}"`, joints ? [SKEL_BINDING] : []);
    if (material instanceof ExportMaterialDataPBR && material.doubleSided)
      writer.appendLine("uniform bool doubleSided = 1");
    // All faces are triangles, so 12 indices give four counts of 3.
    writer.appendArray("int[] faceVertexCounts", new Uint8Array(data.faceData.length / 3).fill(3));
    writer.appendArray("int[] faceVertexIndices", data.faceData);
    // Vertex interpolation needs one normal per point, so missing normals are replaced by as many
    // zero vectors.
    const normals = hasNormals ? data.normalData : new Float32Array(data.vertexData.length);
    writer.appendArray("normal3f[] normals", normals, 3, PER_VERTEX);
    writer.appendArray("point3f[] points", data.vertexData, 3);
    if (data.uvData.length > 0) writer.appendArray("texCoord2f[] primvars:st", data.uvData, 2, PER_VERTEX);
    if (data.uv2Data.length > 0) writer.appendArray("texCoord2f[] primvars:st1", data.uv2Data, 2, PER_VERTEX);
    // The first inverse bind matrix belongs to `joints[0]`, because `findJoints` keeps the order
    // of the joint ids. A mesh that wasn't detached has no baked matrix.
    const matrices = {
      inverseBindMatrix: mesh.jointInverseBindMatrices?.[0],
      bakedMatrix: this.bakedMatrices.get(mesh),
    };
    if (joints) bindSkinToGeometry(writer, data, joints, matrices);
    // USD's default scheme is Catmull-Clark, which would round the mesh off.
    writer.appendLine('uniform token subdivisionScheme = "none"');
    writer.closeBlock();
    writer.closeBlock();
    return writer.text.toBlob();
  }
}

function buildCamera(camera: ExportCameraData, unitMeters: number): Line[] {
  const { perspectiveSettings: perspective, orthographicSettings: orthographic } = camera;
  const toMeters = (length: number) => (length * unitMeters).toPrecision(7);
  const getRange = ({ zNear, zFar }: { zNear: number; zFar: number }) =>
    `float2 clippingRange = (${toMeters(zNear)}, ${toMeters(zFar)})`;
  // Orthographic settings win if a camera has both kinds. With neither, no lines are returned and
  // USD's defaults apply.
  if (orthographic) {
    return [
      'token projection = "orthographic"',
      getRange(orthographic),
      `float horizontalAperture = ${toMeters(Math.abs(orthographic.xMag))}`,
      `float verticalAperture = ${toMeters(Math.abs(orthographic.yMag))}`,
    ];
  }
  if (!perspective) return [];
  // The field of view depends only on the ratio of aperture to focal length, so the aperture is
  // fixed and the focal length follows. A yFov of 90 degrees gives 0.018 / tan(45°) = 0.018, and
  // an aspect ratio of 16:9 a horizontal aperture of 0.064.
  return [
    'token projection = "perspective"',
    getRange(perspective),
    `float focalLength = ${VERTICAL_APERTURE / 2 / Math.tan(perspective.yFov / 2)}`,
    `float focusDistance = ${toMeters(camera.targetDistance)}`,
    `float horizontalAperture = ${(perspective.aspectRatio * VERTICAL_APERTURE).toPrecision(7)}`,
    `float verticalAperture = ${VERTICAL_APERTURE.toPrecision(7)}`,
  ];
}
