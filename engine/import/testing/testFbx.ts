/*
 * Builds small FBX documents in memory and writes them as text or binary. Objects and the
 * connections between them are collected in two lists, with ids handed out on the way, and both
 * writers walk the same tree of records made from these lists. Clips need an order of calls: a
 * clip must be started before curves are added, since they attach to the layer opened last.
 */
import { zlibSync } from "fflate";
import { concatUint8Arrays } from "../../core/files/binary";
import { FBX_BINARY_MAGIC, FBX_NAME_SEPARATOR, FBX_TICKS_PER_SECOND } from "../../formats/fbx/constants";
import type { FbxRecord, FbxValue } from "../../formats/fbx/fbxRecord";

type Properties = Record<string, number | number[]>;
type Children = Record<string, string | number | ArrayLike<number>>;

export const record = (name: string, values: FbxValue[] = [], children: FbxRecord[] = []): FbxRecord => ({
  name,
  values,
  children,
});

/**
 * Makes one record with a single value per entry. Plain number arrays become doubles, while
 * Int32Array and Uint8Array keep their type, which later decides how they are written.
 */
export function records(children: Children): FbxRecord[] {
  return Object.entries(children).map(([name, value]) =>
    record(name, [
      typeof value !== "object" || value instanceof Int32Array || value instanceof Uint8Array
        ? value
        : Float64Array.from(value),
    ]),
  );
}

function properties(rows: Properties): FbxRecord {
  // The type follows from the name: "DiffuseColor" gives "Color", "Lcl Translation" repeats
  // itself, and other names count as "Number".
  const getType = (name: string) =>
    name.endsWith("Color") ? "Color" : name.startsWith("Lcl") ? name : "Number";
  return record(
    "Properties70",
    [],
    Object.entries(rows).map(([name, value]) =>
      record("P", [name, getType(name), "", "A", ...[value].flat()]),
    ),
  );
}

/** A Y-up document to be filled, and written in either encoding. */
export class TestFbx {
  readonly settings: Properties = { UpAxis: 1, FrontAxis: 2, CoordAxis: 0 };
  private readonly objects: FbxRecord[] = [];
  private readonly connections: FbxRecord[] = [];
  private layer = 0;

  add(
    kind: string,
    name: string,
    type: string,
    parent: number | null,
    rows: Properties = {},
    children: FbxRecord[] = [],
  ): number {
    // Ids start at 1 because 0 stands for the root of the document. A parent of 0 therefore links
    // to the root, while null adds no link.
    const id = this.objects.length + 1;
    this.objects.push(
      record(kind, [id, name + FBX_NAME_SEPARATOR + kind, type], [properties(rows), ...children]),
    );
    if (parent !== null) this.link(id, parent);
    return id;
  }

  /**
   * With a property, the child drives that property of the parent ("OP"); without one, the two
   * objects are simply joined ("OO").
   */
  link(child: number, parent: number, property?: string): void {
    this.connections.push(record("C", property ? ["OP", child, parent, property] : ["OO", child, parent]));
  }

  /** Returns the id of the model; that of its geometry is the next. */
  addMesh(name: string, rows: Properties = {}, geometry: Children = {}, layers: FbxRecord[] = []): number {
    const model = this.add("Model", name, "Mesh", 0, rows);
    // A negative index closes the polygon and holds the bitwise complement, so -3 means corner 2.
    // Entries passed in `geometry` replace these defaults.
    const content = { Vertices: [1, 100, 3, 1, 0, 0, 0, 0, 1], PolygonVertexIndex: [0, 1, -3], ...geometry };
    this.add("Geometry", "", "Mesh", model, {}, [...records(content), ...layers]);
    return model;
  }

  startClip(name: string): void {
    // The inner call runs first, so the stack exists before the layer that becomes its child.
    this.layer = this.add("AnimationLayer", "", "", this.add("AnimationStack", name, "", null));
  }

  /** Keys are pairs of seconds and values. */
  animate(target: number, attribute: string, curves: Record<string, number[][]>): void {
    const node = this.add("AnimationCurveNode", attribute, "", this.layer);
    this.link(node, target, attribute);
    for (const [component, keys] of Object.entries(curves)) {
      const arrays = {
        KeyTime: keys.map(([time]) => time * FBX_TICKS_PER_SECOND),
        KeyValueFloat: keys.map(([, value]) => value),
      };
      // The curve is added without a parent, as its link has to name the component, such as "d|X".
      this.link(this.add("AnimationCurve", "", "", null, {}, records(arrays)), node, `d|${component}`);
    }
  }

  toText(): File {
    return new File([`; FBX 7.4.0 project file\n${this.getSections().map(writeText).join("")}`], "b.fbx");
  }

  toBinary(): File {
    const chunks = [encode(`${FBX_BINARY_MAGIC}\x1a\0`), words(7400)];
    // Records store absolute end positions, so each section must know where it begins. The first
    // one follows 27 bytes: 23 for the magic with its two extra bytes, and 4 for the version.
    let offset = 27;
    for (const section of this.getSections()) {
      const bytes = writeBinary(section, offset);
      chunks.push(bytes);
      offset += bytes.length;
    }
    return new File([...chunks, new Uint8Array(200)], "b.fbx");
  }

  private getSections(): FbxRecord[] {
    return [
      record("FBXHeaderExtension", [], records({ FBXVersion: 7400 })),
      record("GlobalSettings", [], [properties(this.settings)]),
      record("Objects", [], this.objects),
      record("Connections", [], this.connections),
    ];
  }
}

function writeText({ name, values, children }: FbxRecord): string {
  const texts = values.map((value) => {
    // Text files put the class first: an object "Chair" of kind "Model" is written as
    // "Model::Chair". Strings without the separator pass unchanged.
    if (typeof value === "string") return `"${value.split(FBX_NAME_SEPARATOR).reverse().join("::")}"`;
    if (value instanceof Uint8Array) return `,\n "${btoa(String.fromCharCode(...value))}"`;
    return typeof value === "object" ? `*${value.length} {\na: ${value.join()}\n}` : value;
  });
  return `${name}: ${texts.join(", ")}${children.length > 0 ? ` {\n${children.map(writeText).join("")}}` : ""}\n`;
}

const encode = (text: string) => new TextEncoder().encode(text);
const words = (...values: number[]) => new Uint8Array(Uint32Array.from(values).buffer);

/**
 * Each value starts with a letter for its type. Scalars other than strings are written as doubles,
 * and the length of a string counts its encoded bytes, not its characters.
 */
function writeValue(value: FbxValue): Uint8Array[] {
  if (typeof value === "string") return [encode("S"), words(encode(value).length), encode(value)];
  if (typeof value !== "object") return [encode("D"), new Uint8Array(Float64Array.of(Number(value)).buffer)];
  if (value instanceof Uint8Array) return [encode("R"), words(value.length), value];
  // This takes the whole underlying buffer, so an array passed in must not be a part of a larger
  // one. The three numbers written next are the element count, 1 for zlib, and the compressed
  // size.
  const stored = zlibSync(new Uint8Array(value.buffer), { level: 1 });
  return [encode(value instanceof Int32Array ? "i" : "d"), words(value.length, 1, stored.length), stored];
}

function writeBinary({ name, values, children }: FbxRecord, offset: number): Uint8Array<ArrayBuffer> {
  const data = concatUint8Arrays(values.flatMap(writeValue));
  const chunks = [Uint8Array.of(name.length), encode(name), data];
  // The head takes 13 bytes: three words and the length of the name. A record "P" without values
  // at offset 27 thus ends at 27 + 13 + 1 = 41, which is also where a first child would begin.
  let end = offset + 13 + name.length + data.length;
  for (const child of children) {
    const bytes = writeBinary(child, end);
    chunks.push(bytes);
    end += bytes.length;
  }
  // An empty record of 13 zeros ends a list of children, and the end position written below has to
  // include it.
  if (children.length > 0) chunks.push(new Uint8Array(13));
  return concatUint8Arrays([
    words(end + (children.length > 0 ? 13 : 0), values.length, data.length),
    ...chunks,
  ]);
}
