import type { Recorder } from "../core/undoRedo";
import { Command, runEdit, runStep } from "../core/undoRedo";
import type { MaterialInterface } from "./materialInterface";

type Material = MaterialInterface | null;

/**
 * The materials of one object, of which one is active. A material of a second, temporary list can be shown instead for
 * a while; that list is never recorded.
 *
 * Edits validate their input, then run and record steps: the public `atomic...` operations, which validate nothing.
 */
export class MaterialAssignable {
  private material: Material = null;
  private materialList: MaterialInterface[] = [];
  private temporaryMaterial: Material = null;
  private temporaryMaterialList: Material[] = [];

  /** The callback is called after every step. */
  constructor(private readonly onSigMaterialChange?: () => void) {}

  getActiveMaterial(canBeTemporary = true): Material {
    return (canBeTemporary ? this.temporaryMaterial : null) ?? this.material;
  }

  getMaterialList(): MaterialInterface[] {
    return [...this.materialList];
  }

  getTemporaryMaterialList(): Material[] {
    return [...this.temporaryMaterialList];
  }

  hasMaterialInList(material: Material): boolean {
    return this.indexOf(material) >= 0;
  }

  hasMaterialInTemporaryList(material: Material): boolean {
    return this.temporaryMaterialList.includes(material);
  }

  /** The next material, the first one after the last, and also the first one after an unlisted material. */
  getNextMaterialInList(material: Material): Material {
    return this.materialList[this.indexOf(material) + 1] ?? this.materialList[0] ?? null;
  }

  /** Stops showing a temporary material that isn't in the new list. */
  setTemporaryMaterialList(materials: readonly Material[] = []): void {
    if (!materials.includes(this.temporaryMaterial)) this.temporaryMaterial = null;
    this.temporaryMaterialList = [...materials];
  }

  addTemporaryMaterialsToList(materials: readonly Material[] = []): void {
    for (const material of materials) {
      if (material && !this.hasMaterialInTemporaryList(material)) this.temporaryMaterialList.push(material);
    }
  }

  setActiveMaterial(undoredo: Recorder, material: Material): void {
    const active = this.getActiveMaterial();
    if (!material || material === active) return;
    if (!this.hasMaterialInList(material) && !this.hasMaterialInTemporaryList(material)) return;
    const step = this.atomicSetActiveMaterial;
    runStep(undoredo, new Command(this, step, [material], step, [active]));
  }

  /** Without an index the material is appended. */
  addMaterialToList(undoredo: Recorder, material: Material, materialToInsertBefore: Material = null): void {
    if (!material || this.hasMaterialInList(material)) return;
    if (materialToInsertBefore && !this.hasMaterialInList(materialToInsertBefore)) return;
    const { atomicAddMaterialToList: add, atomicRemoveMaterialFromList: remove } = this;
    runStep(undoredo, new Command(this, add, [material, materialToInsertBefore], remove, [material]));
  }

  /** The last material stays. */
  removeMaterialFromList(undoredo: Recorder, material: Material): void {
    if (!material || this.materialList.length === 1 || !this.hasMaterialInList(material)) return;
    const successor = this.materialList[this.indexOf(material) + 1] ?? null;
    const active = this.material;
    const restore = () => {
      this.material = active;
      this.atomicAddMaterialToList(material, successor);
    };
    runEdit(undoredo, () => this.atomicRemoveMaterialFromList(material), restore);
  }

  /** Doesn't check whether the new material is listed already. */
  replaceMaterialInList(undoredo: Recorder, newMaterial: Material, oldMaterial: Material): void {
    if (!newMaterial || !oldMaterial || newMaterial === oldMaterial) return;
    if (!this.hasMaterialInList(oldMaterial)) return;
    const step = this.atomicReplaceMaterialInList;
    runStep(undoredo, new Command(this, step, [oldMaterial, newMaterial], step, [newMaterial, oldMaterial]));
  }

  /** Moving the active material makes the first of the others active. */
  reorderMaterialList(
    undoredo: Recorder,
    materialToChange: Material,
    materialToInsertBefore: Material,
  ): void {
    if (materialToChange === materialToInsertBefore) return;
    if (!this.hasMaterialInList(materialToChange) || !this.hasMaterialInList(materialToInsertBefore)) return;
    this.removeMaterialFromList(undoredo, materialToChange);
    this.addMaterialToList(undoredo, materialToChange, materialToInsertBefore);
  }

  /** A material that isn't listed is shown as the temporary one; null stops showing it. */
  atomicSetActiveMaterial(material: Material): void {
    if (this.hasMaterialInList(material)) {
      this.temporaryMaterial = null;
      this.material = material;
    } else {
      this.temporaryMaterial = material;
    }
    this.onSigMaterialChange?.();
  }

  atomicAddMaterialToList(material: MaterialInterface, materialToInsertBefore: Material): void {
    const index = this.indexOf(materialToInsertBefore);
    this.materialList.splice(index < 0 ? this.materialList.length : index, 0, material);
    this.onSigMaterialChange?.();
  }

  atomicRemoveMaterialFromList(material: MaterialInterface): void {
    const index = this.indexOf(material);
    if (index >= 0) this.materialList.splice(index, 1);
    if (this.material === material) this.material = this.materialList[0] ?? null;
    this.onSigMaterialChange?.();
  }

  atomicReplaceMaterialInList(oldMaterial: MaterialInterface, newMaterial: MaterialInterface): void {
    const index = this.indexOf(oldMaterial);
    if (index >= 0) this.materialList[index] = newMaterial;
    if (this.material === oldMaterial) this.material = newMaterial;
    this.onSigMaterialChange?.();
  }

  private indexOf(material: Material): number {
    return this.materialList.indexOf(material as MaterialInterface);
  }
}
