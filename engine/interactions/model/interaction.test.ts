/*
 * Pins down how interactions and their parts behave under editing: which references a type
 * accepts, who owns an action's expressions, what each edit reports, which events a trigger
 * matches, and how parts are removed and put back by id. The parts are real ones that refer to
 * simple test objects, with no interaction library around them. Several tests count or list the
 * reports of `sigChange`, so a superfluous report fails them just as a lost one does.
 */
import { describe, expect, it } from "vitest";
import { Expression } from "../../expressions/expression";
import { MaterialPBR } from "../../materials/materialPbr";
import { PluginSelection } from "../../scene/selection/pluginSelection";
import { recordChanges, TestObject } from "../../scene/testing/testObjects";
import { TextData } from "../../ui/model/widgets/textData";
import { ref } from "../testing/testParts";
import { Interaction } from "./interaction";
import { InteractionAction } from "./interactionAction";
import { InteractionCondition } from "./interactionCondition";
import { InteractionConditionGroup } from "./interactionConditionGroup";
import { InteractionGroup } from "./interactionGroup";
import { InteractionTrigger } from "./interactionTrigger";

const box = new TestObject("Box");
const ball = new TestObject("Ball");

describe("references", () => {
  // Each row has a part, the reference given to it and the one it then holds. A material switcher
  // keeps SELF, but an object switcher falls back to a PLUGIN reference without an object.
  it.each([
    [new InteractionTrigger("WHILE_DRAGGING", ref("PLUGIN", box)), ref("BACKGROUND"), ref("CANVAS")],
    [new InteractionTrigger("ON_LOAD"), ref("PLUGIN", box), {}],
    [new InteractionAction("OBJECT_SWITCHER_SPECIFIED", ref("PLUGIN", box)), ref("SELF"), ref("PLUGIN")],
    [new InteractionAction("MATERIAL_SWITCHER_SPECIFIED"), ref("SELF"), ref("SELF")],
    [new InteractionAction("HIGHLIGHT_TOGGLE", ref("ALL")), ref("ANY"), ref("SELF")],
    [new InteractionCondition("HIGHLIGHT_ACTIVE"), ref("ANY"), ref("ANY")],
    [new InteractionAction("OPEN_LINK"), ref("CAMERA"), ref("VOID")],
  ])("of a kind that the type doesn't allow give way to its default (%#)", (part, given, held) => {
    part.object = given;
    expect(part.object).toEqual(held);
  });

  it("reset what belongs to them, but an action's type doesn't", () => {
    const action = new InteractionAction();
    action.object = ref("UI", new TextData());
    expect(action.additionalData).toEqual({ relativeTo: ref("SELF"), autoHide: false });
    // The action's target survives the new type, whereas the condition below loses both its target
    // and its data.
    action.type = "CAMERAS";
    expect(action.object.type).toBe("UI");

    const condition = new InteractionCondition("VISIBILITY_SHOWN", ref("PLUGIN", box));
    condition.type = "BREAKPOINT_WIDTH";
    expect([condition.object, condition.additionalData]).toEqual([
      ref("VOID"),
      { operator: "LESS_THAN_OR_EQUAL", size: 767 },
    ]);

    const trigger = new InteractionTrigger("ON_CLICK", ref("PLUGIN", box), ref("ANY"));
    // Null leaves ANY in place, while a new object drops the entry altogether.
    trigger.subObject = null;
    expect(trigger.subObject).toEqual(ref("ANY"));
    trigger.object = ref("PLUGIN", ball);
    expect(trigger.subObject).toBeUndefined();
  });
});

it("lets an action own its expressions and report their changes", () => {
  const expression = new Expression({ input: "1" });
  const action = new InteractionAction("SET_VARIABLE", null, { expression }, "2");
  const interaction = new Interaction("A", { actions: [action] });
  const takeChanges = recordChanges(interaction);
  // The delay comes first, evaluated from "2". The second expression is the action's own copy,
  // with the interaction as its `self`.
  const [delay, own] = action.getExpressions();
  expect([own === expression, own.context.self === interaction, delay.value]).toEqual([false, true, 2]);

  // Neither line may report: the first edits the caller's expression, not the action's copy, and
  // the second sets data with the same contents.
  expression.input = "3";
  action.additionalData = { ...action.additionalData };
  expect(takeChanges()).toEqual([]);
  own.input = "4";
  expect(takeChanges()).toEqual(["ACTION"]);
  expect(action.clone().equals(action)).toBe(false);
});

it("reports each edit once, and nothing for edits that change nothing", () => {
  const interaction = new Interaction();
  const types: string[] = [];
  interaction.sigChange.connect(({ type }) => types.push(type));
  const [trigger, action, conditions] = [
    new InteractionTrigger(),
    new InteractionAction(),
    new InteractionConditionGroup(),
  ];
  const folder = new InteractionGroup("Folder");
  // The rows build on one another: the folder is assigned before it is renamed, and parts are
  // added before their own edits are expected to reach the interaction.
  const edits: [() => unknown, string][] = [
    [() => interaction.setName("B"), "NAME"],
    [() => interaction.setStateField("disable", true), "DEFAULT"],
    [() => interaction.setGroup(folder), "GROUP"],
    [() => folder.setName("Other"), "GROUP"],
    [() => interaction.addTrigger(trigger), "TRIGGERS"],
    [() => Object.assign(trigger, { type: "ON_CLICK" }), "TRIGGER"],
    [() => interaction.addConditionGroup(conditions), "CONDITIONS_AND"],
    [() => Object.assign(conditions.getConditions()[0], { type: "EXPRESSION" }), "CONDITIONS_OR"],
    [() => interaction.addAction(action), "ACTIONS"],
    [() => Object.assign(action, { type: "VISIBILITY_HIDE" }), "ACTION"],
    [() => interaction.deleteActionById(action.databaseId), "ACTIONS"],
  ];
  // The second run repeats an edit already in force and has to stay silent. `splice(0)` empties
  // the list while reading it, so each row must yield exactly one report.
  for (const [edit, type] of edits) {
    edit();
    edit();
    expect(types.splice(0)).toEqual([type]);
  }
  // The last row deleted the action, so its edits no longer reach the interaction. Deleting the
  // condition that the group came with is silent as well.
  action.type = "VISIBILITY_SHOW";
  conditions.deleteConditionById(conditions.getConditions()[0].databaseId);
  expect(types).toEqual([]);

  // Copying gives a single DEFAULT report, although it brings in actions too. The disabled state
  // set above survives, and the action arrives as a separate one of the same type.
  interaction.copy(new Interaction("C", { actions: [action] }));
  expect([
    types,
    interaction.isDisabled(),
    interaction.hasAction(action),
    interaction.getActions()[0].type,
  ]).toEqual([["DEFAULT"], true, false, "VISIBILITY_SHOW"]);
});

it("matches events by object, entry and selection", () => {
  const ui = ref("UI", new TextData());
  const red = ref("MATERIAL", new MaterialPBR());
  const selection = ref("PLUGIN_SELECTION", new PluginSelection("S", null, [box]));
  // Columns: the trigger's object and entry, the event's object and entry, and whether they match.
  // ANY needs some entry, so it fails on null. Without an entry of its own, the interface trigger
  // fails once the event names one, but the selection trigger still matches.
  const cases = [
    [ref("PLUGIN", box), null, ref("PLUGIN", box), null, true],
    [ref("PLUGIN", box), null, ref("PLUGIN", ball), null, false],
    [ref("PLUGIN"), null, ref("PLUGIN", box), null, false],
    [ui, ref("ANY"), ui, red, true],
    [ui, ref("ANY"), ui, null, false],
    [ui, null, ui, red, false],
    [ui, red, ui, red, true],
    [ui, red, ui, ref("MATERIAL", new MaterialPBR()), false],
    [selection, null, ref("PLUGIN", box), red, true],
    [selection, null, ref("PLUGIN", ball), null, false],
  ] as const;
  const fired = cases.map(([own, ownEntry, object, subObject]) =>
    new InteractionTrigger("ON_CLICK", own, ownEntry).matches({ type: "ON_CLICK", object, subObject }),
  );
  expect(fired).toEqual(cases.map((row) => row[4]));
});

describe("parts by id", () => {
  const interaction = new Interaction();
  const group = new InteractionConditionGroup();

  it.each([
    [
      interaction,
      InteractionTrigger,
      "addTrigger hasTrigger getTriggerById getNextTriggerById deleteTriggerById",
    ],
    [interaction, InteractionAction, "addAction hasAction getActionById getNextActionById deleteActionById"],
    [
      interaction,
      InteractionConditionGroup,
      "addConditionGroup hasConditionGroup getConditionGroupById getNextConditionGroupById deleteConditionsGroupById",
    ],
    [
      group,
      InteractionCondition,
      "addCondition hasCondition getConditionById getNextConditionById deleteConditionById",
    ],
  ])("let an editor put a deleted one back in its place (%#)", (owner, Part, names) => {
    // `bind` is needed because the methods are called without `owner` in front.
    const [add, has, get, getNext, remove] = names
      .split(" ")
      .map((name) => Reflect.get(owner, name).bind(owner));
    const [first, second] = [new Part(), new Part()];
    let changes = 0;
    owner.sigChange.connect(() => changes++);
    for (const part of [first, second, second]) add(part);

    // Read before the removal, while the id still has a place in the list. Passing it to `add`
    // puts `first` back in front of `second`.
    const next = getNext(first.databaseId);
    remove(first.databaseId);
    expect([has(first), get(first.databaseId), has(second)]).toEqual([false, null, true]);
    add(first, next);
    expect(get(first.databaseId)).toBe(first);
    expect(getNext(first.databaseId)).toBe(second);
    // Four reports: two additions, one removal and one return. Adding `second` again isn't
    // counted, as it changes nothing.
    expect([getNext(second.databaseId), changes]).toEqual([null, 4]);
  });
});
