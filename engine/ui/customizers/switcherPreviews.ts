/*
 * Keeps the preview maps of switcher widgets in step with the materials and variants that can be
 * chosen. Public methods collect entries of settings, choice and slot, and pass them to add or
 * remove, which make the change through runEdit together with its reverse. Single additions and
 * removals take effect at once, while changes to materials set a flag that flush turns into one
 * full comparison.
 */
import type { LibraryObject } from "../../core/model/libraryObject";
import { type Recorder, runEdit } from "../../core/undoRedo";
import type { UserInterfaceLibrary } from "../../library/collections/userInterfaceLibrary";
import type { MaterialInterface } from "../../materials/materialInterface";
import { ObjectSwitcher } from "../../scene/groups/objectSwitcher";
import type { Plugin } from "../../scene/plugin/plugin";
import { TextureConfig } from "../../textures/settings/textureConfig";
import { MaterialSwitcherData } from "../model/widgets/materialSwitcherData";
import { ObjectSwitcherData } from "../model/widgets/objectSwitcherData";
import { SwitcherSettings } from "../model/widgets/switcherSettings";
import { getMaterialHolders } from "./widgets/switcherChoices";

/**
 * The slot is part of the entry so that a removal can be undone with the same object, including
 * its image.
 */
type Entry = readonly [settings: SwitcherSettings, choice: LibraryObject, slot: TextureConfig];

/** Keeps a preview slot in every switcher widget for each of its choices. The images of authors are never replaced. */
export class SwitcherPreviews {
  private areMaterialsStale = false;

  constructor(
    private readonly uiLibrary: UserInterfaceLibrary,
    private readonly undoRedo: Recorder,
  ) {}

  getMaterialSwitchers(): MaterialSwitcherData[] {
    return this.uiLibrary.getAllRecursive().filter((element) => element instanceof MaterialSwitcherData);
  }

  /** Every material switcher gets the entry, whatever it refers to. */
  addMaterialSwitcherPreview(material: MaterialInterface, slot = new TextureConfig()): void {
    // One slot object is shared by all the switchers that don't have the material yet.
    this.add(this.getMaterialSwitchers().map(({ settings }) => [settings, material, slot]));
  }

  addObjSwitcherPreview(object: Plugin, slot = new TextureConfig()): void {
    // Only a variant, a direct child of an object switcher, can be a choice.
    if (!(object.parent instanceof ObjectSwitcher)) return;
    const widgets = this.uiLibrary
      .getAllRecursive()
      .filter((element) => element instanceof ObjectSwitcherData);
    const drivers = widgets.filter((widget) => widget.getReferenceObject() === object.parent);
    this.add(drivers.map(({ settings }) => [settings, object, slot]));
  }

  removeObjSwitcherPreview(object: Plugin): void {
    // Searches the settings of all switchers instead of going by the object's parent, so it also
    // finds entries of an object that has already left its switcher.
    const entries = this.uiLibrary.getAllRecursive().flatMap(({ settings }): Entry[] => {
      const slot = settings instanceof SwitcherSettings && settings.getPreviewConfig(object);
      return slot ? [[settings, object, slot]] : [];
    });
    this.remove(entries);
  }

  /**
   * The children get entries only if the object is itself an object switcher; for others, the
   * inner call returns early.
   */
  addAllMsPreviewOfRefObject(object: Plugin): void {
    for (const material of getOfferedMaterials(object)) this.addMaterialSwitcherPreview(material);
    for (const child of object.children) this.addObjSwitcherPreview(child);
  }

  /** Gives every material switcher the entries of its objects' materials, and no others. */
  updateAllMatSwitchers(): void {
    // Cleared before the work, so that an invalidation in the middle of it is not lost.
    this.areMaterialsStale = false;
    for (const element of this.getMaterialSwitchers()) {
      const { settings } = element;
      const offered = getOfferedMaterials(element.getReferenceObject());
      // Both differences are taken before either edit. With entries for A and B and an offer of B
      // and C, C is added, A is removed, and B keeps its slot.
      const missing = [...offered].filter((material) => !settings.getPreviewConfig(material));
      const stale = [...settings.getPreviewConfigMap()].filter(
        ([key]) => !offered.has(key as MaterialInterface),
      );
      this.add(missing.map((material) => [settings, material, new TextureConfig()]));
      this.remove(stale.map(([material, slot]) => [settings, material, slot]));
    }
  }

  /** A load changes thousands of materials, so the update waits for `flush`, unless it belongs to an undo step. */
  invalidateMaterials(): void {
    this.areMaterialsStale = true;
    if (this.undoRedo) this.flush();
  }

  flush(): void {
    // Without a change since the last update, this costs nothing, and many changes in a row lead
    // to a single update.
    if (this.areMaterialsStale) this.updateAllMatSwitchers();
  }

  private add(entries: readonly Entry[]): void {
    // Entries that exist are dropped before the edit is made. Otherwise they would lose their
    // slot, and an undo would remove entries that this edit never added.
    const missing = entries.filter(([settings, choice]) => !settings.getPreviewConfig(choice));
    if (missing.length > 0)
      runEdit(
        this.undoRedo,
        () => setEntries(missing),
        () => removeEntries(missing),
      );
  }

  private remove(entries: readonly Entry[]): void {
    if (entries.length > 0)
      runEdit(
        this.undoRedo,
        () => removeEntries(entries),
        () => setEntries(entries),
      );
  }
}

/**
 * A material that several holders share is offered once.
 */
function getOfferedMaterials(reference: LibraryObject | null): Set<MaterialInterface> {
  return new Set(getMaterialHolders(reference).flatMap((object) => object.getMaterialList()));
}

function setEntries(entries: readonly Entry[]): void {
  for (const [settings, choice, slot] of entries) settings.setPreviewConfig(choice, slot);
}

function removeEntries(entries: readonly Entry[]): void {
  for (const [settings, choice] of entries) settings.removePreviewConfig(choice);
}
