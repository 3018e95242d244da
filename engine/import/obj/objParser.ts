/*
 * Reads the text of an OBJ file into flat lists of numbers, and separately counts its triangles
 * without building anything. The parser takes one statement after another from the line reader and
 * adds to a single model, while the current group and face list decide where the next face goes.
 * Indices are resolved as each corner is read, since negative ones depend on how much has come
 * before. Whether points exist is checked only after the last statement. Bad points, texture
 * coordinates and point indices throw, whereas faces with too few corners and unreadable normals
 * are counted and end in one warning.
 */
import { ErrorImport } from "../../core/errors";
import { notifications } from "../../core/messages/notifications";
import { getUnitsFromString } from "../model/importerBase";
import { ObjLines } from "./objLines";

const { FAILED, WARNING } = notifications.IMPORT.OBJ;
const SLASH = 47;
/** In place of a corner's texture or normal index. */
export const ABSENT = -1;
/** No file has that many points; larger indices wouldn't fit the lists. */
const MAX_INDEX = 2 ** 30;

export interface FaceList {
  materialName: string | null;
  /**
   * Face numbers, not corner indices: face k has the corners from starts[k] up to, but not
   * including, starts[k + 1].
   */
  readonly faces: number[];
}

export interface ObjGroup {
  name: string;
  readonly faceLists: FaceList[];
}

/** The content of an OBJ file. Indices count from 0. */
export class ObjModel {
  readonly positions: number[] = [];
  readonly normals: number[] = [];
  readonly uvs: number[] = [];
  /** Per face corner. */
  readonly points: number[] = [];
  /**
   * Runs parallel to the points, as do the normal indices, with ABSENT where a corner names none.
   */
  readonly uvIndices: number[] = [];
  readonly normalIndices: number[] = [];
  /** The first corner of each face, and the end of the last. */
  readonly starts = [0];
  readonly failedTries = { corners: 0 };
  readonly groups: ObjGroup[] = [];
  readonly materialLibraries: string[] = [];
}

export class ObjParser {
  private readonly model = new ObjModel();
  private readonly lines: ObjLines;
  /**
   * The last list of the current group; both must change together, or faces land in the wrong
   * group.
   */
  private faceList: FaceList = { materialName: null, faces: [] };
  private group: ObjGroup = { name: "", faceLists: [this.faceList] };
  private invalidFaces = 0;
  private invalidNormals = 0;

  constructor(
    bytes: ArrayBuffer,
    private readonly warnings: Set<string>,
  ) {
    this.lines = new ObjLines(new Uint8Array(bytes));
    // The first group is in the model from the start, so a file without faces still gives one
    // group with one empty list.
    this.model.groups.push(this.group);
  }

  parse(onProgress: (fraction: number) => void): ObjModel {
    const { lines, model } = this;
    for (let keyword = lines.nextStatement(); keyword !== null; keyword = lines.nextStatement()) {
      onProgress(lines.position / lines.bytes.length);
      this.readStatement(keyword);
    }
    // Checked last, because a face may come before its points.
    const pointCount = model.positions.length / 3;
    // ABSENT is negative, so an index that was too large or reached back before the first point is
    // refused here too.
    if (model.points.some((point) => point < 0 || point >= pointCount))
      throw new ErrorImport(FAILED.FACE_WRONG_VERTEX_INDEX.text());
    if (this.invalidFaces > 0 || this.invalidNormals > 0)
      this.warnings.add(WARNING.textGeometry(this.invalidFaces, this.invalidNormals));
    return model;
  }

  private readStatement(keyword: string): void {
    const { lines, model } = this;
    switch (keyword) {
      case "v":
      case "vn": {
        const x = lines.readWordAsNumber();
        const y = lines.readWordAsNumber();
        const z = lines.readWordAsNumber();
        // The sum is finite only if none of the three is NaN or infinite, so one test covers them
        // all.
        if (Number.isFinite(x + y + z)) (keyword === "v" ? model.positions : model.normals).push(x, y, z);
        else if (keyword === "v") throw new ErrorImport(FAILED.VERTEX.text(x, y, z));
        else {
          // A zero normal takes the place of the unreadable one, because leaving it out would
          // shift the index of each later normal.
          model.normals.push(0, 0, 0);
          this.invalidNormals++;
        }
        break;
      }
      case "vt": {
        const u = lines.readWordAsNumber();
        const v = lines.readWordAsNumber();
        if (!Number.isFinite(u + v)) throw new ErrorImport(FAILED.UVS.text(u, v));
        model.uvs.push(u, v);
        break;
      }
      case "f":
        this.readFace();
        break;
      case "o":
      case "g":
        this.startGroup(lines.readRest());
        break;
      case "usemtl":
        // Only a list that already has faces is closed. Two materials named in a row therefore
        // leave no empty list between them; the second name replaces the first.
        if (this.faceList.faces.length > 0) this.startFaceList();
        this.faceList.materialName = lines.readRest();
        break;
      case "mtllib":
        model.materialLibraries.push(lines.readRest());
        break;
      case "l":
        // The warnings are a set, so many such lines still give a single message.
        this.warnings.add("Line elements are not supported.");
        break;
      case "#": {
        // Units are only logged; the positions keep the numbers of the file.
        const units = getUnitsFromString(lines.readRest());
        if (units) console.info(`OBJ comment contained information about units: ${units}`);
      }
    }
  }

  /** A material stays in force until the next one is named. */
  private startFaceList(): void {
    this.faceList = { materialName: this.faceList.materialName, faces: [] };
    this.group.faceLists.push(this.faceList);
  }

  /** A group without faces is only renamed. */
  private startGroup(name: string): void {
    if (name === "") return;
    // A second list is started only once the current one has faces, so an empty first list means
    // that the whole group is empty.
    if (this.group.faceLists[0].faces.length > 0) {
      // A material named just before the new group has left an empty list at the end. It is
      // dropped here, but its material is still carried over, as startFaceList reads it from the
      // current list.
      if (this.faceList.faces.length === 0) this.group.faceLists.pop();
      this.group = { name, faceLists: [] };
      this.model.groups.push(this.group);
      this.startFaceList();
    }
    this.group.name = name;
  }

  private readFace(): void {
    const { lines, model } = this;
    const { points, uvIndices, normalIndices, starts } = model;
    const start = points.length;
    let invalidCorner: string | null = null;
    // A comment may follow the corners.
    while (lines.skipSpace() && !lines.isAtComment()) {
      // With 8 points read so far, 3 becomes 2 and -1 becomes 7. Resolving later would count back
      // from the wrong point.
      const point = resolve(lines.readInteger(), model.positions.length / 3);
      const uv = lines.skipByte(SLASH) ? resolve(lines.readInteger(), model.uvs.length / 2) : Number.NaN;
      const normal = lines.skipByte(SLASH)
        ? resolve(lines.readInteger(), model.normals.length / 3)
        : Number.NaN;
      lines.skipWord();
      // Only the first bad corner is kept for the message. Throwing waits until the corners are
      // counted, because a face with fewer than three is skipped even if one of them is bad.
      if (Number.isNaN(point)) invalidCorner ??= FAILED.FACE_WRONG_VERTEX_INDICES.text(point, uv, normal);
      points.push(toIndex(point));
      uvIndices.push(toIndex(uv));
      normalIndices.push(toIndex(normal));
    }
    if (points.length - start < 3) {
      // All three lists are cut back to the same length, so that corners of later faces stay in
      // step.
      for (const list of [points, uvIndices, normalIndices]) list.length = start;
      this.invalidFaces++;
      return;
    }
    if (invalidCorner) throw new ErrorImport(invalidCorner);
    // The number must be taken before the push. For a first face of four corners it is 0, and
    // starts then becomes [0, 4].
    this.faceList.faces.push(starts.length - 1);
    starts.push(points.length);
  }
}

/** Files count from 1, or backwards from the latest item; 0 is no index. */
function resolve(index: number, count: number): number {
  return index > 0 ? index - 1 : index < 0 ? count + index : Number.NaN;
}

function toIndex(index: number): number {
  // NaN fails the first comparison and so becomes ABSENT as well. The upper bound keeps the value
  // within what the bitwise operation can hold.
  return index >= 0 && index < MAX_INDEX ? index | 0 : ABSENT;
}

/** The number of triangles that the faces would give. */
export function getSize(bytes: ArrayBuffer): number {
  const lines = new ObjLines(new Uint8Array(bytes));
  let count = 0;
  for (let keyword = lines.nextStatement(); keyword !== null; keyword = lines.nextStatement()) {
    if (keyword !== "f") continue;
    let corners = 0;
    for (; lines.skipSpace(); corners++) lines.skipWord();
    // A face of five corners gives three triangles; one or two corners give none instead of
    // lowering the sum.
    count += Math.max(corners - 2, 0);
  }
  return count;
}
