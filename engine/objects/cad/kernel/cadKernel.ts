/*
 * Imports a file as a flat list of shapes, and later meshes chosen shapes of it at the wanted
 * precision. Both paths go through one checked read of the whole file. Import reads coarsely, for
 * names, tree and bounds, and stores the encoded file with the shapes. Meshing decodes that file,
 * reads it again and picks meshes by index, so it relies on the kernel listing them in the same
 * order each time.
 */
import type { CadFormat, CadMesh, CadMeshingSettings, CadShape } from "../occtModule";
import { decodeShapes, encodeShapes, getShapeFormat } from "./shapeEncoding";

// What the worker does with the kernel, which reads a whole file and meshes all its shapes in one call.

interface KernelNode {
  readonly name: string;
  /**
   * Indices into the list of meshes that is returned beside the root.
   */
  readonly meshes: readonly number[];
  readonly children: readonly KernelNode[];
}

interface KernelMesh {
  readonly name: string;
  readonly attributes: { readonly position: { array: number[] }; readonly normal?: { array: number[] } };
  readonly index: { array: number[] };
  /** Ranges of triangles, both ends included. */
  readonly brep_faces: readonly { first: number; last: number }[];
}

interface KernelParameters {
  readonly linearDeflectionType: "bounding_box_ratio" | "absolute_value";
  readonly linearDeflection: number;
  readonly angularDeflection: number;
}

type ReadFile = (
  file: Uint8Array,
  parameters: KernelParameters,
) => { success: boolean; root: KernelNode; meshes?: KernelMesh[] };

export interface Kernel {
  readonly ReadStepFile: ReadFile;
  readonly ReadIgesFile: ReadFile;
}

/** Enough for bounds. */
const COARSE: KernelParameters = {
  linearDeflectionType: "bounding_box_ratio",
  linearDeflection: 0.01,
  angularDeflection: 0.5,
};
/** The kernel throws on a deflection of 0, which small parts get from rounding. */
const FINEST_RATIO = 0.001;
const MIN_ANGLE_DEGREES = 1;
/** The side of one texture repeat, in millimetres. */
const TEXTURE_SIZE = 100;

/**
 * Either returns at least one mesh with triangles or throws. A read that succeeds without any
 * triangles counts as damaged.
 */
function read(kernel: Kernel, format: CadFormat, file: Uint8Array, parameters: KernelParameters) {
  const damaged = `The ${format === "igs" ? "IGES" : "STEP"} file can't be read. It may be corrupted or contain no surfaces.`;
  try {
    const {
      success,
      root,
      meshes = [],
    } = kernel[format === "igs" ? "ReadIgesFile" : "ReadStepFile"](file, parameters);
    if (success && meshes.some(({ index }) => index.array.length > 0)) return { root, meshes };
  } catch (cause) {
    throw new Error(damaged, { cause });
  }
  throw new Error(damaged);
}

/** The kernel has applied the placements of an assembly to its shapes. */
export function importShapes(kernel: Kernel, format: CadFormat, file: Uint8Array): CadShape[] {
  const { root, meshes } = read(kernel, format, file, COARSE);
  // All shapes get this same array, not copies, so requests for them can be recognised as
  // belonging to one file.
  const shapeData = encodeShapes(format, file);
  const shapes: CadShape[] = [];
  // Returns the index of the new shape, which its children use as their parent. An entry without a
  // mesh is an assembly: it has no data, subshape -1 and the bounds of a single point at the
  // origin.
  const add = (name: string, parent: number, mesh?: number) =>
    shapes.push({
      name: name || (mesh === undefined ? "Assembly" : "Shape"),
      translation: [0, 0, 0],
      rotation: [0, 0, 0, 1],
      scale: 1,
      parent,
      shapeData: mesh === undefined ? new Uint8Array() : shapeData,
      shapeDataSizeUncompressed: file.length,
      subshapes: mesh ?? -1,
      bbox: measure(mesh === undefined ? [0, 0, 0] : meshes[mesh].attributes.position.array),
    }) - 1;
  const addContent = (node: KernelNode, parent: number) => {
    for (const mesh of node.meshes)
      if (meshes[mesh].index.array.length > 0) add(meshes[mesh].name || node.name, parent, mesh);
    for (const child of node.children) {
      // A child with at most one mesh and no children gets no assembly around it, and its shape
      // goes directly below the parent. A child with two meshes becomes an assembly with two
      // shapes, and is added before them.
      const isPart = child.meshes.length <= 1 && child.children.length === 0;
      addContent(child, isPart ? parent : add(child.name, parent));
    }
  };
  // The root gets no entry of its own, so its content has the parent -1.
  addContent(root, -1);
  return shapes;
}

/**
 * The lowest x, y and z, then the highest: 1, 2, 3, 4, 0, 6 gives 1, 0, 3, 4, 2, 6.
 */
function measure(positions: readonly number[]): number[] {
  const bbox = [Infinity, Infinity, Infinity, -Infinity, -Infinity, -Infinity];
  positions.forEach((value, i) => {
    bbox[i % 3] = Math.min(bbox[i % 3], value);
    bbox[3 + (i % 3)] = Math.max(bbox[3 + (i % 3)], value);
  });
  return bbox;
}

export interface MeshRequest {
  readonly data: Uint8Array;
  readonly uncompressedSize: number;
  readonly indices: readonly number[];
  /** The kernel has only the deflections. */
  readonly settings: CadMeshingSettings;
}

export function meshShapes(
  kernel: Kernel,
  { data, uncompressedSize, indices, settings }: MeshRequest,
): CadMesh[] {
  // An absolute deflection of 0 becomes a ratio of 0.001. NaN counts as 0 in both deflections, and
  // an angle of 0 is raised to 1 degree, about 0.0175 radians.
  const { linearDeflection, linearDeflectionRelative, angularDeflectionDegrees } = settings;
  const { meshes } = read(kernel, getShapeFormat(data), decodeShapes(data, uncompressedSize), {
    linearDeflectionType:
      linearDeflection > 0 && !linearDeflectionRelative ? "absolute_value" : "bounding_box_ratio",
    linearDeflection: Math.max(linearDeflection || 0, FINEST_RATIO),
    angularDeflection: (Math.max(angularDeflectionDegrees || 0, MIN_ANGLE_DEGREES) * Math.PI) / 180,
  });
  return indices.map((index) => {
    // A negative index stands for the first mesh, and one past the end throws.
    const mesh = meshes[Math.max(index, 0)];
    if (!mesh) throw new Error(`The CAD data has no shape ${index}.`);
    return convertMesh(mesh);
  });
}

/** The kernel gives no UVs, so each face is projected along the axis that it faces most. */
function convertMesh({ attributes, index, brep_faces }: KernelMesh): CadMesh {
  const positions = Float32Array.from(attributes.position.array);
  const normals = new Float32Array(positions.length);
  // Without normals from the kernel these stay zero. All axes then tie below, the first one is
  // dropped, and the UVs come from y and z.
  normals.set(attributes.normal?.array ?? []);
  const uvs = new Float32Array((2 * positions.length) / 3);
  const indices = brep_faces.map(({ first, last }) => {
    // Triangles 2 to 3 are the entries 6 to 11, as the last one is included.
    const corners = index.array.slice(3 * first, 3 * last + 3);
    const facing = [0, 1, 2].map((axis) =>
      corners.reduce((sum, vertex) => sum + Math.abs(normals[3 * vertex + axis]), 0),
    );
    // The two axes that are left: a face that looks mostly along z takes its UVs from x and y. A
    // point at x = 250 then gets u = 2.5.
    const [u, v] = [0, 1, 2].filter((axis) => axis !== facing.indexOf(Math.max(...facing)));
    const face = new Uint32Array(3 * corners.length);
    corners.forEach((vertex, corner) => {
      uvs[2 * vertex] = positions[3 * vertex + u] / TEXTURE_SIZE;
      uvs[2 * vertex + 1] = positions[3 * vertex + v] / TEXTURE_SIZE;
      // Each triangle fills nine entries: its vertices as position, as normal and as UV indices.
      // Corner 4 writes to 10, 13 and 16. One number serves for all three because the arrays run
      // in parallel.
      const at = 9 * Math.floor(corner / 3) + (corner % 3);
      face[at] = face[at + 3] = face[at + 6] = vertex;
    });
    return face;
  });
  return { positions, normals, uvs, indices };
}
