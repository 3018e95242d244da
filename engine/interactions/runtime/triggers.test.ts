/*
 * Runs interactions from the report of an event to the effect of their actions, on a small scene
 * that is built anew for each test. Reports made straight to the dispatcher queue actions, and
 * viewer.frame, given milliseconds, then runs those that are due; after viewer.click and
 * viewer.hover the results can be read at once. Effects are observed through said, which a signal
 * fills, and through the visibility of the three objects.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { QeltEvent } from "../../core/model/qeltEvent";
import { Variable } from "../../expressions/variable";
import { MaterialPBR } from "../../materials/materialPbr";
import type { Plugin } from "../../scene/plugin/plugin";
import { PluginSelection } from "../../scene/selection/pluginSelection";
import { TextData } from "../../ui/model/widgets/textData";
import { InteractionAction } from "../model/interactionAction";
import { InteractionCondition } from "../model/interactionCondition";
import { InteractionTrigger } from "../model/interactionTrigger";
import { InteractionTriggerType, WhileTriggerPhase } from "../model/interactionTypes";
import type { ObjectReference } from "../model/objectReference";
import { ref } from "../testing/testParts";
import { TestViewer } from "../testing/testViewer";
import type { InteractionEventDispatcher } from "./interactionEventDispatcher";

let viewer: TestViewer;
let group: Plugin;
let left: Plugin;
let right: Plugin;
/** The names of the events that `say` actions have sent. */
let said: string[];

beforeEach(() => {
  viewer = new TestViewer();
  group = viewer.addObject("group");
  left = viewer.addObject("left", group);
  right = viewer.addObject("right", group);
  said = [];
  viewer.scene.interactions.sigSendEventRequest.connect(({ name }) => said.push(name));
});

/**
 * The delay is text that is evaluated as an expression in seconds, so it can also be the name of a
 * variable.
 */
const say = (text: string, delay?: string) =>
  new InteractionAction("SEND_EVENT", ref("EVENT", new QeltEvent(text)), null, delay);
const toggleSelf = (delay?: string) => new InteractionAction("VISIBILITY_TOGGLE", null, null, delay);
const hidden = () =>
  [group, left, right].filter((object) => !object.isVisible()).map((object) => object.getName());

it("ends a frame with the last crossing, when the pointer has left, entered and left again in it", () => {
  viewer.on("ON_MOUSE_ENTER", ref("PLUGIN", left), [say("enter")]);
  viewer.on("ON_MOUSE_EXIT", ref("PLUGIN", left), [say("exit")]);
  viewer.dispatcher.applyInteractionsOnMouseMoveObject(left);
  viewer.frame(0);
  // Reports exit, enter and exit. The two exits are said once, after the entry, so the last thing
  // said agrees with where the pointer is.
  for (const object of [null, left, null]) viewer.dispatcher.applyInteractionsOnMouseMoveObject(object);
  viewer.frame(0);
  expect(said).toEqual(["enter", "enter", "exit"]);
});

it("keeps an object's exit after its entry, when the pointer goes on to another in the same frame", () => {
  const both = new PluginSelection("both", null, [left, right]);
  viewer.on("ON_MOUSE_ENTER", ref("PLUGIN_SELECTION", both), [say("enter")]);
  viewer.on("ON_MOUSE_EXIT", ref("PLUGIN_SELECTION", both), [say("exit")]);
  // Reports enter, exit and enter to the same two interactions. The second entry neither runs
  // again nor moves the first one behind the exit.
  for (const object of [left, null, right]) viewer.dispatcher.applyInteractionsOnMouseMoveObject(object);
  viewer.frame(0);
  expect(said).toEqual(["enter", "exit"]);
});

it("tells whether the clicked object itself is highlighted", () => {
  const all = new PluginSelection("all", null, [left, right]);
  // The two conditions are opposites on the same trigger, so a click says exactly one of them.
  // Only left is highlighted, although the trigger covers both objects.
  for (const type of ["HIGHLIGHT_ACTIVE", "HIGHLIGHT_INACTIVE"] as const)
    viewer.on("ON_CLICK", ref("PLUGIN_SELECTION", all), [say(type)], [new InteractionCondition(type)]);
  viewer.run("HIGHLIGHT_ACTIVATE", ref("PLUGIN", left));
  viewer.click(left);
  viewer.click(right);
  expect(said).toEqual(["HIGHLIGHT_ACTIVE", "HIGHLIGHT_INACTIVE"]);
});

describe("each trigger", () => {
  const ping = new QeltEvent("ping");
  // Pairs the reference that the trigger names with the call that should fire it. References are
  // functions because the objects exist only once beforeEach has run, and the Record type demands
  // a case for every trigger type.
  const cases: Record<
    InteractionTriggerType,
    [() => ObjectReference | null, (dispatcher: InteractionEventDispatcher) => unknown]
  > = {
    ON_LOAD: [() => null, (d) => d.applyInteractionsOnLoad()],
    ON_UPDATE: [() => null, (d) => d.applyInteractionsOnUpdate()],
    ON_CLICK: [() => ref("BACKGROUND"), (d) => d.applyInteractionsOnClick()],
    ON_MOUSE_ENTER: [() => ref("PLUGIN", left), (d) => d.applyInteractionsOnMouseEnterScene(left)],
    ON_MOUSE_EXIT: [() => ref("PLUGIN", group), (d) => d.applyInteractionsOnMouseExitScene(left)],
    WHILE_HOVERING: [() => ref("PLUGIN", right), (d) => d.applyInteractionsOnMouseMoveObject(right)],
    WHILE_DRAGGING: [
      () => ref("PLUGIN", group),
      (d) => d.applyInteractionsOnMouseDrag(left, undefined, WhileTriggerPhase.Start),
    ],
    ON_EVENT: [() => ref("EVENT", ping), () => viewer.scene.qeltEventLibrary.caughtEvent("ping")],
    ON_XR_SESSION_CHANGE: [
      () => ref("XR_SESSION_DATA", "EXIT"),
      (d) => [true, false].map((entered) => d.applyInteractionsOnXRSessionChange(entered)),
    ],
  };

  it.each(Object.values(InteractionTriggerType))(
    "%s fires for its own event only, in the next frame",
    (type) => {
      viewer.scene.qeltEventLibrary.add(ping);
      // All types listen at once, so the single expected entry also shows that the others kept
      // quiet. The references allow for this: moving onto right also enters right and group, but
      // the enter trigger names left.
      for (const each of Object.values(InteractionTriggerType))
        viewer.on(each, cases[each][0](), [say(each)]);
      // The XR case reports an entry and an exit; EXIT must match only the second, and NEVER
      // neither.
      viewer.on("ON_XR_SESSION_CHANGE", ref("XR_SESSION_DATA", "NEVER"), [say("wrong")]);
      cases[type][1](viewer.dispatcher);
      expect(said).toEqual([]);
      viewer.frame(0);
      expect(said).toEqual([type]);
    },
  );
});

describe("the trigger object", () => {
  it("is the object that the trigger names, after the delay", () => {
    // The click lands on left, yet the trigger matches its parent, which becomes the trigger
    // object and has to be remembered until the delay is over.
    viewer.on("ON_CLICK", ref("PLUGIN", group), [toggleSelf("0.25")]);
    viewer.click(left);
    // Frames of 100 ms bring the wait to 0.1, 0.2 and 0.3 s, so 0.25 s is first passed in the
    // third.
    const frames = [1, 2, 3].map(() => {
      viewer.frame(100);
      return hidden();
    });
    expect(frames).toEqual([[], [], ["group"]]);
    expect(viewer.analytics).toEqual([
      ["interaction_click_triggered", { element_name: "group", type: group.type }],
    ]);
  });

  it("of a canvas trigger is the topmost object whose conditions hold, unless a trigger names one", () => {
    const interaction = viewer.on(
      "ON_CLICK",
      null,
      [toggleSelf()],
      [new InteractionCondition("VISIBILITY_SHOWN")],
    );
    viewer.click(left);
    expect(hidden()).toEqual(["group"]);
    // Group was the last match before, but now it is hidden and fails the condition, so the firing
    // found for left stands.
    viewer.click(left);
    expect(hidden()).toEqual(["group", "left"]);
    expect(viewer.analytics[0]).toEqual([
      "interaction_click_triggered",
      { element_name: "CANVAS", type: "CANVAS" },
    ]);

    // Group meets the condition again, but its canvas match has priority 0 and can't replace the 1
    // of the trigger that names right.
    group.setVisible(true);
    interaction.addTrigger(new InteractionTrigger("ON_CLICK", ref("PLUGIN", right)));
    viewer.click(right);
    expect(hidden()).toEqual(["left", "right"]);
  });
});

describe("the pointer", () => {
  it("enters and leaves only what two objects don't share", () => {
    for (const object of [group, left, right, null]) {
      const target = object ? ref("PLUGIN", object) : ref("BACKGROUND");
      viewer.on("ON_MOUSE_ENTER", target, [say(`+${object?.getName() ?? "space"}`)]);
      viewer.on("ON_MOUSE_EXIT", target, [say(`-${object?.getName() ?? "space"}`)]);
    }
    // Going from right to group still enters group, although it is an ancestor of right, because
    // the target itself is always reported. Interactions for group are registered first, yet left
    // is said before it: firing follows the order of the reported objects.
    const moves = [left, left, right, group, left, null].map((object) => {
      viewer.hover(object);
      return said.splice(0).join(" ");
    });
    expect(moves).toEqual([
      "-space +left +group",
      "",
      "-left +right",
      "-right +group",
      "-group +left",
      "-left -group +space",
    ]);
  });

  it("distinguishes the entries of a widget", () => {
    const [widget, red] = [new TextData(), new MaterialPBR()];
    viewer.on("ON_CLICK", ref("UI", widget), [say("red")]).getTriggers()[0].subObject = ref("MATERIAL", red);
    // No entry and an entry of a different material both fail, since the trigger asks for red
    // itself.
    for (const entry of [undefined, new MaterialPBR(), red]) {
      viewer.dispatcher.applyInteractionsOnClick(widget, entry);
      viewer.frame(0);
    }
    expect(said).toEqual(["red"]);
  });

  it("fires nothing of a type that the embedding page has switched off", () => {
    const types = ["ON_CLICK", "ON_MOUSE_ENTER", "ON_MOUSE_EXIT", "WHILE_HOVERING"] as const;
    for (const type of types) {
      viewer.on(type, null, [say(type)]);
      viewer.dispatcher.disabledInteractions.add(type);
    }
    viewer.dispatcher.sigClickAnywhere.connect(() => said.push("clicked"));
    viewer.hover(left);
    viewer.click(left);
    expect(said).toEqual([]);
  });

  it("leaves a drag to the camera when no interaction takes it", () => {
    viewer.on("WHILE_DRAGGING", ref("PLUGIN", left), [say("drag")]);
    // The result says whether an interaction took the drag, and is known without waiting for a
    // frame.
    expect([right, left].map((object) => viewer.dispatcher.applyInteractionsOnMouseDrag(object))).toEqual([
      false,
      true,
    ]);
  });
});

describe("the queue", () => {
  it("runs an interaction once per frame, also when two trigger each other", () => {
    const a = viewer.on("ON_CLICK", null, [say("a")]);
    const b = viewer.on("ON_EVENT", null, [
      say("b"),
      new InteractionAction("INTERACTION_TRIGGER", ref("INTERACTION", a)),
    ]);
    // Closes the circle, which is possible only now that b exists. Without the limit of one run
    // per frame, a and b would keep queueing each other.
    a.addAction(new InteractionAction("INTERACTION_TRIGGER", ref("INTERACTION", b)));
    viewer.dispatcher.applyInteractionsOnClick();
    viewer.click();
    expect([said, viewer.scene.interactions.hasPendingActions()]).toEqual([["a", "b"], false]);
  });

  it("follows a delay that changes while an action waits", () => {
    const wait = new Variable({ name: "wait", input: "9" });
    viewer.scene.variableLibrary.add(wait);
    viewer.on("ON_CLICK", null, [say("late", "wait"), say("early")]);
    viewer.click();
    viewer.frame(100);
    wait.input = "0.1";
    // No time passes here: 0.1 s have already been waited, and the delay is evaluated anew instead
    // of staying at the 9 s it had when queued.
    viewer.frame(0);
    expect(said).toEqual(["early", "late"]);
  });

  it("drops interrupted actions, and fires their interaction again", () => {
    viewer.on("ON_CLICK", null, [say("click")]);
    viewer.dispatcher.applyInteractionsOnClick();
    viewer.scene.interactions.interruptInteractions();
    viewer.frame(0);
    expect(said).toEqual([]);
    // Shows that the dropped actions don't leave the interaction marked as queued, which would
    // swallow this click.
    viewer.click();
    expect(said).toEqual(["click"]);
  });

  it("loses and repeats nothing when a screenshot renders a frame inside a frame", () => {
    const interaction = viewer.on("ON_CLICK", null, [
      say("before"),
      new InteractionAction("TAKE_SCREENSHOT", null, null, "0.01"),
      say("after"),
    ]);
    interaction.addAction(
      new InteractionAction("INTERACTION_TRIGGER", ref("INTERACTION", interaction), null, "0.01"),
    );
    viewer.dispatcher.applyInteractionsOnClick();
    // 16 ms exceed both delays of 0.01 s, so the screenshot and the interaction's trigger on
    // itself come due in this frame. The trigger must not start a second round.
    viewer.frame(16);
    expect([said, viewer.scene.interactions.hasPendingActions()]).toEqual([["before", "after"], false]);
  });

  it("takes every screenshot of a click, although each renders a frame", () => {
    // A spy without an implementation calls through, so the nested frames really happen.
    const render = vi.spyOn(viewer.services.renderer, "renderToImage");
    const actions = Array.from({ length: 24 }, () => new InteractionAction("TAKE_SCREENSHOT"));
    viewer.on("ON_CLICK", null, actions);
    viewer.click();
    expect(render).toHaveBeenCalledTimes(24);
  });

  it("lists the interactions of a trigger without running them", () => {
    const { interactions } = viewer.scene;
    const onLeft = viewer.on("ON_CLICK", ref("PLUGIN", left), [say("left")]);
    viewer.on("ON_CLICK", null, [say("anywhere")]);
    const found = interactions.getInteractionsByTrigger({ type: "ON_CLICK", object: ref("PLUGIN", left) });
    expect(found.map(({ interaction }) => interaction.getName())).toEqual([onLeft.getName()]);
    expect(interactions.hasPendingActions()).toBe(false);
  });

  it("keeps to the previewed part of a scene, outside of which conditions hold", () => {
    const hide = (object: Plugin) => new InteractionAction("VISIBILITY_HIDE", ref("PLUGIN", object));
    const interaction = viewer.on(
      "ON_CLICK",
      null,
      [hide(left), hide(right)],
      [new InteractionCondition("VISIBILITY_HIDDEN", ref("PLUGIN", group))],
    );
    // Group is visible, so its condition would normally fail, but it lies outside the preview and
    // counts as met. Right lies outside too, and its action is skipped.
    viewer.scene.interactions.setPreviewableData([interaction], [left]);
    viewer.click();
    expect(hidden()).toEqual(["left"]);
  });

  it("is empty in the next project", () => {
    viewer.on("ON_CLICK", null, [say("old", "0.1")]);
    viewer.click();
    viewer.scene.clearLibraryData();
    // Long enough for the 0.1 s delay, so silence means that the waiting action was dropped with
    // the old data.
    viewer.frame(100);
    expect([said, viewer.scene.interactions.isEmpty()]).toEqual([[], true]);
  });
});
