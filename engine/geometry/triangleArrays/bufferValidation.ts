import type { QeltBufferGeometry } from "./bufferGeometry";
import { setFlatNormal } from "./bufferNormals";

/** The least sine of the angle at a triangle's first corner; below it the triangle counts as having no area. */
const MIN_SINE = 1e-5;
/** The least sum of a normal's components, taken without their signs. */
const MIN_NORMAL_SUM = 1e-5;

export function checkValues(
  geometry: QeltBufferGeometry,
  actionType: string,
  issues: string[],
  warnings?: Set<string>,
): void {
  // A problem that the user is warned about needs no error report, unless it is forced.
  const addIssue = (issue: string, remedy: "skipping data" | "recomputing data", forceReport = false) => {
    if (!warnings || forceReport) issues.push(issue);
    warnings?.add(`Geometry has corrupted ${issue}, ${remedy}`);
  };

  try {
    const flatTriangles = findTrianglesWithoutArea(geometry.vertices);
    geometry.removeFaces(flatTriangles);
    if (flatTriangles.length > 0)
      warnings?.add("Geometry contains zero-area faces, these faces will be removed.");
  } catch (cause) {
    geometry.clear();
    throw new Error(`Geometry has corrupted vertices (${actionType})`, { cause });
  }

  if (hasNaN(geometry.vertexIndices)) {
    geometry.vertexIndices = null;
    addIssue("vertex indices", "skipping data");
  }
  if (repairNormals(geometry)) addIssue("normals", "recomputing data");
  for (const [type, uvs] of geometry.uvs) {
    if (!hasNaN(uvs)) continue;
    geometry.uvs.delete(type);
    geometry.uvIndices.delete(type);
    addIssue("uvs", "skipping data");
  }
  for (const [type, indices] of geometry.uvIndices) {
    if (!hasNaN(indices)) continue;
    geometry.uvs.delete(type);
    geometry.uvIndices.delete(type);
    addIssue("uv indices", "skipping data", true);
  }
  if (hasNaN(geometry.tangents)) {
    geometry.tangents = null;
    geometry.computeTangents();
    addIssue("tangents", geometry.hasTangents() ? "recomputing data" : "skipping data");
  }
  for (const { positions, normals, tangents } of geometry.morphTargets) {
    for (const values of [positions, normals, tangents]) replaceNaN(values);
  }
  geometry.morphWeights.splice(geometry.morphTargets.length);
}

/** Accepts any array: ids read from old files can be plain numbers, which unlike typed ones may be damaged. */
function hasNaN(values: ArrayLike<number> | null | undefined): boolean {
  if (!values || values instanceof Uint32Array) return false;
  for (let i = 0; i < values.length; i++) if (Number.isNaN(values[i])) return true;
  return false;
}

function replaceNaN(values: Float32Array | null | undefined): void {
  values?.forEach((value, i) => {
    if (Number.isNaN(value)) values[i] = 0;
  });
}

/** Throws on a position that isn't finite. Written out in numbers, since every triangle of an import passes here. */
function findTrianglesWithoutArea(vertices: Float32Array): number[] {
  const triangles: number[] = [];
  for (let i = 0; i < vertices.length; i += 9) {
    const ux = vertices[i + 3] - vertices[i];
    const uy = vertices[i + 4] - vertices[i + 1];
    const uz = vertices[i + 5] - vertices[i + 2];
    const vx = vertices[i + 6] - vertices[i];
    const vy = vertices[i + 7] - vertices[i + 1];
    const vz = vertices[i + 8] - vertices[i + 2];
    const lengthsSquared = (ux * ux + uy * uy + uz * uz) * (vx * vx + vy * vy + vz * vz);
    if (!Number.isFinite(lengthsSquared)) throw new Error("A position is not a number");
    const crossSquared = (uy * vz - uz * vy) ** 2 + (uz * vx - ux * vz) ** 2 + (ux * vy - uy * vx) ** 2;
    if (lengthsSquared === 0 || crossSquared < MIN_SINE ** 2 * lengthsSquared) triangles.push(i / 9);
  }
  return triangles;
}

/** Gives triangles with a damaged or missing corner normal their flat normal; returns whether there were any. */
function repairNormals({ vertices, normals }: QeltBufferGeometry): boolean {
  let wasRepaired = false;
  if (!normals) return wasRepaired;
  const isSound = (i: number) =>
    Math.abs(normals[i]) + Math.abs(normals[i + 1]) + Math.abs(normals[i + 2]) >= MIN_NORMAL_SUM;
  for (let i = 0; i < normals.length; i += 9) {
    if (isSound(i) && isSound(i + 3) && isSound(i + 6)) continue;
    setFlatNormal(vertices, normals, i);
    wasRepaired = true;
  }
  return wasRepaired;
}
