/*
 * Checks what the two change trackers hear and what they then count as unsaved. The usual pattern
 * is to bind some items, call `resetAll` with their ids to start from a saved state, make one
 * change, and ask which nodes need saving. `DefaultChangesTracker` is tested through its signals,
 * `ChangesTracker` through its dirty state. The library tests use a scene with items of every
 * kind, to cover the wiring between library and tracker.
 */
import { expect, it, vi } from "vitest";
import type { QeltEvent } from "../../core/model/qeltEvent";
import { DataSet } from "../../expressions/dataSet";
import { Variable } from "../../expressions/variable";
import { ITEM_KIND_NAMES, ITEM_KINDS } from "../../library/itemKinds";
import { RendererSettings } from "../../library/settings/rendererSettings";
import { EmptyObject } from "../../scene/groups/emptyObject";
import { PluginChangeType } from "../../scene/plugin/pluginEnums";
import { TextureChangeType } from "../../textures/qeltTexture";
import { buildEveryKind, makeMaterial, makeTexture } from "../testing/everyKind";
import { ChangesTracker } from "./changesTracker";
import { DefaultChangesTracker } from "./defaultChangesTracker";

/**
 * The names serve as ids too, which is why later tests can ask for "root" or "a". The order of the
 * children counts: a stands before b.
 */
function makeTree() {
  const [root, a, b] = ["root", "a", "b"].map((name) => new EmptyObject(name, name));
  root.setChild(a);
  root.setChild(b);
  return { root, a, b };
}

it("reports the new members of a tree with their places, and each member of a removed one", () => {
  const { root, a, b } = makeTree();
  const tracker = new DefaultChangesTracker();
  // Bound before anyone listens, b is already known when its root is bound, so no ADD is expected
  // for it.
  tracker.bindLibraryObject(b, []);
  const [reported, onRoot] = [vi.fn(), vi.fn()];
  tracker.sigLibraryObjectChange.connect(({ self, type, data }) => reported(type, self.name, data));
  tracker.bindLibraryObject(root, [root]);
  root.sigChange.connect(({ self }) => onRoot(self.name));
  tracker.unbindLibraryObject(root);
  // Comes after unbinding, so neither expected list may contain it.
  a.setName("unheard");
  expect(reported.mock.calls).toEqual([
    ["ADD", "root", { insertUnder: null, insertBefore: null }],
    ["ADD", "a", { insertUnder: root, insertBefore: b }],
    ...["root", "a", "b"].map((name) => ["REMOVE", name, undefined]),
  ]);
  expect(onRoot.mock.calls.flat()).toEqual(["root", "a", "b"]);
});

// Each row holds a change to a, the nodes it should make dirty, and whether a's geometry is among
// that. A change that counts also marks the parent, though only a is bound, but not the sibling b.
it.each([
  [PluginChangeType.COMMENT_ADD, undefined, [], false],
  [PluginChangeType.APPEARANCE, undefined, [], false],
  [PluginChangeType.GEOMETRY, { internalPackingFlip: true }, [], false],
  [PluginChangeType.NAME, undefined, ["root", "a"], false],
  [PluginChangeType.GEOMETRY, undefined, ["root", "a"], true],
])("knows what a %s change (%j) makes dirty", (type, data, dirty, isGeometryDirty) => {
  const { root, a } = makeTree();
  const tracker = new ChangesTracker();
  const libraryObjectIds = ["root", "a", "b"];
  tracker.bindLibraryObject(a, []);
  tracker.resetAll({ libraryObjectIds });
  // A copy from before the change, which must stay clean afterwards; it would not if the copy
  // shared its state with the tracker.
  const before = tracker.clone();
  root.getChildren()[0].emitChange(type, data);
  // The method is passed without its object, so it has to work when detached from the tracker.
  expect(libraryObjectIds.filter(tracker.shouldSaveModelNode)).toEqual(dirty);
  expect([tracker.getShouldSave(), tracker.isNodeGeometryDirty("a")]).toEqual([
    dirty.length > 0,
    isGeometryDirty,
  ]);
  expect(before.hasAnyDirtyLiveNodes({ libraryObjectIds })).toBe(false);
});

it("follows a texture while a material or the background has it, also through a pause", () => {
  const texture = makeTexture("oak");
  const [first, second] = [makeMaterial("first", texture), makeMaterial("second")];
  const settings = new RendererSettings();
  const tracker = new ChangesTracker();
  // Resets first, since an earlier mark would otherwise count as a new one, then reports a change
  // of the texture's data and asks whether it arrived.
  const isFollowed = () => {
    tracker.resetAll({ textureIds: [texture.databaseId] });
    texture.sigChange.emit({ self: texture, type: TextureChangeType.BINARY });
    return tracker.isTextureBinaryDirty(texture.databaseId);
  };
  tracker.bindMaterial(first);
  tracker.bindMaterial(second);
  tracker.bindRendererSettings(settings);
  tracker.pauseListening();
  // Assigned during the pause, when even the first material's texture is not followed. After the
  // pause the tracker must have caught up with this.
  second.colorConfig.texture = texture;
  expect(isFollowed()).toBe(false);
  tracker.unpauseListening();
  // Leaves the second material as the only holder, so the texture is followed only if the
  // assignment made in the pause was noticed.
  tracker.unbindMaterial(first);
  expect(isFollowed()).toBe(true);
  // The background takes over before the material lets go. The texture must stay followed until
  // its last holder is gone.
  settings.background.imageOptions.image = texture;
  second.colorConfig.texture = null;
  expect(isFollowed()).toBe(true);
  settings.background.imageOptions.image = null;
  expect(isFollowed()).toBe(false);
});

it("takes a variable's input for a change, but not its value", () => {
  const variable = new Variable({ name: "x", input: "1" });
  const [tracker, signals, listener] = [new ChangesTracker(), new DefaultChangesTracker(), vi.fn()];
  // Inside the loop `listener` means a tracker; the mock of the same name is connected on the next
  // line.
  for (const listener of [tracker, signals]) listener.bindVariable(variable);
  signals.sigExpressionRefChange.connect(listener);
  tracker.resetAll({ variableIds: [variable.databaseId] });
  variable.interpret();
  // Interpreting the variable sends one signal, yet leaves nothing to save.
  expect([tracker.getShouldSave(), listener.mock.calls.length]).toEqual([false, 1]);
  variable.input = "2";
  expect(tracker.shouldSaveVariableNode(variable.databaseId)).toBe(true);
});

it("saves a table again when it was edited or linked, but not when its link was read", () => {
  const [own, linked] = [new DataSet(), new DataSet([], 0, "linked", "https://tables.example/a.csv")];
  const tracker = new ChangesTracker();
  for (const dataSet of [own, linked]) tracker.bindDataSet(dataSet);
  tracker.resetAll({ dataSetIds: [own.databaseId, linked.databaseId] });
  // For a linked table, new data is only what was read from the link, so it does not count as an
  // edit. The same call on the table without a link does.
  linked.setData([["a"]], 1);
  expect(tracker.getShouldSave()).toBe(false);
  own.setData([["a"]], 1);
  expect(tracker.shouldSaveDataSetNode(own.databaseId)).toBe(true);
  linked.setLink("https://tables.example/b.csv");
  // Reading the new link's data must not clear the mark that `setLink` made.
  linked.setData([["b"]], 1);
  expect(tracker.shouldSaveDataSetNode(linked.databaseId)).toBe(true);
});

it("saves the changed items of every kind again, and no others", () => {
  const { library } = buildEveryKind();
  const tracker = new ChangesTracker();
  library.connectChangesTracker(tracker);
  // Kinds without signals cannot report a change and are left out.
  const kinds = ITEM_KIND_NAMES.filter((kind) => ITEM_KINDS[kind].getSignals);
  const items = kinds.map((kind) => [kind, ITEM_KINDS[kind].getCollection(library).getAll()[0]] as const);
  // Builds the field names that `resetAll` takes: a kind spelled "DataSet" would give
  // "dataSetIds".
  const lists = items.map(([kind, { databaseId }]) => [
    `${kind[0].toLowerCase()}${kind.slice(1)}Ids`,
    [databaseId],
  ]);
  for (const [changed, item] of items) {
    // Starts each round clean, so that the item changed before does not show up again.
    tracker.resetAll(Object.fromEntries(lists));
    (item as QeltEvent).sigChange.emit({ self: item, type: "NAME" } as never);
    const saved = items.filter(([kind, { databaseId }]) => tracker[`shouldSave${kind}Node`](databaseId));
    expect(saved.map(([kind]) => kind)).toEqual([changed]);
  }
});

it("hears of the content of a scene in one order", () => {
  const heard: (string | symbol)[] = [];
  const get = (_: object, name: string | symbol) => () => void (name !== heard.at(-1) && heard.push(name));
  buildEveryKind().library.connectChangesTracker(new Proxy<DefaultChangesTracker>({} as never, { get }));
  // A kind appears twice when another comes between, as with the objects and materials that the
  // ground plane brings.
  expect(heard).toEqual([
    "bindLibraryObject",
    "bindAnimation",
    "bindInteraction",
    "bindPluginSelection",
    "bindTransformationState",
    "bindMaterial",
    "bindTexture",
    "bindUserInterface",
    "bindGeometryUV1Data",
    "bindLibraryObject", // the ground plane
    "bindMaterial",
    "bindRendererSettings",
    "bindQeltEvent",
    "bindVariable",
    "bindDataSet",
  ]);
});

it("can be told that some nodes, or all, need saving", () => {
  const [tracker, libraryObjectIds] = [new ChangesTracker(), ["a", "b"]];
  const read = () => [tracker.getShouldSave(), libraryObjectIds.filter(tracker.shouldSaveModelNode)];
  tracker.resetAll({ libraryObjectIds });
  // An empty list must not make the project as a whole count as changed.
  tracker.markNodesDirty([]);
  expect(read()).toEqual([false, []]);
  tracker.markNodesDirty(["b"]);
  expect(read()).toEqual([true, ["b"]]);
  tracker.markAllDirty();
  expect(read()).toEqual([true, ["a", "b"]]);
});
