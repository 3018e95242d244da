/*
 * Lets a widget refer to an object switcher and keeps its preview slots in step when a variant is
 * replaced or removed. `replaceObjectReference` wraps the change in a command whose two directions
 * are `replaceVariant` and `restoreVariant`. Each marks the swatches as outdated, changes the
 * slots in the settings and then emits the pair of objects.
 */
import type { LibraryObject } from "../../../core/model/libraryObject";
import { storeFields } from "../../../core/settings/fields";
import { Command, runStep, type UndoRedo } from "../../../core/undoRedo";
import { ObjectSwitcher } from "../../../scene/groups/objectSwitcher";
import type { TextureConfig } from "../../../textures/settings/textureConfig";
import { UserInterface } from "../userInterface";
import { DIMENSION_TYPE, UIChangeType, userInterfaceObjects } from "../vocabulary";
import { SwitcherSettings } from "./switcherSettings";

export class ObjectSwitcherDataSettings extends SwitcherSettings {
  constructor() {
    super();
    storeFields<ObjectSwitcherDataSettings>(this, {
      heightType: DIMENSION_TYPE.FIXED,
      backgroundHoverEnabled: true,
    });
  }

  /** Moves the slot of an object to another, or drops it when there is none. A moved slot becomes the last one. */
  replacePreviewConfigObject(oldObject: LibraryObject, newObject: LibraryObject | null): void {
    const configs = this.getPreviewConfigMap();
    const config = configs.get(oldObject);
    // An object without a slot changes nothing, even if `newObject` has one.
    if (!config) return;
    if (newObject === null) {
      this.removePreviewConfig(oldObject);
      return;
    }
    configs.delete(oldObject);
    // A map keeps the place of a key that it already has, so `newObject` is removed before it is
    // set. With slots A, B, C, replacing A by B gives C, B, where B now holds the configuration of
    // A; the former one of B is dropped.
    configs.delete(newObject);
    this.copyPreviewConfigMap(configs.set(newObject, config));
  }

  /** Undoes `replacePreviewConfigObject`, given the slots of before. */
  restorePreviewConfigObject(
    oldObject: LibraryObject,
    newObject: LibraryObject | null,
    formerConfigs: ReadonlyMap<LibraryObject, TextureConfig>,
  ): void {
    // A removed slot is put back on its own first; copying the whole map afterwards also brings
    // back the former order.
    if (newObject === null) this.setPreviewConfig(oldObject, formerConfigs.get(oldObject), true);
    this.copyPreviewConfigMap(formerConfigs);
  }
}

/** Chooses the variant that an object switcher of the scene shows. */
export class ObjectSwitcherData extends UserInterface<ObjectSwitcherDataSettings> {
  readonly type = userInterfaceObjects.OBJECT_SWITCHER_DATA;

  constructor(
    settings = new ObjectSwitcherDataSettings(),
    name = "Variants",
    databaseId?: string | null,
    instanceId?: string | null,
  ) {
    super(databaseId, name, settings, instanceId);
  }

  override canHaveReferenceObject(): boolean {
    return true;
  }

  /** Anything but an object switcher clears the reference. */
  override setReferenceObject(object: LibraryObject | null, undoredo?: UndoRedo | null): boolean {
    return super.setReferenceObject(object instanceof ObjectSwitcher ? object : null, undoredo);
  }

  /** Updates the slots when a variant is replaced by another object or removed. */
  replaceObjectReference(
    oldObject: LibraryObject,
    newObject: LibraryObject | null,
    undoredo?: UndoRedo | null,
  ): void {
    // Read before the command runs, as undoing needs the slots from before the change.
    const configs = this.settings.getPreviewConfigMap();
    // Taken off the instance without binding; the command gets `this` as its first argument for
    // the calls.
    const { replaceVariant, restoreVariant } = this;
    runStep(
      undoredo,
      new Command(this, replaceVariant, [oldObject, newObject], restoreVariant, [
        oldObject,
        newObject,
        configs,
      ]),
    );
  }

  private replaceVariant(oldObject: LibraryObject, newObject: LibraryObject | null): void {
    this.settings.swatchesNeedUpdate = true;
    this.settings.replacePreviewConfigObject(oldObject, newObject);
    // `new` is null when the variant was removed.
    this.emit({ type: UIChangeType.OBJECT_REFERENCE, data: { old: oldObject, new: newObject } });
  }

  private restoreVariant(
    oldObject: LibraryObject,
    newObject: LibraryObject | null,
    formerConfigs: ReadonlyMap<LibraryObject, TextureConfig>,
  ): void {
    this.settings.swatchesNeedUpdate = true;
    this.settings.restorePreviewConfigObject(oldObject, newObject, formerConfigs);
    // The pair is swapped, since undoing leads from `newObject` back to `oldObject`. After an
    // undone removal `old` is null, so listeners have to accept null on either side.
    this.emit({ type: UIChangeType.OBJECT_REFERENCE, data: { old: newObject, new: oldObject } });
  }
}
