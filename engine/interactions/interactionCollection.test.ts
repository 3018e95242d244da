/*
 * Exercises the collection from two sides: the ordered list with its names, groups and undo, and
 * the references that interactions hold to scene items. The tests build small collections from
 * plain options, make one change at a time and compare names or references before and after. Where
 * a history is passed, one `undo` has to bring back the earlier state.
 */
import { describe, expect, it } from "vitest";
import { QeltEvent } from "../core/model/qeltEvent";
import { UndoRedo } from "../core/undoRedo";
import { Variable } from "../expressions/variable";
import { MaterialPBR } from "../materials/materialPbr";
import { Camera } from "../scene/cameras/camera";
import { ObjectSwitcher } from "../scene/groups/objectSwitcher";
import { PluginSelection } from "../scene/selection/pluginSelection";
import { GIFTexture } from "../textures/animated/gifTexture";
import { Sound } from "../textures/sound";
import { TextData } from "../ui/model/widgets/textData";
import { Animation } from "./animation/animation";
import { InteractionCollection } from "./interactionCollection";
import { InteractionDataHelper } from "./interactionDataHelper";
import { Interaction, type InteractionOptions } from "./model/interaction";
import { InteractionAction } from "./model/interactionAction";
import { InteractionCondition } from "./model/interactionCondition";
import { InteractionConditionGroup } from "./model/interactionConditionGroup";
import { InteractionGroup } from "./model/interactionGroup";
import { InteractionTrigger } from "./model/interactionTrigger";
import { objectAt, ref, timing } from "./testing/testParts";
import { TransformationState } from "./transitions/transformationState";

/**
 * The interactions are created without a name and added in the order of the arguments, so the
 * collection numbers them itself: "Interaction 1", "Interaction 2" and so on.
 */
function collectionOf(...parts: InteractionOptions[]) {
  const collection = new InteractionCollection();
  for (const options of parts) collection.add(new Interaction(undefined, options));
  return collection;
}

const names = (items: readonly { getName(): string }[]) => items.map((item) => item.getName());
/**
 * Claims to contain whatever it is asked about, for the material and texture methods that take a
 * collection as an argument.
 */
const everything = { contains: () => true };

describe("the list", () => {
  it("finds the end of a group, and undoes its removal with its members", () => {
    const group = new InteractionGroup("Doors");
    // The third interaction stands outside the group, so that the end of the group has a follower
    // to find.
    const collection = collectionOf({ group }, { group }, {});
    const [first, second, third] = collection.getAll();
    expect(collection.getNextObjectOfGroup(group)).toBe(third);
    // The ids are passed in reverse, yet the result follows the order of the list, because
    // `getAllById` filters the entries.
    expect(names(collection.getAllById([third.databaseId, first.databaseId]))).toEqual(names([first, third]));

    const history = new UndoRedo();
    collection.removeGroup(history, group);
    // The elements are evaluated from left to right, so the last one removes the group a second
    // time and gets false, since it is no longer known.
    expect([second.getGroup(), collection.getAllGroups(), collection.removeGroup(null, group)]).toEqual([
      null,
      [],
      false,
    ]);
    history.undo();
    expect(names(collection.getAllByGroupId(group.databaseId))).toEqual(names([first, second]));
  });

  it("numbers names, and undoes a removal with its place, group and references", () => {
    const collection = collectionOf({ group: new InteractionGroup("Doors") }, {});
    const [first, second] = collection.getAll();
    // Lets the second interaction point at the first, so that the removal has a reference to empty
    // and the undo has one to fill again.
    const action = new InteractionAction("INTERACTION_TRIGGER", ref("INTERACTION", first));
    second.addAction(action);
    const history = new UndoRedo();

    collection.remove(first, history);
    // The first interaction was the only member of "Doors", so the group leaves with it.
    expect([action.object.data, collection.getAllGroups()]).toEqual([null, []]);
    history.undo();
    // The order matters here: an interaction put back at the end would make "Interaction 2" come
    // first.
    expect(names([...collection.getAll(), ...collection.getAllGroups()])).toEqual([
      "Interaction 1",
      "Interaction 2",
      "Doors",
    ]);
    expect(action.object.data).toBe(first);
  });

  it("moves an interaction to another place and group without dropping references to it", () => {
    const collection = collectionOf({}, { group: new InteractionGroup("Old") });
    const [first, second] = collection.getAll();
    const action = new InteractionAction("INTERACTION_TRIGGER", ref("INTERACTION", second));
    first.addAction(action);
    const history = new UndoRedo();

    // "Old" loses its only member and disappears, while "New" gets into the library through the
    // interaction that brings it along.
    collection.move(history, second, first, new InteractionGroup("New"));
    expect(names([...collection.getAll(), ...collection.getAllGroups()])).toEqual([
      "Interaction 2",
      "Interaction 1",
      "New",
    ]);
    // A plain `remove` followed by `add` would have emptied this target on the way.
    expect(action.object.data).toBe(second);
    // One `undo` reverts all the steps that `move` records: place, group and the list of groups.
    history.undo();
    expect(names([...collection.getAll(), ...collection.getAllGroups()])).toEqual([
      "Interaction 1",
      "Interaction 2",
      "Old",
    ]);
    expect(second.getGroup()?.getName()).toBe("Old");
  });
});

describe("references", () => {
  it("follow a replaced object, one undoable step for each part that names it", () => {
    const switcher = new ObjectSwitcher();
    // Both objects are children of the switcher, so `baked` can follow `old` as the child that the
    // switcher action names.
    const [old, baked] = [objectAt(0, 0, 0, switcher), objectAt(0, 0, 0, switcher)];
    const trigger = new InteractionTrigger("ON_CLICK", ref("PLUGIN", old), ref("ANY"));
    const actions = [
      new InteractionAction("LOOK_AT", ref("PLUGIN", old), { ...timing(3), billboard: true }),
      new InteractionAction("OBJECT_SWITCHER_SPECIFIED", ref("PLUGIN", switcher), {
        child: ref("PLUGIN", old),
      }),
      new InteractionAction("VISIBILITY_SHOW", ref("UI", new TextData()), {
        relativeTo: ref("PLUGIN", old),
        autoHide: true,
      }),
      new InteractionAction("CAMERAS"),
    ];
    const collection = collectionOf({ triggers: [trigger], actions });
    // A function and not a list, so that each call reads the four references as they are at that
    // moment.
    const named = () =>
      [
        trigger.object,
        actions[0].object,
        actions[1].additionalData.child,
        actions[2].additionalData.relativeTo,
      ].map((each) => each?.data);
    const history = new UndoRedo();

    collection.replacePluginForAll(old, baked, history);
    expect(named().every((object) => object === baked)).toBe(true);
    // The trigger's sub-object is dropped when its object changes, whereas settings beside a
    // replaced reference, such as the duration and `autoHide`, stay.
    expect([
      trigger.subObject,
      actions[0].additionalData.duration?.input,
      actions[2].additionalData.autoHide,
    ]).toEqual([undefined, "3", true]);
    // One command comes from the trigger and one from each of the three actions that name `old`.
    // The last action names no object and adds none.
    expect(history.commands).toHaveLength(4);
    history.undo();
    expect(named().every((object) => object === old)).toBe(true);
    expect(trigger.subObject).toEqual(ref("ANY"));

    // The new switcher has no children, so `old` cannot remain its chosen child. The reference is
    // emptied but keeps its kind.
    collection.replacePluginForAll(switcher, new ObjectSwitcher());
    expect(actions[1].additionalData.child).toEqual(ref("PLUGIN"));
  });

  // A reference of the kind "CAMERA" is covered by the plugin replacement as well, here without a
  // history.
  it("follow a replaced camera", () => {
    const [old, other] = [new Camera(), new Camera()];
    const action = new InteractionAction("CAMERAS", ref("CAMERA", old));
    collectionOf({ actions: [action] }).replacePluginForAll(old, other);
    expect(action.object.data).toBe(other);
  });

  it("are listed by kind, and let go of removed items", () => {
    const [object, member, ui, animation] = [objectAt(), objectAt(), new TextData(), new Animation()];
    // No trigger or action names `member` itself. It is reached through the selection alone.
    const [selection, state, material] = [
      new PluginSelection("S", null, [member]),
      new TransformationState(),
      new MaterialPBR(),
    ];
    const [sound, texture, event] = [
      new Sound("Bell", new Blob()),
      new GIFTexture(new Blob(), "Flame"),
      new QeltEvent(),
    ];
    const variable = new Variable({ name: "count", input: "0" });
    const triggers = [
      new InteractionTrigger("ON_CLICK", ref("PLUGIN_SELECTION", selection)),
      new InteractionTrigger("ON_EVENT", ref("EVENT", event)),
    ];
    const condition = new InteractionCondition("SOUND_PLAYING", ref("SOUND", sound));
    const actions = [
      new InteractionAction("VISIBILITY_HIDE", ref("PLUGIN", object)),
      new InteractionAction("VISIBILITY_HIDE", ref("UI", ui)),
      new InteractionAction("TRANSFORMATION_STATE", ref("PLUGIN_SELECTION", selection)),
      new InteractionAction("TRANSFORMATION_STATE", null, {
        transformation: ref("TRANSFORMATION_STATE", state),
      }),
      new InteractionAction("ANIMATION_PLAY", ref("ANIMATION", animation)),
      new InteractionAction("TEXTURE_ANIMATION_PLAY", ref("TEXTURE_ANIMATION", texture)),
      new InteractionAction("SOUND_PLAY", ref("SOUND", sound)),
      new InteractionAction("UPLOAD_IMAGE", ref("MATERIAL", material)),
      new InteractionAction("SET_VARIABLE", ref("VARIABLE", variable)),
    ];
    const collection = collectionOf({
      triggers,
      actions,
      conditionGroups: [new InteractionConditionGroup([condition])],
    });
    // Follows the field order of `InteractedObjects`. `member` stands second because members of
    // selections come right after the objects named directly.
    const items = [
      object,
      member,
      selection,
      ui,
      animation,
      texture,
      state,
      material,
      sound,
      event,
      variable,
    ];
    // Turns each listed item into its index in `items`, so a wrong order, a duplicate or an
    // unknown item (-1) shows up in the numbers.
    const listed = () =>
      Object.values(collection.getAllInteractedObjects())
        .flat()
        .map((item) => items.indexOf(item));
    expect(listed()).toEqual([...items.keys()]);
    expect(collection.getAnimatedTexturesInUse()).toEqual([texture]);

    collection.removePluginFromAll(object);
    collection.removeUIFromAll(ui);
    // This also takes `member` off the list, as nothing else leads to it.
    collection.removePluginSelectionFromAll(selection);
    collection.removeTransformationFromAll(state);
    collection.removeAnimationFromAll(animation);
    collection.removeTextureFromAll(texture, everything);
    collection.removeSoundFromAll(sound);
    collection.removeMaterialFromAll(material, null, everything);
    collection.removeEventFromAll(event);
    collection.removeVariableFromAll(variable);
    expect(listed()).toEqual([items.indexOf(sound)]); // by the condition
    // An emptied reference keeps its kind in the trigger and the first action, while the
    // transformation action falls back to "SELF".
    expect([triggers[0], actions[0], actions[2]].map((part) => part.object)).toEqual([
      ref("PLUGIN_SELECTION"),
      ref("PLUGIN"),
      ref("SELF"),
    ]);
  });

  it("to materials are replaced per object, and validated against the scene", () => {
    const [a, b, red, blue] = [objectAt(), objectAt(), new MaterialPBR(), new MaterialPBR()];
    // The same material is used on two objects, so a replacement that is limited to one of them
    // can be told from a general one.
    const paint = (object: typeof a) =>
      new InteractionAction("MATERIAL_SWITCHER_SPECIFIED", ref("PLUGIN", object), {
        material: ref("MATERIAL", red),
      });
    // `a` is no switcher, and below, `b` is no child of the new switcher. Validation has to empty
    // both references.
    const noSwitcher = new InteractionAction("OBJECT_SWITCHER_SPECIFIED", ref("PLUGIN", a));
    const strayChild = new InteractionAction(
      "OBJECT_SWITCHER_SPECIFIED",
      ref("PLUGIN", new ObjectSwitcher()),
      { child: ref("PLUGIN", b) },
    );
    const collection = collectionOf({ actions: [paint(a), paint(b), noSwitcher, strayChild] });
    const used = () =>
      InteractionDataHelper.getMaterialsOfMaterialSwitcherActions(collection.getAll()).map((material) =>
        material === red ? "red" : "blue",
      );

    // Naming `a` leaves the action on `b` with the red material.
    collection.replaceMaterialForAll(red, blue, a, everything);
    expect(used()).toEqual(["blue", "red"]);
    // The scene contains just the blue material, so the red one still used on `b` is emptied and
    // drops out of `used()`.
    collection.validateInteractions(null, {
      getMaterials: () => ({ contains: (material) => material === blue }),
    });
    expect([used(), noSwitcher.object, strayChild.additionalData]).toEqual([
      ["blue"],
      ref("PLUGIN"),
      { child: ref("PLUGIN") },
    ]);
  });
});
