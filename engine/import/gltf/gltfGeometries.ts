/*
 * Builds the engine's geometries from the primitives of a document's meshes. Plain and
 * Draco-compressed primitives are first brought to one form, indices and a reader of attributes,
 * so that a single function can check and assemble both. What the geometry will unfold to is
 * reserved with the accessors before the large arrays are made. Results are kept by a key while
 * the meshes are walked, so that equal primitives get the same object.
 */
import { ErrorImport } from "../../core/errors";
import { ComponentType, PRIMITIVE_MODE, TRIANGLES_MODE } from "../../formats/gltf/constants";
import type { GltfAttributes, GltfMesh, GltfPrimitive } from "../../formats/gltf/gltfJson";
import { UV_TYPE } from "../../geometry/geometry";
import { type MorphTarget, QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import type { ImportContext } from "../model/importerBase";
import { type GltfAccessors, numberOr, toFloats } from "./gltfAccessors";
import type { GltfFile } from "./gltfFile";

/** The attributes that are read, with their numbers per vertex. */
const ATTRIBUTE_WIDTHS = {
  POSITION: 3,
  NORMAL: 3,
  TEXCOORD_0: 2,
  TEXCOORD_1: 2,
  TANGENT: 4,
  JOINTS_0: 4,
  WEIGHTS_0: 4,
} as const;
type AttributeName = keyof typeof ATTRIBUTE_WIDTHS;

const JOINT_TYPES: readonly ComponentType[] = [
  ComponentType.FLOAT,
  ComponentType.UNSIGNED_SHORT,
  ComponentType.UNSIGNED_BYTE,
];

/**
 * Null indices mean that the vertices form triangles in the order in which they are stored. An
 * attribute that the primitive lacks reads as undefined.
 */
interface VertexData {
  readonly indices: Uint32Array | Uint16Array | Uint8Array | null;
  readAttribute(name: AttributeName): Float32Array | undefined;
}

/** For each mesh the geometry of each primitive, or null where it is skipped. Equal primitives share one. */
export async function createGeometries(
  { json, accessors }: GltfFile,
  context: ImportContext,
): Promise<(QeltBufferGeometry | null)[][]> {
  const shared = new Map<string | null, QeltBufferGeometry | null>();
  const meshes: (QeltBufferGeometry | null)[][] = [];
  for (const mesh of json.meshes ?? []) {
    const geometries: (QeltBufferGeometry | null)[] = [];
    for (const primitive of mesh.primitives) {
      const key = getSharingKey(primitive);
      let geometry = shared.get(key);
      // Undefined means not seen yet, while null is a remembered skip. Equal primitives of an
      // unsupported mode are therefore reported once.
      if (geometry === undefined) {
        const data = primitive.extensions?.KHR_draco_mesh_compression
          ? await readCompressed(primitive, accessors, context)
          : readPlain(primitive, accessors, context);
        geometry = data && createGeometry(data, primitive, mesh, accessors);
        if (key !== null) shared.set(key, geometry);
      }
      geometries.push(geometry);
    }
    meshes.push(geometries);
  }
  return meshes;
}

/**
 * Sorted, because the order of attributes in the JSON has no meaning: POSITION 0, NORMAL 1 and
 * indices 2 give "NORMAL,1,POSITION,0;2;undefined". The material isn't part of the key, so
 * primitives that differ only in it share a geometry. Targets and extensions aren't covered by the
 * key, hence null for them, which keeps the result out of the map.
 */
function getSharingKey({ attributes, indices, mode, targets, extensions }: GltfPrimitive): string | null {
  return targets || extensions ? null : `${Object.entries(attributes).sort()};${indices};${mode}`;
}

function skipMode(modeName: string, { progress }: ImportContext): null {
  progress?.(`Trying to import ${modeName}. We only support TRIANGLES. Skipping this mesh.`, true);
  return null;
}

function readPlain(
  { attributes, indices, mode = TRIANGLES_MODE }: GltfPrimitive,
  accessors: GltfAccessors,
  context: ImportContext,
): VertexData | null {
  // Comes before any accessor is read, so a skipped primitive spends nothing of the allowance.
  if (mode !== TRIANGLES_MODE) return skipMode(PRIMITIVE_MODE[mode], context);
  const { JOINTS_0 } = attributes;
  if (JOINTS_0 !== undefined && !JOINT_TYPES.includes(accessors.get(JOINTS_0).componentType))
    throw new ErrorImport("Accessor component unsupported for joints.");
  return {
    indices: indices === undefined ? null : toUnsigned(accessors.read(indices)),
    readAttribute: (name) =>
      attributes[name] === undefined ? undefined : accessors.readFloats(attributes[name]),
  };
}

/**
 * Other types are converted as JavaScript does it: 2.7 becomes 2, and -1 becomes 4294967295, which
 * the range check in `createGeometry` then refuses.
 */
function toUnsigned(values: ArrayLike<number>): Uint32Array | Uint16Array | Uint8Array {
  const isUnsigned =
    values instanceof Uint32Array || values instanceof Uint16Array || values instanceof Uint8Array;
  return isUnsigned ? values : new Uint32Array(values);
}

async function readCompressed(
  { attributes, extensions }: GltfPrimitive,
  accessors: GltfAccessors,
  context: ImportContext,
): Promise<VertexData | null> {
  const { bufferView, attributes: ids = {} } = extensions?.KHR_draco_mesh_compression ?? {};
  // Imported here, so that the decoder is loaded only once a compressed primitive turns up.
  const { decodeDracoMesh } = await import("./dracoDecoder");
  const mesh = await decodeDracoMesh(accessors.getView(bufferView), ids);
  if (mesh === null) return skipMode("POINTS", context);
  return {
    indices: mesh.indices,
    // Whether integers are normalised is stated by the accessor and not by the decoded values, so
    // `toFloats` gets the accessor of the same name.
    readAttribute(name) {
      const values = mesh.attributes.get(name);
      return values && attributes[name] !== undefined
        ? toFloats(values, accessors.get(attributes[name]))
        : values;
    },
  };
}

function createGeometry(
  data: VertexData,
  { targets = [] }: GltfPrimitive,
  { weights }: GltfMesh,
  accessors: GltfAccessors,
): QeltBufferGeometry | null {
  const positions = data.readAttribute("POSITION");
  if (!positions) return null;
  const vertexCount = Math.floor(positions.length / 3);
  // Counts what one triangle corner will take: 3 for the position and 10 per morph target, as 3 +
  // 3 + 4 for its position, normal and tangent. `read` adds the width of each attribute it finds,
  // so all calls to it must come before the reservation.
  let numbersPerCorner = 3 + 10 * targets.length;
  const read = (name: AttributeName) => {
    const values = data.readAttribute(name);
    if (!values?.length) return null;
    numbersPerCorner += ATTRIBUTE_WIDTHS[name];
    return checkLength(values, vertexCount * ATTRIBUTE_WIDTHS[name]);
  };
  const [normals, tangents, joints, jointWeights] = [
    read("NORMAL"),
    read("TANGENT"),
    read("JOINTS_0"),
    read("WEIGHTS_0"),
  ];
  const uvs = new Map([
    [UV_TYPE.TEXCOORD0, flipV(read("TEXCOORD_0"))],
    [UV_TYPE.TEXCOORD1, flipV(read("TEXCOORD_1"))],
  ]);
  // An incomplete last triangle is dropped: 8 indices give 6 corners.
  const cornerCount = 3 * Math.floor((data.indices?.length ?? vertexCount) / 3);
  // One triangle with normals and two targets reserves 3 * (3 + 20 + 3) + 3 * 3 * 2 = 96 numbers.
  // This stands before the index array and the morph targets, which are the first to need that
  // memory.
  accessors.reserve(cornerCount * numbersPerCorner + vertexCount * 3 * targets.length);
  const indices = data.indices?.subarray(0, cornerCount) ?? new Uint32Array(cornerCount).map((_, i) => i);
  // With 3 vertices the highest valid index is 2. The positions and the other attributes have been
  // checked to cover every vertex below `vertexCount`, so this test is enough for all of them.
  for (let i = 0; i < cornerCount; i++)
    if (indices[i] >= vertexCount) throw new ErrorImport("Vertex index out of range.");

  const geometry = new QeltBufferGeometry();
  geometry.morphTargets = targets.map((target) => readMorphTarget(target, vertexCount, accessors));
  // The list gets one weight per target, with 0 where the mesh has none or something other than a
  // number.
  geometry.morphWeights = targets.map((_, i) => numberOr(weights?.[i], 0));
  geometry.setFromIndexedBuffers(positions, indices, normals, uvs, tangents, joints, jointWeights);
  if (data.indices === null) {
    // Without indices the file doesn't say which corners belong together.
    geometry.vertexIndices = null;
    geometry.uvIndices.clear();
  }
  // A geometry leaves with normals and a first UV set even if the file has neither. The second set
  // stays optional.
  if (!geometry.hasNormals()) geometry.computeNormals();
  if (!geometry.hasUVs(UV_TYPE.TEXCOORD0)) geometry.computeDefaultUvs(UV_TYPE.TEXCOORD0);
  return geometry;
}

/**
 * Longer attributes pass and keep their surplus; only too short ones would leave vertices without
 * values.
 */
function checkLength(values: Float32Array, length: number): Float32Array {
  if (values.length < length)
    throw new ErrorImport("A mesh of the file has attributes of different lengths.");
  return values;
}

/** glTF counts v from the top of an image. */
function flipV(uvs: Float32Array | null): Float32Array | undefined {
  // Copied first, because the values may be a view of the file's buffer. Flipped in place, they
  // would be flipped back for the next primitive that reads the same accessor. Only the odd places
  // hold v: 0.25 becomes 0.75.
  const flipped = uvs?.slice();
  if (flipped) for (let i = 1; i < flipped.length; i += 2) flipped[i] = 1 - flipped[i];
  return flipped;
}

function readMorphTarget(target: GltfAttributes, vertexCount: number, accessors: GltfAccessors): MorphTarget {
  const read = (name: string) =>
    target[name] === undefined ? null : checkLength(accessors.readFloats(target[name]), 3 * vertexCount);
  // Targets store three numbers per tangent. Below, `i - (i >> 2)` leaves out the fourth places: i
  // = 5, the y of the second vertex, reads number 4, and i = 3 gives 0.
  const tangents = read("TANGENT");
  return {
    positions: read("POSITION") ?? new Float32Array(3 * vertexCount),
    normals: read("NORMAL"),
    // A fourth number, for the handedness that a target doesn't change.
    tangents:
      tangents && new Float32Array(4 * vertexCount).map((_, i) => (i % 4 === 3 ? 0 : tangents[i - (i >> 2)])),
  };
}
