/*
 * Checks how whole interactions are saved and loaded, first in the current layout and then in the
 * older ones. ITEMS plays the scene: each item's key is also its database id, so a stored index
 * can be followed to an item by its place in that object. load runs both passes of reading on a
 * copy of a node, and describePart turns the resulting parts into short texts to compare.
 * FULL_NODE is the large example that has to come back character by character.
 */
import { describe, expect, it } from "vitest";
import type { LibraryObject } from "../../core/model/libraryObject";
import { QeltEvent } from "../../core/model/qeltEvent";
import { Variable } from "../../expressions/variable";
import { Animation } from "../../interactions/animation/animation";
import { Interaction } from "../../interactions/model/interaction";
import { InteractionAction } from "../../interactions/model/interactionAction";
import { InteractionCondition } from "../../interactions/model/interactionCondition";
import { InteractionConditionGroup } from "../../interactions/model/interactionConditionGroup";
import { actionObjectDefaults, conditionObjectDefaults } from "../../interactions/model/interactionDefaults";
import { InteractionGroup } from "../../interactions/model/interactionGroup";
import { InteractionTrigger } from "../../interactions/model/interactionTrigger";
import {
  type InteractionActionType,
  type InteractionConditionType,
  InteractionTriggerType,
} from "../../interactions/model/interactionTypes";
import { TransformationState } from "../../interactions/transitions/transformationState";
import { MaterialLine } from "../../materials/materialLine";
import { MaterialPBR } from "../../materials/materialPbr";
import { Camera } from "../../scene/cameras/camera";
import { ObjectSwitcher } from "../../scene/groups/objectSwitcher";
import { PluginSelection } from "../../scene/selection/pluginSelection";
import { TestObject } from "../../scene/testing/testObjects";
import { GIFTexture } from "../../textures/animated/gifTexture";
import { Sound } from "../../textures/sound";
import { TextData } from "../../ui/model/widgets/textData";
import { removeDependencies } from "../dependencyKeys";
import { EventVariableRegistry } from "./eventVariableRegistry";
import { InteractionGroupSerializer } from "./interactionGroupSerializer";
import { type InteractionNode, InteractionSerializer } from "./interactionSerializer";
import { LegacyInteractionSerializer } from "./legacyInteractionSerializer";

/** The items of the scene, in the order in which the full node below first uses them. */
const ITEMS = {
  folder: new InteractionGroup("Folder"),
  panel: new TextData(),
  red: new MaterialPBR(),
  ping: new QeltEvent(" top speed"),
  wheels: new PluginSelection(),
  switcher: new ObjectSwitcher(),
  box: new TestObject(),
  raised: new TransformationState(),
  spin: new Animation(),
  camera: new Camera(),
  flame: new GIFTexture(new Blob(), "Flame"),
  bell: new Sound("Bell", new Blob()),
  count: new Variable({ name: "count", input: "0" }),
  other: new Interaction(),
  line: new MaterialLine(),
};
/**
 * The keys of ITEMS, so that a mistyped id in a test doesn't compile.
 */
type Id = keyof typeof ITEMS;
// With the key as database id, the dependency lists in the nodes can be read as names.
for (const [id, item] of Object.entries(ITEMS)) item.setDatabaseId(id);
/**
 * Leaves out the last two: "other" is stored in the reference list, and FULL_NODE doesn't use
 * "line". New items that belong into this list have to go before them.
 */
const NODES = Object.keys(ITEMS).slice(0, -2);

/**
 * The index is the item's place in ITEMS, so "box" gives 6. With null it is -1, which refers to no
 * item.
 */
const item = (type: string, id: Id | null) => ({
  type,
  nodeDependencyIdx: Object.keys(ITEMS).indexOf(id ?? ""),
});
/**
 * A reference that consists of a kind alone, such as the background or the object itself.
 */
const kind = (type: string) => item(type, null);
/**
 * Index 1 is "other" both in FULL_NODE's reference list and in the one that load supplies.
 */
const other = { type: "interaction", nodeReferencyIdx: 1 };
/**
 * The order of the fields matters here and in action, since FULL_NODE is compared as text.
 */
const condition = (type: string, object: object, additionalData: object | null = null, version = 2) => ({
  version,
  type,
  object,
  additionalData,
});
const action = (type: string, object: object, additionalData: object | null = null, delay = "0") => ({
  version: 2,
  delay,
  type,
  object,
  additionalData,
});

/**
 * An item keeps one index in nodeDependencies however often it is used: "box" is 6 in each place.
 * Look-at targets differ, as each adds its own entry to referenceDependencies. So the camera is
 * listed twice, at 0 for the condition LOOKAT_ACTIVE and at 2 for the action LOOK_AT.
 */
const FULL_NODE = {
  name: "Everything",
  groupDepenecyIdx: 0,
  triggers: [
    { type: "ON_LOAD", object: null, subObject: null },
    { type: "ON_CLICK", object: item("user_interface", "panel"), subObject: item("material", "red") },
    { type: "ON_EVENT", object: item("event_api", "ping"), subObject: null },
    { type: "WHILE_DRAGGING", object: item("selection", "wheels"), subObject: null },
    { type: "WHILE_HOVERING", object: kind("background"), subObject: kind("any") },
    {
      type: "ON_XR_SESSION_CHANGE",
      object: { type: "xr_session_change", customTriggerData: { xrSessionChange: "EXIT" } },
      subObject: null,
    },
  ],
  conditions: [
    [
      condition("OBJECT_SWITCHER_ACTIVE", item("model", "switcher"), { child: item("model", "box") }),
      condition("MATERIAL_SWITCHER_INACTIVE", kind("self"), { material: item("material", "red") }),
      condition("TRANSFORMATION_STATE_PLAYING", kind("all"), {
        transformation: item("transformation_state", "raised"),
      }),
      condition("LOOKAT_ACTIVE", item("model", "box"), { target: 0 }),
      condition("LOOKAT_FINISHED", kind("self"), { target: "Pointer" }),
    ],
    [
      condition("ANIMATION_PAUSED", item("animation", "spin"), { metConditionType: false }),
      condition("CAMERA_INACTIVE", item("camera", "camera")),
      condition("INTERACTION_ENABLED", other),
      condition("BREAKPOINT_HEIGHT", kind("void"), { operator: "NOT_EQUAL", size: 400 }),
      condition("EXPRESSION", kind("EXPRESSION"), { input: "count > 2" }),
      condition("XR_UNAVAILABLE", kind("void")),
    ],
  ],
  actions: [
    action(
      "VISIBILITY_SHOW",
      item("user_interface", "panel"),
      { relativeTo: kind("pointer"), autoHide: true },
      "1 + 1",
    ),
    action("VISIBILITY_HIDE", item("model", "box")),
    action("OBJECT_SWITCHER_SPECIFIED", kind("self"), { child: item("model", "box") }),
    action("MATERIAL_SWITCHER_SPECIFIED", item("selection", "wheels"), { material: item("material", "red") }),
    action("TRANSFORMATION_STATE", kind("self"), {
      transformation: item("transformation_state", "raised"),
      duration: "2.5",
      interpolationType: "LINEAR",
      pointerPivotKeepOffset: false,
    }),
    action("LOOK_AT", item("model", "box"), {
      target: 2,
      trackAxis: "-X",
      upAxis: "Z",
      billboard: true,
      duration: "0",
      interpolationType: "CONSTANT",
    }),
    action("CAMERAS", item("camera", "camera"), { duration: "3", interpolationType: "EASE_IN_CUBIC" }),
    action("COPY_LINK", kind("void"), {
      currentProject: true,
      currentSceneConfiguration: true,
      link: "https://a.test",
      appendParams: true,
      newTab: false,
    }),
    action("TAKE_SCREENSHOT", item("camera", "camera"), {
      customResolution: true,
      resolutionWidth: 10,
      resolutionHeight: -1,
      transparentBackground: true,
    }),
    action("TEXTURE_ANIMATION_PLAY", item("texture", "flame"), { repeat: false }),
    action("HIGHLIGHT_TOGGLE", kind("all"), { type: "FILL", color: [1, 0.5, 0], opacity: 0.25, weight: 2 }),
    action("HIGHLIGHT_DEACTIVATE", item("model", "box")),
    action("SOUND_PLAY", item("sound", "bell"), { volume: 0.75, repeat: true }),
    action("UPLOAD_IMAGE", item("material", "red"), { color: false, opacity: true, emission: true }),
    action("SET_VARIABLE", item("variable", "count"), { input: "4" }),
    action("SEND_EVENT", item("event_api", "ping")),
    action("INTERACTION_TOGGLE", other),
  ],
  nodeDependencies: NODES,
  referenceDependencies: ["camera", "other", "camera"],
  binaryDependencies: [],
  instanceId: "instance",
};

const serializer = new InteractionSerializer();
/**
 * Stands in for the loader that turns ids into items. An id that isn't in ITEMS gives undefined.
 */
const resolve = (ids: readonly string[]) => ids.map((id): LibraryObject | undefined => ITEMS[id as Id]);

/**
 * Only the first space is replaced. The event name " top speed" becomes "top_speed" because it is
 * trimmed before it gets here; untrimmed it would be "_top speed".
 */
const createEventVariables = () => new EventVariableRegistry((name) => name.replace(" ", "_"));

function load(fields: object, eventVariables = createEventVariables()): Interaction {
  // Passing through JSON gives each load its own copy and drops undefined fields, as a stored file
  // would. The given fields come last, so a node with its own dependency lists keeps them.
  const node: InteractionNode = JSON.parse(
    JSON.stringify({
      name: "A",
      nodeDependencies: Object.keys(ITEMS),
      referenceDependencies: ["box", "other"],
      ...fields,
    }),
  );
  // The first pass resolves what lies in nodeDependencies.
  const interaction = serializer.deserialize(
    "id",
    node,
    resolve(node.nodeDependencies),
    node.instanceId,
    eventVariables,
  );
  // The second pass needs the interaction that the first one made, and fills in other interactions
  // and look-at targets.
  serializer.loadReferences(node, interaction, resolve(node.referenceDependencies));
  return interaction;
}

/** A part as "TYPE KIND item". */
function describePart({
  type,
  object,
}: InteractionTrigger | InteractionCondition | InteractionAction): string {
  // The id is missing from the text if the object holds none of ITEMS. "SOUND_PLAY SOUND" thus
  // means that the stored sound was dropped, and "HIGHLIGHT_TOGGLE PLUGIN box" that the box was
  // kept.
  return [type, object.type, Object.entries(ITEMS).find(([, each]) => each === object.data)?.[0]]
    .filter(Boolean)
    .join(" ");
}

describe("the current layout", () => {
  it("takes the defaults for targets, axes and interpolations that can't be played", () => {
    // None of these four settings is usable except the duration: the target is an empty object, W
    // is no axis, 3 is no text and WOBBLE is unknown. Unlike a key of an animation, an action
    // doesn't fail on an unknown interpolation.
    const stored = { target: {}, trackAxis: "W", upAxis: 3, duration: "1", interpolationType: "WOBBLE" };
    const [lookAt] = load({ actions: [action("LOOK_AT", kind("self"), stored)] }).getActions();
    expect(lookAt.additionalData).toMatchObject({
      lookAtTarget: "None",
      lookAtTrackAxis: "Z",
      lookAtUpAxis: "Y",
      interpolationType: "HERMITE_NORMALIZED",
    });
  });

  it("loads, and saves to the same text", () => {
    const interaction = load(FULL_NODE);
    // Text also shows differences in the order of fields, and the indent puts each on its own line
    // when the test fails.
    expect(JSON.stringify(serializer.serializer(interaction), null, 1)).toBe(
      JSON.stringify(FULL_NODE, null, 1),
    );
    // The gaps skip three actions, so these are the ones at index 0, 4 and 5.
    const [show, , , , transform, look] = interaction.getActions();
    // The delay is evaluated to 2, although the comparison above shows that the text "1 + 1" is
    // what gets saved again.
    expect([
      show.delay,
      transform.additionalData.duration?.value,
      look.additionalData.lookAtTrackAxis,
    ]).toEqual([2, 2.5, "-X"]);
    // Target 2 is the second "camera" in the reference list, so this holds only after the second
    // pass.
    expect(look.additionalData.lookAtTarget).toBe(ITEMS.camera);
    expect(interaction.getGroup()).toBe(ITEMS.folder);
  });

  it("holds every type with its defaults", () => {
    // Parts are made from the type alone, so their objects and data are the defaults. The types
    // come from the enum and the tables of defaults, which brings new ones into the test without
    // an edit here.
    const interaction = new Interaction("A", {
      triggers: Object.values(InteractionTriggerType).map((type) => new InteractionTrigger(type)),
      conditionGroups: [
        new InteractionConditionGroup(
          Object.keys(conditionObjectDefaults).map(
            (type) => new InteractionCondition(type as InteractionConditionType),
          ),
        ),
      ],
      actions: Object.keys(actionObjectDefaults).map(
        (type) => new InteractionAction(type as InteractionActionType),
      ),
    });
    const node = serializer.serializer(interaction);
    // The counts change with each type that is added. The -1 stands for an interaction without a
    // group.
    expect([
      node.triggers?.length,
      node.conditions?.[0].length,
      node.actions?.length,
      node.groupDepenecyIdx,
    ]).toEqual([9, 40, 39, -1]);
    // A colour is stored as three numbers from 0 to 1, here with red at 97 / 255, about 0.38.
    expect(node.actions?.find(({ type }) => type === "HIGHLIGHT_ACTIVATE")?.additionalData?.color).toEqual([
      0x61 / 255,
      0,
      1,
    ]);
    // The node brings its own dependency lists, which replace the ones that load would supply.
    expect(serializer.serializer(load(node))).toEqual(node);
  });

  it("keeps its references when entries leave the node's lists", () => {
    // removeDependencies changes the node in place, so it gets a copy; FULL_NODE is needed
    // unchanged for the comparison below.
    const node = JSON.parse(JSON.stringify(FULL_NODE));
    // This takes out the folder, and all later indexes move down by one: "box" goes from 6 to 5.
    // The next line does the same to the first "camera", so the action's target goes from 2 to 1.
    removeDependencies(node, "nodeDependencies", [0]);
    removeDependencies(node, "referenceDependencies", [0]);
    const interaction = load(node);
    // The same descriptions as in the untouched node prove that the moved indexes still lead to
    // the same items.
    expect(interaction.getActions().map(describePart)).toEqual(
      load(FULL_NODE).getActions().map(describePart),
    );
    expect(interaction.getActions()[5].additionalData.lookAtTarget).toBe(ITEMS.camera);
    // What pointed at the removed entries loses its target instead of sliding to a neighbour: the
    // group is null and the target of LOOKAT_ACTIVE is "None".
    expect([interaction.getGroup(), interaction.getAllConditions()[3].additionalData.lookat?.data]).toEqual([
      null,
      "None",
    ]);
  });

  it("drops what a type can't use", () => {
    // Each part has something that its type can't use: a group index that leads to a panel, a
    // plain box where a switcher is needed, a line material for an image, or the index 99 past the
    // end of the list.
    const interaction = load({
      groupDepenecyIdx: 1,
      triggers: [{ type: "WHILE_DRAGGING", object: item("user_interface", "panel"), subObject: kind("any") }],
      conditions: [
        [],
        [
          condition("EVENT_LISTENER", item("event_api", "ping")),
          condition("MATERIAL_SWITCHER_ACTIVE", item("model", "camera")),
        ],
      ],
      actions: [
        action("OBJECT_SWITCHER_NEXT", item("model", "box")),
        action("UPLOAD_IMAGE", item("material", "line")),
        action("SOUND_PLAY", { type: "sound", nodeDependencyIdx: 99 }),
        action("HIGHLIGHT_TOGGLE", item("model", "box")),
        action("TRANSFORMATION_STATE", kind("all"), {
          transformation: item("transformation_state", "raised"),
          duration: 2,
        }),
        action("OPEN_LINK", kind("unknown"), { link: "x", currentProject: null }),
      ],
    });
    const actions = interaction.getActions();
    // An object that can't be used is replaced by the default of its type, and the part itself
    // stays. The empty list of conditions comes back as a group with the default condition,
    // VISIBILITY_SHOWN SELF.
    expect(
      [...interaction.getTriggers(), ...interaction.getAllConditions(), ...actions].map(describePart),
    ).toEqual([
      "WHILE_DRAGGING CANVAS",
      "VISIBILITY_SHOWN SELF",
      "EVENT_LISTENER EVENT",
      "MATERIAL_SWITCHER_ACTIVE PLUGIN",
      "OBJECT_SWITCHER_NEXT PLUGIN",
      "UPLOAD_IMAGE MATERIAL",
      "SOUND_PLAY SOUND",
      "HIGHLIGHT_TOGGLE PLUGIN box",
      "TRANSFORMATION_STATE SELF",
      "OPEN_LINK VOID",
    ]);
    // The panel at index 1 is no group, so the interaction has none. The trigger loses the
    // subObject that its type has no use for.
    expect([interaction.getGroup(), interaction.getTriggers()[0].subObject]).toEqual([null, undefined]);
    // From index 3 on, the additional data is checked as well. HIGHLIGHT_TOGGLE was stored without
    // data and gets the default STROKE, the number 2 becomes the formula "2", and a null switch
    // reads as false.
    expect(actions.slice(3).map(({ additionalData }) => additionalData)).toMatchObject([
      { type: "STROKE" },
      { pointerPivotKeepOffset: true, duration: { input: "2" } },
      { currentProject: false, currentSceneConfiguration: false },
    ]);
  });

  // In contrast to an unusable object, an unknown type has no default to fall back on, so the load
  // as a whole fails.
  it.each([
    { triggers: [{ type: "ON_SHAKE" }] },
    { conditions: [[condition("IS_RAINING", kind("void"))]] },
    { actions: [action("EXPLODE", kind("self"))] },
  ])("refuses an unknown type: %j", (fields) => {
    expect(() => load(fields)).toThrow("Unknown interaction type");
  });

  it("stores groups, which are open unless they say otherwise", () => {
    const groups = new InteractionGroupSerializer();
    const text =
      '{"name":"Doors","open":false,"binaryDependencies":[],"nodeDependencies":[],"referenceDependencies":[],"instanceId":"i"}';
    // The text has the fields in the order in which they are written, and the instance id must be
    // passed separately to come back.
    expect(JSON.stringify(groups.serializer(groups.deserialize("id", JSON.parse(text), "i")))).toBe(text);
    expect(groups.deserialize("id", JSON.parse('{"name":"Doors"}')).open).toBe(true);
  });
});

describe("older layouts", () => {
  const spin = item("animation", "spin");
  const ping = item("event_api", "ping");

  // The records have no version field at all, which is what selects these conversions.
  it("without a version: animation conditions and actions", () => {
    // Each condition is stored with metConditionType false, to show that the value belonging to
    // the old name wins.
    const interaction = load({
      conditions: [
        ["ANIMATION_ACTIVE", "ANIMATION_INACTIVE", "ANIMATION_FINISHED"].map((type) => ({
          type,
          object: spin,
          additionalData: { metConditionType: false },
        })),
      ],
      actions: [
        { type: "ANIMATION_PLAY", object: spin, delay: 1.5 },
        { type: "ANIMATION_RESUME", object: spin },
        { type: "INTERACTION_ENABLE", object: other },
      ],
    });
    expect(
      interaction
        .getAllConditions()
        .map((each) => `${describePart(each)} ${each.additionalData.metConditionType}`),
    ).toEqual([
      "ANIMATION_STOPPED ANIMATION spin false",
      "ANIMATION_STOPPED ANIMATION spin true",
      "ANIMATION_FINISHED ANIMATION spin true",
    ]);
    // One ANIMATION_PLAY becomes a stop and a play with the same delay, so three stored actions
    // give four. ANIMATION_RESUME becomes the play alone. A numeric delay turns into formula text,
    // and a missing one into 0.
    expect(interaction.getActions().map((each) => `${describePart(each)} ${each.delayExp.input}`)).toEqual([
      "ANIMATION_STOP ANIMATION spin 1.5",
      "ANIMATION_PLAY ANIMATION spin 1.5",
      "ANIMATION_PLAY ANIMATION spin 0",
      "INTERACTION_ENABLE INTERACTION other 0",
    ]);
  });

  it("version 1: the values of events become variables", () => {
    // One record for each way to build the formula: a status gives the bare variable, a text is
    // quoted and a number is used as it is.
    const listeners = [
      { status: true },
      { operator: "EQUAL", value: "red" },
      { operator: "GREATER_THAN_OR_EQUAL", value: 3 },
    ];
    // Version goes last, so it replaces the 2 that action sets.
    const send = (object: object) => ({
      ...action("SEND_EVENT", object, { eventValue: 7 }, "2"),
      version: 1,
    });
    // Both parts exist with the event and without one. An event reference without an item leaves a
    // listener unconverted.
    const node = {
      triggers: [{ type: "ON_LOAD" }],
      conditions: [
        [
          ...listeners.map((data) => condition("EVENT_LISTENER", ping, data, 1)),
          condition("EVENT_LISTENER", kind("event_api"), {}, 1),
        ],
      ],
      actions: [send(ping), send(kind("event_api")), { ...action("INTERACTION_TRIGGER", other), version: 1 }],
    };
    // Kept in a variable, because the test looks into the registry after the load.
    const eventVariables = createEventVariables();
    const interaction = load(node, eventVariables);
    // The first three share one variable name. The fourth listener has no event and thus no
    // expression.
    expect(interaction.getAllConditions().map((each) => each.getExpressions()[0]?.input)).toEqual([
      "top_speed",
      'top_speed == "red"',
      "top_speed >= 3",
      undefined,
    ]);
    // A send that carried a value becomes two actions, and the variable is set before the event
    // goes out, so that listeners find the new value.
    const [set, ...rest] = interaction.getActions();
    // The key is the event's name as it stands, with its leading space, and not the "top_speed"
    // used in formulas.
    const variable = eventVariables.eventToVarConvertMap.get(" top speed");
    expect([
      variable?.input,
      set.object.data === variable,
      set.additionalData.expression?.input,
      set.delay,
    ]).toEqual(["7", true, "7", 2]);
    // The second send has no event, so its SET_VARIABLE refers to no variable, but the pair is
    // still made.
    expect(rest.map(describePart)).toEqual([
      "SEND_EVENT EVENT ping",
      "SET_VARIABLE VARIABLE",
      "SEND_EVENT EVENT",
      "INTERACTION_TRIGGER INTERACTION other",
    ]);

    // The same send in an interaction without triggers and conditions still registers the
    // variable, which then keeps its initial "0" instead of taking the 7.
    const idle = createEventVariables();
    load({ actions: [send(ping)] }, idle);
    expect(idle.eventToVarConvertMap.get(" top speed")?.input).toBe("0");
  });

  // HOVER turns into two triggers, one for entering and one for leaving. The index picks from the
  // list given to loadReferences, 0 for the box and 1 for the panel, and -1 means the object
  // itself. Here unknown names are left out without an error, so the last row ends up empty.
  it.each([
    [
      "HOVER",
      "TOGGLE_VISIBILITY",
      0,
      ["ON_MOUSE_ENTER CANVAS", "ON_MOUSE_EXIT CANVAS", "VISIBILITY_TOGGLE PLUGIN box"],
    ],
    ["CLICK", "TOGGLE_VISIBILITY", 1, ["ON_CLICK CANVAS", "VISIBILITY_TOGGLE UI panel"]],
    ["CLICK", "TOGGLE_VISIBILITY", -1, ["ON_CLICK CANVAS", "VISIBILITY_TOGGLE SELF"]],
    ["SCROLL", "SPIN", 0, []],
  ])('"interactions" nodes: %s, %s on %i', (trigger, type, objectIndex, parts) => {
    const legacy = new LegacyInteractionSerializer();
    const node = { name: "Old", triggers: [{ type: trigger }], events: [{ type, objectIndex }] };
    // The first pass gets no items, as this layout finds its objects in the second one.
    const interaction = legacy.deserialize("id", node, []);
    legacy.loadReferences(node, interaction, resolve(["box", "panel"]));
    expect([...interaction.getTriggers(), ...interaction.getActions()].map(describePart)).toEqual(parts);
  });
});
