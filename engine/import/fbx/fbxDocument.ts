import { ErrorImport } from "../../core/errors";
import { Matrix4, Vector3 } from "../../core/math";
import { FBX_NAME_SEPARATOR } from "../../formats/fbx/constants";
import type { FbxArray, FbxRecord, FbxValue } from "../../formats/fbx/fbxRecord";
import { FbxBinaryReader, isBinaryFbx } from "./fbxBinaryReader";
import { FbxTextReader } from "./fbxTextReader";

/** Older files name their objects instead of numbering them, and lay out geometry and animations differently. */
const MIN_VERSION = 7000;
/** How far into a text file its header is looked for. */
const HEADER_SEARCH_SIZE = 4096;

export type FbxId = number | bigint;

export interface FbxProperty {
  readonly type: string;
  readonly type2: string;
  readonly values: readonly FbxValue[];
}

/** A record, read by the names of its children and of the rows of its property block. */
export class FbxElement {
  private properties: Map<string, FbxProperty> | null = null;

  constructor(protected readonly record: FbxRecord) {}

  getAll(name: string): FbxElement[] {
    return this.record.children.filter((child) => child.name === name).map((child) => new FbxElement(child));
  }

  getValues(name: string): readonly FbxValue[] {
    return this.record.children.find((child) => child.name === name)?.values ?? [];
  }

  getArray(name: string): FbxArray | undefined {
    const [value] = this.getValues(name);
    return typeof value === "object" ? value : undefined;
  }

  getMatrix(name: string): Matrix4 {
    const elements = this.getArray(name);
    if (elements?.length !== 16) throw new Error(`${name} is not a matrix`);
    return new Matrix4().fromArray(elements);
  }

  getProperty(name: string): FbxProperty | undefined {
    this.properties ??= new Map(
      this.record.children
        .find((child) => child.name === "Properties70")
        ?.children.map(({ values: [key, type, type2, _flags, ...values] }) => [
          String(key),
          { type: String(type), type2: String(type2), values },
        ]),
    );
    return this.properties.get(name);
  }

  // Some values are a property in one file and a child record in another.

  getString(name: string): string | undefined {
    const [value] = this.getEither(name);
    return typeof value === "string" ? value : undefined;
  }

  getNumber(name: string): number | undefined {
    const [value] = this.getEither(name);
    return typeof value === "number" && Number.isFinite(value) ? value : undefined;
  }

  getVector(name: string): Vector3 | undefined {
    const numbers = this.getEither(name).slice(0, 3).map(Number);
    return numbers.length === 3 && numbers.every(Number.isFinite)
      ? new Vector3().fromArray(numbers)
      : undefined;
  }

  private getEither(name: string): readonly FbxValue[] {
    return this.getProperty(name)?.values ?? this.getValues(name);
  }
}

/** The other end of a connection. */
export interface FbxLink {
  readonly object: FbxObject;
  /** The property of the parent that the child is connected to. */
  readonly relationship?: string;
}

/** A model, geometry, material, curve or the like, with its connections in the order of the file. */
export class FbxObject extends FbxElement {
  /** Such as "Model". */
  readonly className: string;
  readonly id: FbxId;
  readonly attrName: string;
  /** The subclass, such as "LimbNode". */
  readonly attrType: string;
  readonly parents: FbxLink[] = [];
  readonly children: FbxLink[] = [];

  constructor(record: FbxRecord, isBinary: boolean) {
    super(record);
    const [id, name = "", type = ""] = record.values;
    this.className = record.name;
    this.id = id as FbxId;
    this.attrName = isBinary ? String(name).split(FBX_NAME_SEPARATOR)[0] : String(name).replace(/^\w*::/, "");
    this.attrType = String(type);
  }

  isConnected(): boolean {
    return this.parents.length > 0 || this.children.length > 0;
  }

  getParents(className: string): FbxObject[] {
    return this.parents.map(({ object }) => object).filter((object) => object.className === className);
  }

  getChildren(className: string): FbxObject[] {
    return this.children.map(({ object }) => object).filter((object) => object.className === className);
  }
}

/** The objects of an FBX file and their connections. */
export class FbxDocument {
  readonly globalSettings: FbxElement | undefined;
  private readonly objects = new Map<FbxId, FbxObject>();

  constructor(buffer: ArrayBuffer) {
    const bytes = new Uint8Array(buffer);
    const isBinary = isBinaryFbx(bytes);
    const records = isBinary ? readBinary(bytes) : readText(bytes);
    const getSection = (name: string) => records.find((record) => record.name === name);
    const settings = getSection("GlobalSettings");
    this.globalSettings = settings && new FbxElement(settings);

    for (const record of getSection("Objects")?.children ?? []) {
      const object = new FbxObject(record, isBinary);
      this.objects.set(object.id, object);
    }
    // The scene root has the id 0 and no record.
    const root = new FbxObject({ name: "", values: [0], children: [] }, isBinary);
    for (const { values } of getSection("Connections")?.children ?? []) {
      const [, childId, parentId, property] = values;
      const child = this.objects.get(childId as FbxId);
      const parent = this.objects.get(parentId as FbxId) ?? root;
      if (!child) continue;
      const relationship = typeof property === "string" && property !== "" ? property : undefined;
      child.parents.push({ object: parent, relationship });
      parent.children.push({ object: child, relationship });
    }
  }

  getAll(className: string): FbxObject[] {
    return [...this.objects.values()].filter((object) => object.className === className);
  }
}

function checkVersion(version: number): void {
  if (version < MIN_VERSION)
    throw new ErrorImport(`FBX version ${version} is not supported. Export the file as FBX 7 or later.`);
}

function readBinary(bytes: Uint8Array<ArrayBuffer>): FbxRecord[] {
  const reader = new FbxBinaryReader(bytes);
  checkVersion(reader.version);
  return reader.read();
}

function readText(bytes: Uint8Array): FbxRecord[] {
  const reader = new FbxTextReader(bytes);
  const version = /FBXVersion:\s*(\d+)/.exec(reader.getText(0, HEADER_SEARCH_SIZE))?.[1];
  if (version === undefined) throw new ErrorImport("Not a real .fbx file.");
  checkVersion(Number(version));
  return reader.read();
}
