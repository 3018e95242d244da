import { LibraryBase } from "../../core/model/libraryBase";
import { Signal } from "../../core/signal";
import { type Recorder, runEdit } from "../../core/undoRedo";
import { OrderedMap } from "../../core/values/orderedMap";
import { MATCAP_WHITE_TEXTURE } from "../../materials/builtInTextures";
import type { MaterialChange, MaterialInterface } from "../../materials/materialInterface";
import { MaterialMatcap } from "../../materials/materialMatcap";
import { MaterialPBR } from "../../materials/materialPbr";
import type { QeltTexture } from "../../textures/qeltTexture";
import { DEFAULT_MATERIAL_NAMES } from "./defaultMaterialNames";
import { NameCounter } from "./nameCounter";
import { warnOfEntry } from "./warnOfEntry";

/** A damaged project can hold any kind of node where a material belongs. */
export function isMaterialLike(value: unknown): value is MaterialInterface {
  const material = value as Partial<MaterialInterface> | null | undefined;
  return typeof material?.getTextures === "function" && typeof material.getName === "function";
}

/** Returns one of the default names: a free one, as long as there is any. */
export function pickRandomMaterialName(taken: Pick<ReadonlySet<string>, "has">): string {
  const free = DEFAULT_MATERIAL_NAMES.filter((name) => !taken.has(name));
  const candidates = free.length > 0 ? free : DEFAULT_MATERIAL_NAMES;
  return candidates[Math.floor(Math.random() * candidates.length)];
}

/** The materials of a scene. The two built-in materials are never among them. */
export class MaterialLibrary extends LibraryBase<MaterialInterface> {
  readonly defaultMaterial = new MaterialPBR();
  readonly fadedMaterial = new MaterialMatcap(MATCAP_WHITE_TEXTURE.texture);
  readonly sigMaterialAdded = new Signal<MaterialInterface>();
  /** Emits while the material is still in the library. */
  readonly sigMaterialRemoved = new Signal<MaterialInterface>();
  /** The members, each with the name it is counted under. */
  private readonly materials = new OrderedMap<MaterialInterface, string>();
  private readonly firstById = new Map<string, MaterialInterface>();
  private names = new NameCounter();

  constructor() {
    super();
    this.defaultMaterial.setName("Default material");
    this.fadedMaterial.setName("Faded material");
    this.fadedMaterial.opacityExp.input = "20";
  }

  /** Undo removes the material but doesn't restore its former name. */
  add(material: MaterialInterface | null | undefined, undoredo?: Recorder, keepName = false): boolean {
    if (!material || this.contains(material)) return false;
    if (!isMaterialLike(material)) {
      warnOfEntry("MaterialLibrary: rejected non-material entry", material);
      return false;
    }
    if (!keepName) material.setName(this.getNextAvailableName(material.getName()));
    runEdit(
      undoredo,
      () => this.atomicAdd(material),
      () => this.atomicRemove(material),
    );
    return true;
  }

  /** Callers that need undo record the removal themselves. */
  remove(material: MaterialInterface): void {
    this.atomicRemove(material);
  }

  /** The material that an undo puts a removed one in front of. */
  getNextObject(material: MaterialInterface): MaterialInterface | null {
    return this.materials.getNext(material);
  }

  atomicAdd(material: MaterialInterface, before: MaterialInterface | null = null): void {
    if (!this.contains(material)) {
      this.materials.insert(material, material.getName(), before);
      this.names.add(material.getName());
      if (!this.firstById.has(material.databaseId)) this.firstById.set(material.databaseId, material);
      material.sigChange?.connect(this.followName, this);
    }
    this.sigMaterialAdded.emit(material);
  }

  atomicRemove(material: MaterialInterface): void {
    if (!this.contains(material)) return;
    this.sigMaterialRemoved.emit(material);
    const name = this.materials.get(material);
    if (name === undefined) return; // a listener has removed it
    material.sigChange?.disconnect(this.followName, this);
    this.materials.delete(material);
    this.names.delete(name);

    const id = material.databaseId;
    if (this.firstById.get(id) !== material) return;
    this.firstById.delete(id);
    const twin =
      this.firstById.size < this.materials.size && this.getAll().find((other) => other.databaseId === id);
    if (twin) this.firstById.set(id, twin);
  }

  contains(material: MaterialInterface): boolean {
    return this.materials.has(material);
  }

  isEmpty(): boolean {
    return this.materials.size === 0;
  }

  getAll(): MaterialInterface[] {
    return [...this.materials.keys()];
  }

  getById(id: string): MaterialInterface | null {
    return this.firstById.get(id) ?? null;
  }

  getMaterialByDatabaseID(id: string): MaterialInterface | null {
    return this.getById(id);
  }

  /** Without a name, starts from a random default name. */
  getNextAvailableName(name?: string | null): string {
    return this.names.getNextAvailable(name || pickRandomMaterialName(this.names));
  }

  createNewPBRMaterial(): MaterialPBR {
    const material = new MaterialPBR();
    this.add(material);
    return material;
  }

  /** Each texture once, in order of first use. */
  getMaterialTextures(): QeltTexture[] {
    const textures = this.getAll().flatMap((material) => {
      if (isMaterialLike(material)) return material.getTextures();
      warnOfEntry("MaterialLibrary: skipped non-material entry during texture collection", material);
      return [];
    });
    return [...new Set(textures)];
  }

  setFadedOpacity(fraction: number): void {
    this.fadedMaterial.opacityExp.cachedValue = fraction;
  }

  getFadedMaterial(): MaterialMatcap {
    return this.fadedMaterial;
  }

  getDefaultMaterial(): MaterialPBR {
    return this.defaultMaterial;
  }

  /** Emits nothing. */
  override clear(): void {
    for (const material of this.materials.keys()) material.sigChange?.disconnect(this.followName, this);
    this.materials.clear();
    this.firstById.clear();
    this.names = new NameCounter();
  }

  /** Runs on every change, since `copy` renames without emitting a name change. */
  private followName({ self: material }: MaterialChange): void {
    const counted = this.materials.get(material);
    const name = material.getName();
    if (counted === undefined || counted === name) return;
    this.names.delete(counted);
    this.names.add(name);
    this.materials.set(material, name);
  }
}
