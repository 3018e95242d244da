/*
 * Tests saving, loading and identifying the state of a whole scene, mostly on a small chair
 * project that is built anew for each copy. Since copies get the same names and instance ids, a
 * state saved from one can be loaded into another and compared as text. Several expectations
 * compare exact JSON or hashes, so the order of keys and records counts as part of the behaviour.
 * Other tests fix how changes are resolved, what returns to the base state, and how uploaded
 * images are told apart.
 */
import { createHash } from "node:crypto";
import { afterEach, describe, expect, it, vi } from "vitest";
import { Vector3 } from "../../core/math";
import { Variable } from "../../expressions/variable";
import { Animation } from "../../interactions/animation/animation";
import { TransformationState } from "../../interactions/transitions/transformationState";
import { makeMaterial, makeTexture } from "../../loading/testing/everyKind";
import { Camera } from "../../scene/cameras/camera";
import { PluginSelection } from "../../scene/selection/pluginSelection";
import { Customizer } from "../../ui/model/widgets/customizer";
import { DYNAMIC_STATE } from "../settings/viewerSettings";
import { at, group, material, mesh, plugin, switcher, TestScene } from "../testing/testScene";
import type { SceneConfiguration } from "./stateRecords";

// Spies on the console and the replaced location would otherwise carry over into the next test.
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

/** The same project on every call: its instance ids are its names in lower case. */
function openChair() {
  // Wood, the first child of Legs, is shown at the start, and Seat wears Red, the first of its two
  // materials. Metal is the hidden variant that several tests rely on.
  const [oak, steel, red, blue] = ["Oak", "Steel", "Red", "Blue"].map(material);
  const [wood, metal, seat] = [mesh("Wood", oak), mesh("Metal", steel), mesh("Seat", red, blue)];
  const [legs, cushion, camera] = [switcher("Legs", wood, metal), at(1, group("Cushion")), new Camera()];
  const [raised, spin, panel] = [
    new TransformationState("Raised"),
    new Animation("Spin"),
    new Customizer(undefined, "Panel"),
  ];
  const height = new Variable({ name: "height", input: "40" });
  const scene = new TestScene(legs, seat, cushion, camera);
  // The state is applied on top of an object's base pose: an object at x 3 ends at [3, 5, 0], not
  // at [0, 5, 0].
  raised.setPosition(new Vector3(0, 5, 0));
  // Position z runs from 0 at time 0 to 8 at time 2, so a pause at time 1 has to show 4.
  spin.setKeyframe(null, {
    plugin: seat,
    path: "position_z",
    time: 0,
    value: 0,
    interpolationType: "LINEAR",
  });
  spin.setKeyframe(null, { plugin: seat, path: "position_z", time: 2, value: 8 });
  scene.transformationStates.add(raised);
  scene.animations.add(spin);
  scene.uiLibrary.add(panel);
  scene.variableLibrary.add(height);
  // These interactions also decide what a saved state contains, since only targets of actions are
  // recorded: the visibility and pose of Cushion, the direction of Wood, and Panel.
  const actions = {
    hide: scene.onClick("VISIBILITY_HIDE", plugin(cushion)),
    raise: scene.onClick("TRANSFORMATION_STATE", plugin(cushion), {
      transformation: { type: "TRANSFORMATION_STATE", data: raised },
    }),
    look: scene.onClick("LOOK_AT", plugin(wood), { lookAtTarget: "Trigger" }, plugin(cushion)),
    open: scene.onClick(
      "VISIBILITY_SHOW",
      { type: "UI", data: panel },
      { relativeTo: { type: "SELF" } },
      plugin(seat),
    ),
  };
  // Equal ids in each copy allow lookups by id from one copy to another, and let the JSON of two
  // scenes be compared directly.
  for (const item of [
    ...scene.getAllRecursive(),
    ...scene.materials.getAll(),
    ...scene.interactions.getAll(),
    raised,
    spin,
    panel,
  ]) {
    item.instanceId = item.getName().toLowerCase();
  }
  // This has to come last, because the base state is what loading and resetting return to.
  scene.generateBaseStateMap();
  // Gives a list with one change, by names only, so that the lookup by name is tested as well.
  const choose = (object: string, active: string) => [{ object: { name: object }, active: { name: active } }];
  return { scene, choose, actions, legs, wood, seat, cushion, camera, spin, panel, height };
}

describe("configurator state", () => {
  // Legs shows Wood, so Metal must be absent. In each record both names come before both ids.
  it("writes the short form with a fixed order of keys, and leaves out hidden variants on request", () => {
    expect(JSON.stringify(openChair().scene.getCurrentConfigurationState(true))).toBe(
      '[{"variant":"Legs","active_object":"Wood","variant_instanceId":"legs","active_object_instanceId":"wood"},' +
        '{"object":"Wood","active_material":"Oak","object_instanceId":"wood","active_material_instanceId":"oak"},' +
        '{"object":"Seat","active_material":"Red","object_instanceId":"seat","active_material_instanceId":"red"}]',
    );
  });

  it("applies changes once, and skips those that name nothing", () => {
    const { scene, choose } = openChair();
    const listener = vi.fn();
    scene.sigConfiguratorStateChange.connect(listener);
    // The database id counts before the name and matches nothing, so the change must be skipped.
    // Were the name used instead, Seat would go back to Red and the expectation of Blue below
    // would fail.
    const wrongId = { object: { name: "Seat", databaseId: "other" }, active: { name: "Red" } };
    const changes = {
      osChanges: [...choose("Legs", "Metal"), ...choose("Legs", "Glass")],
      msChanges: [...choose("Seat", "Blue"), wrongId],
    };
    const state = scene.setCurrentConfigurationState(changes);
    // Legs is at index 0 and Seat at 3, with the records of Wood and Metal between them. This is
    // the full form, in which each name is followed by its id.
    expect(JSON.stringify([state[0], state[3]])).toBe(
      '[{"variant":"Legs","variant_instanceId":"legs","active_object":"Metal","active_object_instanceId":"metal"},' +
        '{"object":"Seat","object_instanceId":"seat","active_material":"Blue","active_material_instanceId":"blue"}]',
    );
    // The second call finds each choice already made, so the state is equal and the listener still
    // has its single call.
    expect(scene.setCurrentConfigurationState(changes)).toEqual(state);
    expect(listener).toHaveBeenCalledExactlyOnceWith(state);
    const url = new URL("https://shop.example/cart");
    scene.interactions.sigOpenLinkAppendParams.emit(url);
    // Wood is missing from the parameters because its variant is hidden by now.
    expect(url.search).toBe("?Legs=Metal&Metal=Steel&Seat=Blue");
  });

  it("lends an object the materials of its switcher and its selections, and no others", () => {
    const { scene, choose, wood, seat } = openChair();
    const wear = (name: string) => {
      scene.setCurrentConfigurationState({ msChanges: choose("Wood", name) });
      return wood.getActiveMaterial()?.getName();
    };
    // Steel belongs to Metal, the other variant of the same switcher, and may be borrowed. Blue
    // belongs to Seat, with which Wood has no tie yet, so that change is skipped and Steel stays.
    expect([wear("Steel"), wear("Blue")]).toEqual(["Steel", "Steel"]);
    // The selection holds the root parent of Wood and not Wood itself, so the material is found
    // only if selections are searched by ancestors too.
    scene.pluginSelections.add(new PluginSelection("Both", null, [wood.getRootParent(), seat]));
    // Wood now takes Blue, yet its own list still has the single entry Oak.
    expect([wear("Blue"), wood.getMaterialList().length]).toEqual(["Blue", 1]);
  });

  it("doesn't sweep the scene for each object that only shows another material", () => {
    const { scene, choose } = openChair();
    // Unused materials are cleared before the spy is set, so that only sweeps caused by the
    // changes are counted.
    scene.deleteUnusedMaterials();
    const sweep = vi.spyOn(scene.materialSweeper, "sweep");
    scene.setCurrentConfigurationState({
      msChanges: [...choose("Seat", "Blue"), ...choose("Wood", "Steel")],
    });
    expect(sweep).not.toHaveBeenCalled();
  });

  // A public page only loses its query. On the editor page the id becomes a short one: hexadecimal
  // 3e is 62, which is 10 in base 62, padded with zeros. On a local host the editor's address
  // stays, again without its query.
  it.each([
    ["https://app.example/p/abc?x=1", "https://app.example/p/abc"],
    [
      "https://app.example/kavrel/?model=00000000-0000-0000-0000-00000000003e",
      "https://app.example/p/0000000000000000000010",
    ],
    [
      "http://localhost:3000/kavrel/?model=00000000-0000-0000-0000-00000000003e",
      "http://localhost:3000/kavrel/",
    ],
  ])("links from %s to %s", (page, link) => {
    // A URL has the origin, hostname, pathname and search that the function reads, so it can take
    // the place of the page's location.
    vi.stubGlobal("location", new URL(page));
    expect(new TestScene().getProjectDirectLink()).toBe(link);
  });
});

describe("the base state", () => {
  it("restores formulas, and counts a later object with its current pose", () => {
    const { scene, cushion, height } = openChair();
    // The base state has to be generated again after this line, or the formula wouldn't belong to
    // it.
    cushion.setPositionComponent("height / 2", "position_y");
    scene.generateBaseStateMap();
    height.input = "10";
    cushion.setPosition(new Vector3(9, 9, 9));
    // The base pose keeps the formula and not its number: with height now 10, y is 10 / 2 = 5. The
    // move to 9, 9, 9 has no effect on it.
    expect(scene.getBaseTransformation(cushion)?.position.toVector3().toArray()).toEqual([1, 5, 0]);
    scene.resetToBaseState();
    expect([height.input, cushion.position.y.input]).toEqual(["40", "height / 2"]);

    // This object is added after the base state was made. It has no base transformation, but a
    // single base value is answered with the current one, here 3. A field that doesn't exist gives
    // null.
    const late = at(3, group("Late"));
    scene.add(late);
    expect([
      scene.getBaseTransformation(late),
      scene.getBaseValue(late, "position_x"),
      scene.getBaseValue(cushion, "other"),
    ]).toEqual([null, 3, null]);
    // With a duration of 0 the pose is reached at once. The state builds on the current position,
    // so x stays 3 and y becomes 5.
    scene.transformationStates.transform(late, scene.transformationStates.getAll()[0], 0, "LINEAR");
    expect(late.getPosition().toArray()).toEqual([3, 5, 0]);
  });

  it("resets only what a stopped animation drove", () => {
    const { scene, seat, spin } = openChair();
    scene.interactions.sigAnimationActionRequest.emit({ a: spin, action: "PLAY" });
    scene.animations.applyAnimations(1000);
    // The animation drives only z, so this x is a change from elsewhere and must survive the stop,
    // while z returns to 0.
    seat.setPositionComponent(6, "position_x");
    expect(seat.getPosition().z).toBeGreaterThan(0);
    scene.interactions.sigAnimationActionRequest.emit({ a: spin, action: "STOP" });
    expect(seat.getPosition().toArray()).toEqual([6, 0, 0]);
  });
});

describe("scene configurations", () => {
  it("keep an uploaded image that they list, and remove any other", () => {
    const print = material("Print");
    const scene = new TestScene(mesh("Shirt", print));
    const slots = { color: true, opacity: false, emission: false };
    scene.onClick("UPLOAD_IMAGE", { type: "MATERIAL", data: print }, slots);
    scene.generateBaseStateMap();
    const save = () => scene.getShareableProjectConfiguration(new Map());
    // The configuration is passed as a function and fetched after the upload. Passing save
    // therefore describes the scene with the new image, while a fixed configuration describes an
    // earlier one.
    const uploadAndLoad = (name: string, getConfiguration: () => SceneConfiguration) => {
      scene.interactions.sigImgUploadActionRequest.emit({ m: print, t: makeTexture(name), ...slots });
      expect(print.colorConfig.texture?.getName()).toBe(name);
      scene.loadSceneConfiguration(getConfiguration());
      return print.colorConfig.texture?.getName();
    };
    const plain = save();
    // The configuration saved just now lists logo, so loading it keeps the image.
    expect(uploadAndLoad("logo", save)).toBe("logo");
    const withLogo = save();
    // This configuration lists logo while photo is shown. Photo is removed, and since Print has no
    // authored texture, its slot ends up empty.
    expect(uploadAndLoad("photo", () => withLogo)).toBeUndefined();
    // Plain was saved before any upload and lists no image, so sketch has to go as well.
    expect(uploadAndLoad("sketch", () => plain)).toBeUndefined();
  });

  it("distinguish uploaded images of one name from each other and from the authored one", () => {
    // The authored texture and both uploads are called image.jpg, so nothing that rests on names
    // alone can tell them apart.
    const authored = makeTexture("image.jpg");
    const print = makeMaterial("Print", authored);
    const scene = new TestScene(mesh("Shirt", print));
    const slots = { color: true, opacity: false, emission: false };
    scene.onClick("UPLOAD_IMAGE", { type: "MATERIAL", data: print }, slots);
    scene.zintaraSettings.arSettings.dynamicGeneration = DYNAMIC_STATE.ON;
    scene.generateBaseStateMap();
    const plain = scene.getShareableProjectConfiguration(new Map());
    const upload = () => {
      scene.interactions.sigImgUploadActionRequest.emit({ m: print, t: makeTexture("image.jpg"), ...slots });
      return scene.getConfigurationIdentifier();
    };
    const identifiers = [scene.getConfigurationIdentifier(), upload(), upload()];
    // The first identifier belongs to the authored texture and the others to two separate uploads.
    // All three have to differ although the names are equal.
    expect(new Set(identifiers).size).toBe(3);

    // The sweep runs while the upload hides the authored texture. That texture must survive it, or
    // loading could not bring it back.
    scene.materialSweeper.sweep(null);
    scene.loadSceneConfiguration(plain);
    expect(print.colorConfig.texture).toBe(authored);
    expect(scene.getConfigurationIdentifier()).toBe(identifiers[0]);
    upload();
    scene.applyAndDiscardBaseStateMap();
    // Discarding the base state first restores what it holds, so the authored texture is back and
    // the map is empty.
    expect([print.colorConfig.texture === authored, scene.pBaseStateMap.size]).toEqual([true, 0]);
  });

  // Makes a chair that differs from its base in many ways at once: variant, material, visibility,
  // pose, direction, paused animation, highlight, disabled interaction and variable. It returns
  // the saved configuration both as text and as parsed data.
  function configure() {
    const chair = openChair();
    const { scene, choose, actions, cushion, seat, spin, panel, camera } = chair;
    scene.setCurrentConfigurationState({
      osChanges: choose("Legs", "Metal"),
      msChanges: choose("Seat", "Blue"),
    });
    for (const action of [actions.hide, actions.raise, actions.look])
      scene.interactions.applyAction(action, cushion);
    scene.animations.addPausedAnimation(spin, {
      time: 1,
      speed: 1,
      playbackType: spin.playbackType,
      stopOnceFinished: true,
    });
    scene.highlightController.add(seat, { type: "FILL", color: new Vector3(0, 1, 0), opacity: 1, weight: 1 });
    scene.interactions.getAll()[0].setDisable(true);
    chair.height.input = "55";
    const placements = new Map([[panel, seat]]);
    // The trip through JSON leaves plain data, as after a real download: undefined fields are
    // gone, and no object of the first scene can slip into the second.
    const json = JSON.stringify(scene.getShareableProjectConfiguration(placements, camera));
    return { ...chair, json, configuration: JSON.parse(json) as SceneConfiguration };
  }

  it("brings another copy of the project into the same state", () => {
    const { json, configuration } = configure();
    // Only lists with entries are written, so there is no key for playing animations, textures or
    // sounds.
    expect(Object.keys(configuration).join()).toBe(
      "projectStates,pausedAnimations,highlightedObjects,disabledInteractions,variables,activeCamera",
    );
    // The first four records are those of Legs, Wood, Metal and Seat. After them come the
    // visibility and pose of Cushion, the direction of Wood, and Panel.
    expect(configuration.projectStates.slice(4).map((record) => Object.keys(record).join())).toEqual([
      "name,visible,object_instanceId",
      "object,object_instanceId,transformation,transformation_instanceId",
      "object_instanceId,target_instanceId,trackAxis,upAxis,billboard,duration,interpolationType",
      "name,object_instanceId,visible,relativeTo,relative_to_instanceId",
    ]);

    // The names now mean the items of a fresh copy, so any match below has come about through the
    // configuration alone.
    const { scene, seat, cushion, camera, panel, actions } = openChair();
    const [warn, onCamera, onUi] = [vi.spyOn(console, "warn"), vi.fn(), vi.fn()];
    scene.interactions.sigCameraRequest.connect(({ plugin }) => onCamera(plugin === camera));
    scene.interactions.sigUiActionRequest.connect(({ relativeTo }) => onUi(relativeTo?.data === seat));
    scene.loadSceneConfiguration(configuration);
    scene.loadPendingTransformations();
    // Poses are reached by transitions that advance in steps. They need these frames before the
    // state can be compared.
    for (let frame = 0; frame < 5; frame++) scene.transformationStates.applyTransformations(20);
    // Saving the loaded scene again must give the same text, which covers the values and the order
    // of all records at once.
    expect(JSON.stringify(scene.getShareableProjectConfiguration(new Map([[panel, seat]]), camera))).toBe(
      json,
    );
    // Spin is paused at time 1 of 2, halfway from 0 to 8, so z is 4. Cushion keeps its own x of 1
    // and gets y 5 from Raised.
    expect([seat.getPosition().z, cushion.getPosition().toArray()]).toEqual([4, [1, 5, 0]]);
    // There must be no warning, exactly one request for the right camera, and exactly one for the
    // panel, placed at Seat.
    expect([warn.mock.calls, onCamera.mock.calls, onUi.mock.calls]).toEqual([[], [[true]], [[true]]]);
    // Loading places the panel at Seat, but this must not be written into the project's own
    // action, whose placement is SELF without data.
    expect(actions.open.additionalData.relativeTo?.data).toBeFalsy();
  });

  // The first formula reads itself and is stored as its result, 40 + 1 = 41, so that loading
  // doesn't count again. The second can be evaluated at any time and stays a formula with the
  // value 60.
  it.each([
    ["height + 1", "41", 41],
    ["20 * 3", "20 * 3", 60],
  ])("stores a variable set to %s as %s", (input, currentValue, value) => {
    const [source, target] = [openChair(), openChair()];
    source.height.input = input;
    const configuration = source.scene.getShareableProjectConfiguration(new Map(), source.camera);
    expect(configuration.variables).toEqual([{ name: "height", currentValue }]);
    target.scene.loadSceneConfiguration(configuration);
    expect(target.height.value).toBe(value);
  });

  it("stores the number that a variable has drawn", () => {
    const { scene, height, camera } = openChair();
    height.input = "10 + RAND()";
    // The value is read before saving. Saving must store this number rather than draw another.
    const drawn = height.value;
    expect(scene.getShareableProjectConfiguration(new Map(), camera).variables).toEqual([
      { name: "height", currentValue: String(drawn) },
    ]);
  });

  // The scene starts out changed in many ways, so the expectations show that loading first undoes
  // whatever the configuration doesn't mention.
  it("starts from the base state, matches by name without ids, and warns of the rest", () => {
    const { scene, legs, seat, cushion, height } = configure();
    const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
    // No action changes the visibility of Seat, so this record has no place to go. Seat must stay
    // visible, and the record must appear in a warning.
    const stray = { name: "Seat", visible: false };
    scene.loadSceneConfiguration({
      projectStates: [{ name: "Cushion", visible: false }, stray],
      playingSounds: ["lost"],
    });
    expect([legs.getActiveChild()?.name, seat.getActiveMaterial()?.getName(), height.input]).toEqual([
      "Wood",
      "Red",
      "40",
    ]);
    expect([cushion.isVisible(), seat.isVisible(), seat.getHighlightColor()]).toEqual([false, true, null]);
    // Project states and player state warn separately, in this order, each with the records that
    // found no item.
    expect(warn.mock.calls.map(([, records]) => records)).toEqual([[stray], ["lost"]]);
  });

  it("identifies what is visible by a hash that must never change", () => {
    const { scene, choose, cushion, seat, height } = openChair();
    const { arSettings } = scene.zintaraSettings;
    // The identifier is the first 32 hexadecimal digits of a SHA-256 digest.
    const hash = (text: string) => createHash("sha256").update(text).digest("hex").slice(0, 32);
    const choices = JSON.stringify(scene.getCurrentConfigurationState(true));
    // Cutting off the closing bracket lets the record of Cushion join the same array. The list of
    // variables follows as a second array, without a separator.
    const withSceneState = `${choices.slice(0, -1)},{"name":"Cushion","visible":true,"object_instanceId":"cushion"}]`;
    const expectHeight = (input: string) =>
      expect(scene.getConfigurationIdentifier()).toBe(hash(`${withSceneState}[["height","${input}"]]`));
    expectHeight("40");
    height.input = "55";
    expectHeight("55");
    height.input = "height + 1";
    // The value counts and not the formula: 55 + 1 gives 56.
    expectHeight("56");
    scene.generateBaseStateMap(); // as after a configuration was loaded from a link
    expectHeight("56");
    arSettings.dynamicGeneration = "LEGACY";
    // In this mode neither the hidden Cushion nor the new material of Metal, which isn't shown,
    // may change the identifier. Only the visible choices are hashed, without variables.
    cushion.setVisible(false);
    scene.setCurrentConfigurationState({ msChanges: choose("Metal", "Oak") });
    expect(scene.getConfigurationIdentifier()).toBe(hash(choices));
    arSettings.dynamicGeneration = "OFF";
    expect(scene.getConfigurationIdentifier()).toBe("");
    // A selection for AR gives an identifier even though the setting is still OFF.
    scene.setARSelectionById(seat.databaseId);
    expect(scene.getConfigurationIdentifier()).toBe(hash("[]selection"));
  });
});

it("loads a configuration by names alone, without a warning, and distinguishes panels of one name", () => {
  const { scene, choose, panel, seat } = openChair();
  const twin = new Customizer(undefined, "Panel");
  scene.uiLibrary.add(twin);
  // The name is assigned once more after adding, so that both panels have the same one whatever
  // the library did to it.
  Object.assign(twin, { name: panel.getName() });
  // Both panels need an action that shows or hides them, or they would have no records.
  for (const data of [panel, twin]) scene.onClick("VISIBILITY_HIDE", { type: "UI", data });
  scene.generateBaseStateMap();
  twin.setVisible(false);
  scene.setCurrentConfigurationState({ msChanges: choose("Seat", "Blue") });
  // The replacer drops each key that ends in instanceId, including longer ones such as
  // object_instanceId, so names and order are all that remain.
  const text = JSON.stringify(scene.getShareableProjectConfiguration(new Map()), (key, value) =>
    key.endsWith("instanceId") ? undefined : value,
  );
  const warn = vi.spyOn(console, "warn");
  scene.loadSceneConfiguration(JSON.parse(text));
  // The two records are both called Panel, so their order alone assigns them: the first, visible,
  // to panel and the second, hidden, to twin.
  expect([panel.isVisible(), twin.isVisible(), seat.getActiveMaterial()?.getName()]).toEqual([
    true,
    false,
    "Blue",
  ]);
  expect(warn).not.toHaveBeenCalled();
});
