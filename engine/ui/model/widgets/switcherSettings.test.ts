/*
 * Checks the rules that switcher settings keep, both directly and through the widgets that own
 * them. Each recorder collects what was emitted, and reading it starts afresh, so an expected list
 * covers only the steps since the last read. That makes the order of statements part of each test:
 * a bare read drops the noise of the setup. The first two tests work on settings alone, the next
 * two follow image slots through copying, replacement, undo and redo, and the last one checks
 * which objects a widget accepts as its reference.
 */
import { expect, it } from "vitest";
import { LibraryObject } from "../../../core/model/libraryObject";
import { recordChanges } from "../../../core/testing/recordChanges";
import { UndoRedo } from "../../../core/undoRedo";
import { ObjectSwitcher } from "../../../scene/groups/objectSwitcher";
import { PluginSelection } from "../../../scene/selection/pluginSelection";
import { TestObject } from "../../../scene/testing/testObjects";
import { TextureConfig } from "../../../textures/settings/textureConfig";
import { TestTexture } from "../../../textures/testing/testTexture";
import { QeltFont } from "../qeltFont";
import { recordElementChanges } from "../testing/testElements";
import { MaterialSwitcherData, MaterialSwitcherDataSettings } from "./materialSwitcherData";
import { ObjectSwitcherData, ObjectSwitcherDataSettings } from "./objectSwitcherData";

it("has no background while it shows swatches", () => {
  const settings = new MaterialSwitcherDataSettings();
  const read = () => [settings.background, settings.backgroundEnabled, settings.backgroundHoverEnabled];
  const takeChanges = recordChanges(settings.sigChange);
  // These settings start as swatches, so all three setters drop their values instead of storing
  // them for later. That is why the enabled background is back in the next step, once the style is
  // a list.
  Object.assign(settings, { background: "#252525", backgroundEnabled: false, backgroundHoverEnabled: true });
  // The flag is stored without emitting, so the list of changes stays empty. Its getter also asks
  // for the swatch style and reads false after the switch.
  settings.swatchesNeedUpdate = true;
  expect([read(), settings.swatchesNeedUpdate, takeChanges()]).toEqual([["#ffffff", false, false], true, []]);
  settings.style = "SELECT";
  expect([read(), settings.swatchesNeedUpdate]).toEqual([["#ffffff", true, false], false]);
  settings.background = "#252525";
  // The two changes are the style and the colour, which is accepted now.
  expect([settings.background, takeChanges().length]).toEqual(["#252525", 2]);

  const [first, second] = [new MaterialSwitcherDataSettings(), new MaterialSwitcherDataSettings()];
  expect(first.equals(second)).toBe(false);
  second.copy(first);
  // Equality depends on the side it is asked from: the copy equals its source, but not the other
  // way round.
  expect([second.equals(first), first.equals(second)]).toEqual([true, false]);
});

it("follows the images of its swatches", () => {
  const settings = new ObjectSwitcherDataSettings();
  const [a, b] = [new TestObject(), new TestObject()];
  const [first, second] = [new TextureConfig(), new TextureConfig()];
  const texture = new TestTexture();
  const takeChanges = recordChanges(settings.sigChange);
  settings.setPreviewConfig(a, first);
  settings.setPreviewConfig(a, second);
  settings.setPreviewConfig(b, null);
  // Only the first call counts. The second finds a slot for the object and may not replace it, and
  // the third has no slot to give.
  expect([takeChanges(), settings.getPreviewConfig(a)]).toEqual([[settings], first]);
  settings.setPreviewConfig(b, second);
  first.texture = texture;
  second.texture = texture;
  // One change comes from the new slot and one from each image that is set. The shared image is
  // listed once, and none counts as used while the style is a list.
  expect([takeChanges().length, settings.getTextures(), settings.getUsedTextures()]).toEqual([
    3,
    [texture],
    [],
  ]);
  texture.textureChanged();
  expect(takeChanges()).toEqual([]);
  texture.resolution = 512;
  // Two slots hold this image, yet there is one change, because the settings connect to each
  // distinct image once.
  expect(takeChanges()).toEqual([settings]);
  settings.style = "SWATCH";
  expect(settings.getUsedTextures()).toEqual([texture]);

  // Drops the change of the style.
  takeChanges();
  const third = new TextureConfig();
  settings.setPreviewConfig(a, third, true);
  expect([settings.removePreviewConfig(b), settings.removePreviewConfig(b)]).toEqual([true, false]);
  // Both slots have left the settings, one replaced and one removed, so these changes go
  // unnoticed. The two that are counted come from the replacement and the first removal.
  first.texture = null;
  second.texture = null;
  expect(takeChanges().length).toBe(2);
  // Must come before the old image changes: images are compared with the slots only when a
  // followed slot gets another one. This step emits the single change and lets go of the old
  // image.
  third.texture = new TestTexture();
  texture.resolution = 256;
  expect([takeChanges(), settings.getPreviewConfigById(a.getDatabaseId())]).toEqual([[settings], third]);
});

it("copies images and all else, and emits for another font", () => {
  const widget = new ObjectSwitcherData();
  const [a, b] = [new TestObject(), new TestObject()];
  const other = widget.getSettings();
  const config = new TextureConfig();
  other.setPreviewConfig(b, config);
  other.setPreviewConfig(a, new TextureConfig());
  const takeChanges = recordElementChanges(widget);
  widget.setSettings(other);
  // The copy keeps the order in which slots were added, not that in which the objects were made.
  expect([...widget.settings.getPreviewConfigMap().keys()]).toEqual([b, a]);
  config.texture = new TestTexture(); // shared, but not followed by the copy
  widget.setSettings(other);
  other.swatchPreserveAspectRatio = false;
  widget.setSettings(other);
  other.font = new QeltFont("a.woff");
  widget.setSettings(other);
  // Four calls give three entries. The second call changes nothing, since both sides hold the same
  // slot and so see the same new image.
  expect(takeChanges()).toEqual([
    ["SETTINGS", ""],
    ["SETTINGS", ""],
    ["SETTINGS_BINARY", "binary"],
  ]);
  expect(widget.settings.swatchPreserveAspectRatio).toBe(false);
});

it("keeps a variant's image for what takes its place, with undo", () => {
  const widget = new ObjectSwitcherData();
  const { settings } = widget;
  const [a, b, c, d] = Array.from({ length: 4 }, () => new TestObject());
  const config = new TextureConfig();
  settings.setPreviewConfig(a, config);
  for (const variant of [b, c]) settings.setPreviewConfig(variant, new TextureConfig());
  const readKeys = () => [...settings.getPreviewConfigMap().keys()];
  const takeChanges = recordElementChanges(widget);
  const undoredo = new UndoRedo();
  settings.style = "SWATCH";
  takeChanges();

  // The target has a slot of its own, which gives way to the one that moves in.
  widget.replaceObjectReference(a, c, undoredo);
  undoredo.endBlock();
  expect([readKeys(), settings.getPreviewConfig(c), settings.swatchesNeedUpdate]).toEqual([
    [b, c],
    config,
    true,
  ]);
  undoredo.undo();
  expect([readKeys(), settings.getPreviewConfig(a)]).toEqual([[a, b, c], config]);
  // Undo has to bring back the target's former slot too, not just return the moved one.
  expect(settings.getPreviewConfig(c)).not.toBe(config);
  // Moving a slot to another object is announced as a change of reference only, without one of the
  // settings.
  expect(takeChanges()).toEqual([
    ["OBJECT_REFERENCE", { old: a, new: c }],
    ["OBJECT_REFERENCE", { old: c, new: a }],
  ]);

  widget.replaceObjectReference(a, null, undoredo);
  undoredo.endBlock();
  expect(readKeys()).toEqual([b, c]);
  settings.swatchesNeedUpdate = false;
  // Adds a slot at the end, so undo must both replace it and restore the first place.
  settings.setPreviewConfig(a, new TextureConfig()); // as for any variant that joins the scene
  undoredo.undo();
  expect([readKeys(), settings.getPreviewConfig(a), settings.swatchesNeedUpdate]).toEqual([
    [a, b, c],
    config,
    true,
  ]);
  // The first pair comes from the removal, the single entry from the slot added in between, and
  // the last pair from undo.
  expect(takeChanges()).toEqual([
    "SETTINGS",
    ["OBJECT_REFERENCE", { old: a, new: null }],
    "SETTINGS",
    "SETTINGS",
    ["OBJECT_REFERENCE", { old: null, new: a }],
  ]);
  // Shows that the restored slot is followed again.
  config.texture = new TestTexture();
  expect(takeChanges()).toEqual(["SETTINGS"]);
  undoredo.redo();
  expect(readKeys()).toEqual([b, c]);

  // The replaced object has no slot, so the other one keeps its own.
  widget.replaceObjectReference(d, c);
  expect(readKeys()).toEqual([b, c]);
});

/** What a reference becomes when it is set to each of the objects in turn. */
function setReferences(widget: MaterialSwitcherData | ObjectSwitcherData, objects: LibraryObject[]) {
  // The widget is the same throughout, so each result depends on the object before it.
  return objects.map((object) => {
    const isChanged = widget.setReferenceObject(object);
    return [isChanged, widget.getReferenceObject()];
  });
}

it("refers only to what offers a choice", () => {
  const mesh = new TestObject();
  const switcher = new ObjectSwitcher();
  const helper = new TestObject();
  helper.canHaveMaterial = () => false;
  const selection = new PluginSelection();
  const objects = [mesh, switcher, switcher, helper, selection, new LibraryObject()];
  // A refused object clears the reference. This counts as a change only if there was one, as with
  // the helper after the switcher.
  expect(setReferences(new ObjectSwitcherData(), objects)).toEqual([
    [false, null],
    [true, switcher],
    [false, switcher],
    [true, null],
    [false, null],
    [false, null],
  ]);
  // Here a mesh and a selection are accepted as well, while an object that can't have a material
  // still clears the reference.
  expect(setReferences(new MaterialSwitcherData(), objects)).toEqual([
    [true, mesh],
    [true, switcher],
    [false, switcher],
    [true, null],
    [true, selection],
    [true, null],
  ]);
});
