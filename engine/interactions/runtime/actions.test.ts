/*
 * Runs interactions against a test viewer and checks what they leave behind in the scene, in the
 * signals sent out and in the conditions that hold. Most tests run actions directly; others
 * register an interaction and then click, hover or drag. Time passes only through explicit frames,
 * so expected positions can be worked out exactly. Reading results through conditions tests
 * actions and conditions against each other. The viewer and its two objects are shared variables
 * that are rebuilt before each test.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { Vector3 } from "../../core/math";
import { QeltEvent } from "../../core/model/qeltEvent";
import { Expression } from "../../expressions/expression";
import { Variable } from "../../expressions/variable";
import { BackgroundType } from "../../materials/environment/bgOptions";
import { MaterialPBR } from "../../materials/materialPbr";
import { Camera } from "../../scene/cameras/camera";
import { ObjectSwitcher } from "../../scene/groups/objectSwitcher";
import type { Plugin } from "../../scene/plugin/plugin";
import { PluginSelection } from "../../scene/selection/pluginSelection";
import { GIFTexture } from "../../textures/animated/gifTexture";
import { Sound } from "../../textures/sound";
import { TextData } from "../../ui/model/widgets/textData";
import { Animation } from "../animation/animation";
import { PointerDragHelper } from "../drag/pointerDragHelper";
import type { ActionData, ConditionData } from "../model/additionalData";
import { InteractionAction } from "../model/interactionAction";
import { InteractionCondition } from "../model/interactionCondition";
import * as types from "../model/interactionTypes";
import {
  type InteractionActionType,
  type InteractionConditionType,
  WhileTriggerPhase,
} from "../model/interactionTypes";
import type { ObjectReference } from "../model/objectReference";
import { ref, rounded, timing } from "../testing/testParts";
import { TestViewer } from "../testing/testViewer";
import { TransformationState, type TransformationTarget } from "../transitions/transformationState";

/**
 * Filled anew before each test, so helpers and callbacks may read them only while a test runs, not
 * while the suites are being declared.
 */
let viewer: TestViewer;
let box: Plugin;
let ball: Plugin;
let both: ObjectReference;

beforeEach(() => {
  viewer = new TestViewer();
  box = viewer.addObject("box");
  ball = viewer.addObject("ball");
  // The selection holds the same two objects, so a change made through it can be read from `box`
  // and `ball`, and the other way round.
  both = ref("PLUGIN_SELECTION", new PluginSelection("Both", null, [box, ball]));
  viewer.scene.generateBaseStateMap(false);
});

// The console outlives the viewer of a test, so a spy left on it would swallow or count the
// messages of the next one.
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

/** The last word of each condition of a family that holds now. */
function holding(
  family: Readonly<Record<string, InteractionConditionType>>,
  object: ObjectReference | null,
  data?: ConditionData,
): string {
  // The words follow the order in which the family lists its conditions, so expectations such as
  // "ACTIVE PLAYING" depend on that order. If none holds, the result is an empty string.
  const met = Object.values(family).filter((type) =>
    viewer.holds(new InteractionCondition(type, object, data)),
  );
  return met.map((type) => type.split("_").at(-1)).join(" ");
}

/**
 * Gives an object exactly the named materials, and returns them in the order of the names.
 */
function paint(object: Plugin, ...names: string[]): MaterialPBR[] {
  const defaults = object.getMaterialList();
  const materials = names.map((name) => {
    const material = new MaterialPBR();
    material.setName(name);
    viewer.scene.getMaterials().add(material);
    object.addMaterialToList(null, material, true, false);
    return material;
  });
  // The defaults go last, so that the object has a material at every moment in between. They were
  // read before the loop, which keeps the new ones out of this list.
  for (const material of defaults) object.removeMaterialFromList(null, material);
  return materials;
}

/** Lets asynchronous actions finish. */
const settle = () => new Promise((resolve) => setTimeout(resolve));

// A selection counts as shown or hidden only when its objects agree.
describe("visibility", () => {
  const shown = (object: ObjectReference) => holding(types.InteractionObjectNodeConditionType, object);

  it("of objects, which toggle one by one", () => {
    viewer.run("VISIBILITY_HIDE", ref("PLUGIN", box));
    // The box was hidden and the ball was not, so toggling swaps them instead of giving both one
    // value. The mixed selection then meets neither condition, and nor does "SELF" without a
    // trigger object.
    viewer.run("VISIBILITY_TOGGLE", both);
    expect([ref("PLUGIN", box), ref("PLUGIN", ball), both, ref("SELF")].map(shown)).toEqual([
      "SHOWN",
      "HIDDEN",
      "",
      "",
    ]);
    // Without an object of its own, the action falls back to the trigger object, here the ball.
    // With the box shown already, both agree again.
    viewer.run("VISIBILITY_SHOW", null, null, ball);
    expect(shown(both)).toBe("SHOWN");
  });

  it("of interfaces, which are placed at the trigger object", () => {
    const panel = ref("UI", new TextData());
    const requests: unknown[] = [];
    viewer.scene.interactions.sigUiActionRequest.connect(({ value, relativeTo, autoHide }) =>
      requests.push([value, relativeTo?.data === box, autoHide]),
    );
    // The panel starts out shown, so the toggle asks for false. The request carries the box as the
    // object to place the panel at.
    viewer.run("VISIBILITY_TOGGLE", panel, null, box);
    expect([requests, shown(panel)]).toEqual([[[false, true, false]], "HIDDEN"]);
  });
});

describe("switchers", () => {
  it("step through variants and back through those used", () => {
    const switcher = viewer.add(new ObjectSwitcher());
    const variants = ["a", "b", "c"].map((name) => viewer.addObject(name, switcher));
    const child = { child: ref("PLUGIN", variants[1]) };
    // The switcher starts at "a". With nothing used before, the first step changes nothing;
    // PREVIOUS then wraps round to "c", and NEXT wraps back to "a".
    const steps = [
      "PREVIOUSLY_USED",
      "PREVIOUS",
      "NEXT",
      "SPECIFIED",
      "PREVIOUSLY_USED",
      "PREVIOUSLY_USED",
    ] as const;
    const seen = steps.map((step) => {
      viewer.run(`OBJECT_SWITCHER_${step}`, ref("PLUGIN", switcher), child);
      return `${switcher.getActiveChild()?.getName()} ${holding(types.InteractionObjectSwitcherConditionType, ref("PLUGIN", switcher), child)}`;
    });
    // After "b", stepping back twice gives "a" and then "c". The history is walked backwards, so a
    // second step does not return to "b". The condition asks for variant "b", which is active only
    // after SPECIFIED.
    expect(seen).toEqual(["a INACTIVE", "c INACTIVE", "a INACTIVE", "b ACTIVE", "a INACTIVE", "c INACTIVE"]);
  });

  it("step through the materials of everything below an object", () => {
    // The lid is a child of the box and not in the selection itself, so it changes only because
    // the switch reaches down the tree.
    const lid = viewer.addObject("lid", box);
    const material = { material: ref("MATERIAL", paint(box, "red", "green", "blue")[1]) };
    paint(lid, "oak", "ash");
    const seen = (["PREVIOUSLY_USED", "PREVIOUS", "NEXT", "SPECIFIED", "PREVIOUSLY_USED"] as const).map(
      (step) => {
        viewer.run(`MATERIAL_SWITCHER_${step}`, both, material);
        return `${[box, lid].map((object) => object.getActiveMaterial()?.getName())} ${holding(types.InteractionMaterialSwitcherConditionType, ref("PLUGIN", box), material)}`;
      },
    );
    // Each object has its own list and its own history. The lid has no "green" and keeps "oak" in
    // the fourth step; the last step therefore takes it back to "ash", which it wore before "oak",
    // while the box returns to "red".
    expect(seen).toEqual([
      "red,oak INACTIVE",
      "blue,ash INACTIVE",
      "red,oak INACTIVE",
      "green,oak ACTIVE",
      "red,ash INACTIVE",
    ]);
  });

  it("leave alone what has nothing to switch", () => {
    const empty = viewer.add(new ObjectSwitcher());
    // The box is no switcher and the other object is a switcher without children. Both are reached
    // as trigger objects, and the step must pass over them without an error.
    for (const object of [box, empty]) viewer.run("OBJECT_SWITCHER_NEXT", null, null, object);
    expect(empty.getActiveChildId()).toBe("");
  });
});

describe("playing", () => {
  it("animations", () => {
    const animation = Object.assign(new Animation(), { end: 1 });
    // The keys put x at 2 for time 0 and at 12 for time 1, so x is 10 * time + 2 in between.
    for (const time of [0, 1])
      animation.setKeyframe(null, {
        plugin: box,
        path: "position_x",
        time,
        value: 10 * time + 2,
        interpolationType: "LINEAR",
      });
    viewer.scene.animations.add(animation);
    const target = ref("ANIMATION", animation);
    const steps = [
      ["PLAY", 4],
      ["PAUSE", 4],
      ["PLAY", 12],
      ["PLAY", 1],
      ["STOP", 1],
    ] as const;
    const seen = steps.map(([step, frames]) => {
      viewer.run(`ANIMATION_${step}`, target);
      // A frame of 62.5 ms is 1/16 of a second, which floating point holds exactly, so the sums
      // need no rounding. Four frames make 0.25 s and x = 4.5.
      for (let i = 0; i < frames; i++) viewer.frame(62.5);
      return `${box.getPosition().x} ${holding(types.InteractionAnimationConditionType, target)}`;
    });
    // Pausing keeps the time, so twelve more frames reach 1 s and x = 12. Playing a finished
    // animation starts over: one frame gives 2.625. Stopping returns the box to 0, where it stood
    // before, and not to the 2 of the first key.
    expect(seen).toEqual(["4.5 PLAYING", "4.5 PAUSED", "12 FINISHED", "2.625 PLAYING", "0 STOPPED"]);
    // With `metConditionType` false each condition is negated, so a stopped animation meets all
    // but STOPPED.
    expect(holding(types.InteractionAnimationConditionType, target, { metConditionType: false })).toBe(
      "PLAYING PAUSED FINISHED",
    );
  });

  it("textures", async () => {
    const texture = new GIFTexture(new Blob(), "Flame");
    // Loading, duration and frame changes are replaced, because the empty blob holds no image to
    // decode.
    vi.spyOn(texture, "load").mockResolvedValue(undefined as never);
    vi.spyOn(texture, "getDuration").mockReturnValue(100);
    vi.spyOn(texture, "changeFrame").mockReturnValue();
    const { textureAnimator } = viewer.scene.getTextures();
    textureAnimator.canPlay();
    textureAnimator.updateUsedTextures([texture], [texture]);
    const target = ref("TEXTURE_ANIMATION", texture);
    const seen = (["PLAY", "PAUSE", "PLAY", "STOP"] as const).map((step) => {
      viewer.run(`TEXTURE_ANIMATION_${step}`, target, { repeat: false });
      viewer.frame(60);
      return holding(types.InteractionTextureAnimationConditionType, target);
    });
    // The duration is 100 and each frame adds 60. The second PLAY goes on from 60 and passes the
    // end at 120; had it started over, the state would still be PLAYING. Without repeating, it
    // finishes there.
    expect(seen).toEqual(["PLAYING", "PAUSED", "FINISHED", "STOPPED"]);
    await settle();
  });

  it("sounds", async () => {
    const sound = new Sound("Bell", new Blob());
    // The audio functions are replaced, so the states follow from the calls alone and nothing has
    // to be decoded or heard.
    const generateAudio = vi.spyOn(sound, "generateAudio").mockResolvedValue();
    const hasSources = vi.spyOn(sound, "hasAudioSources").mockReturnValue(true);
    vi.spyOn(sound, "resume").mockReturnValue();
    const target = ref("SOUND", sound);
    const seen: string[] = [];
    // The null step runs no action. It stands for the sound ending by itself, which shows as
    // having no audio sources left.
    for (const step of ["PLAY", "PAUSE", "PLAY", null, "STOP"] as const) {
      if (step) viewer.run(`SOUND_${step}`, target);
      else hasSources.mockReturnValue(false);
      // Actions on sounds finish asynchronously, so their condition is read only after the pending
      // promises.
      await settle();
      seen.push(holding(types.InteractionSoundConditionType, target));
    }
    // Two PLAY steps lead to one call of `generateAudio`, as the second one resumes the paused
    // sound.
    expect([seen, generateAudio.mock.calls]).toEqual([
      ["PLAYING", "PAUSED", "PLAYING", "FINISHED", "STOPPED"],
      [[false, 0.5, expect.any(Function)]],
    ]);
  });
});

describe("moving", () => {
  // Builds the data for a move to x along one axis. With the default of zero seconds the object is
  // there at once, and tests can read its position without waiting for the end of a transition.
  function stateData(target: TransformationTarget, x: number, seconds = 0): ActionData {
    const state = new TransformationState();
    viewer.scene.transformationStates.add(state);
    state.setTarget(target);
    state.setPosition(new Vector3(x, 0, 0));
    return { transformation: ref("TRANSFORMATION_STATE", state), ...timing(seconds) };
  }

  it("to a state and back", () => {
    const data = stateData("Object", 8, 1);
    const afterFrame = (deltaTime: number) => {
      viewer.frame(deltaTime);
      return `${box.getPosition().x} ${ball.getPosition().x} ${holding(types.InteractionTransformationStateConditionType, both, data)}`;
    };
    viewer.run("TRANSFORMATION_STATE", both, data);
    // A quarter of the one second brings both objects a quarter of the way to 8. The state counts
    // as active from the start of the move, not from its end.
    expect([afterFrame(250), afterFrame(750)]).toEqual(["2 2 ACTIVE PLAYING", "8 8 ACTIVE FINISHED"]);
    // A reference without a state leads back to where the objects began. Half a second later they
    // are halfway, at 4, and the condition, which still asks for the first state, no longer holds.
    viewer.run("TRANSFORMATION_STATE", both, { ...data, transformation: ref("TRANSFORMATION_STATE") });
    expect(afterFrame(500)).toBe("4 4 INACTIVE");
  });

  it("to whichever object was the trigger", () => {
    const data = stateData("Trigger", 1);
    const marker = viewer.addObject("marker");
    ball.setPosition(new Vector3(0, 5, 0));
    const reached = [box, ball].map((clicked) => {
      viewer.run("TRANSFORMATION_STATE", ref("PLUGIN", marker), data, clicked);
      return rounded(marker.getPosition());
    });
    // The state's x of 1 is added to the position of whichever object was clicked, so the ball at
    // y 5 gives [1, 5, 0]. The state itself still targets "Trigger" afterwards; resolving the
    // target must not write to it, or the second click would use the first one's pose.
    expect([reached, viewer.scene.transformationStates.getAll()[0].getTarget()]).toEqual([
      [
        [1, 0, 0],
        [1, 5, 0],
      ],
      "Trigger",
    ]);
  });

  it.each([
    [true, [5, 0, 0], [5, 0, 3]],
    [false, [7, 0, 0], [7, 0, 0]],
  ])("with a drag, keeping the offset: %s", (pointerPivotKeepOffset, boxAt, ballAt) => {
    // Only the ball stands away from the origin, so its z of 3 shows whether its distance from the
    // box survives the drag.
    ball.setPosition(new Vector3(0, 0, 3));
    // The state's x of 2 counts only when the offset is not kept: the pointer ends at x 5, and
    // both objects land at 5 + 2 = 7. With the offset kept, the state's pose is left out and the
    // ball keeps its z of 3.
    viewer.on("WHILE_DRAGGING", both, [
      new InteractionAction("TRANSFORMATION_STATE", both, {
        ...stateData("Pointer", 2),
        pointerPivotKeepOffset,
      }),
    ]);
    const helper = new PointerDragHelper();
    helper.dragStart(box);
    // The pointer moves in all three phases, the last time at the end. A transformation runs in
    // each phase, so the result must belong to 0.75 and not to the 0.6 before it.
    for (const [x, phase] of [
      [0.5, WhileTriggerPhase.Start],
      [0.6, WhileTriggerPhase.While],
      [0.75, WhileTriggerPhase.End],
    ] as const) {
      viewer.dispatcher.applyInteractionsOnMouseDrag(
        box,
        helper.drag(viewer.camera, { x, y: 0.5 })?.transforms,
        phase,
      );
      // Queued actions run when a frame advances the queue, so each phase gets a frame of its own.
      viewer.frame(16);
    }
    expect([box, ball].map((object) => rounded(object.getPosition()))).toEqual([boxAt, ballAt]);
  });

  it("to look at the trigger object, and not without one", () => {
    const debug = vi.spyOn(console, "debug").mockImplementation(() => {});
    ball.setPosition(new Vector3(0, 5, 0));
    const data: ActionData = {
      lookAtTarget: "Trigger",
      lookAtTrackAxis: "X",
      lookAtUpAxis: "Z",
      ...timing(1),
    };
    const afterFrame = (deltaTime: number) => {
      viewer.frame(deltaTime);
      return `${rounded(box.getEuler())[2]} ${holding(types.InteractionLookAtConditionType, ref("PLUGIN", box), { lookat: ref("LOOK_AT", ball) })}`;
    };
    // No trigger object is passed, so there is nothing to look at: the action logs a message and
    // leaves the box unturned.
    viewer.run("LOOK_AT", ref("PLUGIN", box), data);
    expect([afterFrame(500), debug.mock.calls]).toEqual([
      "0 INACTIVE",
      [["LookAt target is undefined, skipping lookAt action"]],
    ]);
    viewer.run("LOOK_AT", ref("PLUGIN", box), data, ball);
    // The ball lies along y, so pointing the x axis at it takes a quarter turn about z, 1.5708 in
    // radians. Half the second gives half of it, 0.7854.
    expect([afterFrame(500), afterFrame(500)]).toEqual(["0.7854 ACTIVE PLAYING", "1.5708 ACTIVE FINISHED"]);
  });
});

it("highlights objects, or all of them", () => {
  const steps = [
    ["ACTIVATE", ref("PLUGIN", box)],
    ["TOGGLE", ref("PLUGIN", ball)],
    ["TOGGLE", ref("PLUGIN", box)],
    ["DEACTIVATE", both],
    ["TOGGLE", ref("ALL")],
    ["TOGGLE", ref("ALL")],
  ] as const;
  const seen = steps.map(([step, object]) => {
    viewer.run(`HIGHLIGHT_${step}`, object);
    return [ref("PLUGIN", box), both, ref("ANY"), ref("ALL")]
      .map((each) => holding(types.InteractionHighlightConditionType, each)[0])
      .join("");
  });
  // With only the box highlighted the letters are "AIAI": the selection and "ALL" need every
  // object, "ANY" needs one. Unlike visibility, a mixed selection counts as inactive.
  expect(seen).toEqual(["AIAI", "AAAA", "IIAI", "IIII", "AAAA", "IIII"]);
});

it("enables, disables and triggers interactions", () => {
  const target = ref(
    "INTERACTION",
    viewer.on("ON_EVENT", null, [new InteractionAction("VISIBILITY_TOGGLE", ref("PLUGIN", box))]),
  );
  const seen = (["DISABLE", "TRIGGER", "ENABLE", "TRIGGER", "TOGGLE"] as const).map((step) => {
    viewer.run(`INTERACTION_${step}`, target);
    return `${holding(types.InteractionInteractionConditionType, target)} ${box.isVisible()}`;
  });
  // TRIGGER has no effect while the interaction is disabled, and the box stays visible. Once
  // enabled, the same action toggles it. Triggering does not enable anything by itself.
  expect(seen).toEqual(["DISABLED true", "DISABLED true", "ENABLED true", "ENABLED false", "DISABLED false"]);
});

it("sets variables and sends events, which formulas and other interactions see in the same frame", () => {
  const [count, ping] = [new Variable({ name: "count", input: "0" }), new QeltEvent("ping")];
  viewer.scene.variableLibrary.add(count);
  viewer.scene.qeltEventLibrary.add(ping);
  const formula = (input: string) =>
    new InteractionCondition("EXPRESSION", ref("EXPRESSION", new Expression({ input })));
  // The order matters: the variable is set before the event is sent, so the conditions of the
  // listening interaction already see the new count.
  viewer.on("ON_CLICK", null, [
    new InteractionAction("SET_VARIABLE", ref("VARIABLE", count), {
      expression: new Expression({ input: "count + 1" }),
    }),
    new InteractionAction("SEND_EVENT", ref("EVENT", ping)),
  ]);
  viewer.on(
    "ON_EVENT",
    ref("EVENT", ping),
    [new InteractionAction("VISIBILITY_TOGGLE", ref("PLUGIN", box))],
    [formula("0"), formula("count > 1")],
    [formula("count < 3")],
  );
  const seen = [1, 2, 3].map(() => {
    viewer.click();
    return `${count.value} ${box.isVisible()}`;
  });
  // At 1, "count > 1" fails. At 2 both lists hold and the box is hidden. At 3, "count < 3" fails,
  // so the box stays hidden instead of being toggled back.
  expect(seen).toEqual(["1 true", "2 false", "3 false"]);
});

describe("the viewer", () => {
  it("is asked for cameras and sessions", () => {
    const camera = ref("CAMERA", viewer.add(new Camera()));
    const asked: unknown[] = [];
    const { interactions } = viewer.scene;
    // The scene only sends requests, and the listeners here take the place of whoever answers
    // them. The camera action has no data, so the duration of 1 and the interpolation are its
    // defaults.
    interactions.sigCameraRequest.connect(({ duration, interpolationType }) =>
      asked.push(duration, interpolationType),
    );
    interactions.sigXRSessionRequest.connect((enter) => asked.push(enter));
    interactions.sigARSessionRequest.connect(() => asked.push("AR"));
    expect(holding(types.InteractionCameraConditionType, camera)).toBe("INACTIVE");
    viewer.run("CAMERAS", camera);
    for (const type of ["ENTER_XR", "EXIT_XR", "ENTER_AR"] as const) viewer.run(type);
    expect([asked, holding(types.InteractionCameraConditionType, camera)]).toEqual([
      [1, "HERMITE_NORMALIZED", true, false, "AR"],
      "ACTIVE",
    ]);
    expect([
      holding(types.InteractionXRAvailableConditionType, null),
      holding(types.InteractionARAvailableConditionType, null),
    ]).toEqual(["AVAILABLE", "UNAVAILABLE"]);
  });

  it.each([
    ["LESS_THAN_OR_EQUAL", "WIDTH HEIGHT"],
    ["LESS_THAN", "HEIGHT"],
    ["GREATER_THAN_OR_EQUAL", "WIDTH"],
    ["GREATER_THAN", ""],
    ["EQUAL", "WIDTH"],
    ["NOT_EQUAL", "HEIGHT"],
  ] as const)("has its canvas compared by %s", (operator, met) => {
    // The canvas is 1600 by 900 and both sides are compared with 1600, so the width tests the case
    // of equality and the height that of a smaller value.
    expect(holding(types.InteractionBreakpointConditionType, null, { operator, size: 1600 })).toBe(met);
  });

  // Sizes that are missing or negative fall back to the canvas, 1600 by 900. A width of 1000 gives
  // a height of 562.5, rounded to 563, from which the width comes out as 1001. When both are given
  // the height decides: 1000 * 16 / 9 is 1778. A huge height is cut down until the width is 16384,
  // which leaves 9216.
  it.each([
    [{}, 1600, 900],
    [{ customResolution: true, resolutionWidth: -1, resolutionHeight: -1 }, 1600, 900],
    [
      { customResolution: true, resolutionWidth: 1000, resolutionHeight: -1, transparentBackground: true },
      1001,
      563,
    ],
    [{ customResolution: true, resolutionWidth: 1000, resolutionHeight: 1000 }, 1778, 1000],
    [{ customResolution: true, resolutionHeight: 1e9 }, 16_384, 9216],
    [{ customResolution: true, resolutionHeight: -7 }, 1600, 900],
  ])("renders a screenshot of %j", (data: ActionData, width, height) => {
    const renderToImage = vi.spyOn(viewer.services.renderer, "renderToImage");
    viewer.run("TAKE_SCREENSHOT", null, data);
    // Settings are passed along only when they differ from those of the scene, hence the default.
    const [[{ options, settings = viewer.scene.rendererSettings }]] = renderToImage.mock.calls;
    const { camera, heightPixels } = options;
    expect([Math.round(heightPixels * camera.getAspectRatioSettings().cameraAspect), heightPixels]).toEqual([
      width,
      height,
    ]);
    // A transparent screenshot needs settings without a background, but the scene's own must keep
    // theirs, or the canvas would change as well.
    expect(
      [settings, viewer.scene.rendererSettings].map(
        ({ background }) => background.type === BackgroundType.NONE,
      ),
    ).toEqual([Boolean(data.transparentBackground), false]);
  });

  it("renders screenshots of a hidden canvas only at a size of their own", () => {
    const renderToImage = vi.spyOn(viewer.services.renderer, "renderToImage");
    Object.assign(viewer.canvas, { width: 0, height: 0 });
    viewer.run("TAKE_SCREENSHOT", null, {});
    viewer.run("TAKE_SCREENSHOT", null, { customResolution: true, resolutionHeight: 500 });
    // A canvas of zero size gives no size to fall back on, so the first run must not reach the
    // renderer. The second brings its own height and does.
    expect(renderToImage.mock.calls.map(([{ options }]) => options.heightPixels)).toEqual([500]);
  });
});

describe("hovering", () => {
  it("shows a material while it lasts, each time", () => {
    const [, blue] = paint(box, "red", "blue");
    viewer.on("WHILE_HOVERING", ref("PLUGIN", box), [
      new InteractionAction("MATERIAL_SWITCHER_SPECIFIED", ref("SELF"), { material: ref("MATERIAL", blue) }),
    ]);
    // Staying on the box must not apply the material again, since that could spoil the step back.
    // Leaving to nothing and leaving to another object both have to end the hover.
    const seen = [box, box, box, null, box, ball].map((object) => {
      viewer.hover(object);
      return object === box
        ? box.getActiveMaterial()?.getName()
        : `then ${box.getActiveMaterial()?.getName()}`;
    });
    expect(seen).toEqual(["blue", "blue", "blue", "then red", "blue", "then red"]);
  });

  it("keeps the chosen material when the pointer leaves the canvas, and comes back elsewhere", () => {
    const [, blue, green] = paint(box, "red", "blue", "green");
    const wear = (data: MaterialPBR) =>
      new InteractionAction("MATERIAL_SWITCHER_SPECIFIED", ref("PLUGIN", box), {
        material: ref("MATERIAL", data),
      });
    // The history of the box is now to be red, blue, green: blue is chosen by an action of its own
    // and green is worn only during the hover.
    viewer.on("WHILE_HOVERING", ref("PLUGIN", box), [wear(green)]);
    viewer.scene.interactions.applyAction(wear(blue));
    viewer.hover(box);
    viewer.dispatcher.applyInteractionsOnMouseExitScene();
    // A frame of zero length still runs actions without a delay. It also forgets which phases were
    // queued, so a second report of leaving is not dropped merely as a repeat within the same
    // frame.
    viewer.frame(0);
    viewer.dispatcher.applyInteractionsOnMouseEnterScene();
    viewer.hover(null);
    // Leaving was already undone once, from green to blue. Another step back would go on to red,
    // which is why an end without a matching start must do nothing.
    expect(box.getActiveMaterial()).toBe(blue);
  });

  // One case for each way through the phases: an action with a reverse, one that is its own
  // reverse, one that runs throughout, and one that cannot be taken back.
  it.each<[InteractionActionType, (InteractionActionType | null)[]]>([
    ["VISIBILITY_SHOW", ["VISIBILITY_SHOW", null, "VISIBILITY_HIDE"]],
    ["HIGHLIGHT_TOGGLE", ["HIGHLIGHT_TOGGLE", null, "HIGHLIGHT_TOGGLE"]],
    ["LOOK_AT", ["LOOK_AT", "LOOK_AT", "LOOK_AT"]],
    ["ENTER_AR", ["ENTER_AR", null, null]],
  ])("runs %s at its start, meanwhile and at its end as %j", (type, expected) => {
    viewer.on("WHILE_HOVERING", ref("PLUGIN", box), [new InteractionAction(type)]);
    const applyAction = vi.spyOn(viewer.scene.interactions, "applyAction");
    const seen = [box, box, null].map((object) => {
      // Clearing the calls before each hover lets null mean that nothing ran in this phase, and
      // not that an earlier call was read again.
      applyAction.mockClear();
      viewer.hover(object);
      return applyAction.mock.lastCall?.[0].type ?? null;
    });
    expect(seen).toEqual(expected);
  });
});

describe("links", () => {
  let opened: string[];
  // Starts from the defaults of a new OPEN_LINK action, so a test names only the fields it is
  // about.
  const link = (fields: ActionData): ActionData => ({
    ...new InteractionAction("OPEN_LINK").additionalData,
    ...fields,
  });

  // Runs after the outer setup, which has created the viewer. The handler records the address in
  // place of opening a page.
  beforeEach(() => {
    opened = [];
    viewer.scene.interactions.additionalPopupHandler = (request) =>
      opened.push(request.type === "OPEN_LINK" ? request.url.href : "");
  });

  it("lead only to the web", async () => {
    const log = vi.spyOn(console, "log").mockImplementation(() => {});
    // Parsing a URL drops leading spaces and ignores the case of the scheme, so the second entry
    // is the same as the first. A blob address contains an https one but has a scheme of its own,
    // and "a.test" has no scheme at all.
    const refused = [
      "javascript:alert(1)",
      " JavaScript:alert(1)",
      "data:text/html,x",
      "file:///etc/passwd",
      "blob:https://a.test/1",
      "orbiden-manager://auth/callback",
      "a.test",
      "",
    ];
    for (const text of [...refused, "http://a.test/", "HTTPS://b.test"])
      viewer.run("OPEN_LINK", null, link({ link: text }));
    // Copying goes through the same check as opening, so the refused address is logged once more
    // at the end.
    viewer.run("COPY_LINK", null, link({ link: refused[0] }));
    await settle();
    expect(opened).toEqual(["http://a.test/", "https://b.test/"]);
    expect(log.mock.calls).toEqual([...refused, refused[0]].map((text) => ["link is invalid:", text]));
  });

  it("carry the configuration, which is stored once per project", async () => {
    vi.spyOn(viewer.scene, "getProjectDirectLink").mockReturnValue("https://h.test/p/1");
    const storeState = vi.spyOn(viewer, "storeState");
    const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
    // The switcher and the painted objects supply the parameters: "Colour=Red" is the active
    // variant, the others are an object and its material. Blue is not the active variant and does
    // not appear.
    const switcher = viewer.add(new ObjectSwitcher("Colour"));
    for (const name of ["Red", "Blue"]) paint(viewer.addObject(name, switcher), name);
    paint(box, "oak");
    paint(ball, "ash");
    const data = link({ currentProject: true, currentSceneConfiguration: true, appendParams: true });
    viewer.on("ON_CLICK", null, [new InteractionAction("OPEN_LINK", null, data)]);
    // Opening a link is limited to one run per act of the user, so every round clicks again. The
    // repeated "one" must reuse the stored configuration, while a new project has to store its
    // own.
    for (const projectId of ["one", "one", "two", "broken"]) {
      if (projectId === "broken") storeState.mockRejectedValue("offline");
      viewer.dispatcher.setProjectId(projectId);
      viewer.click();
      await settle();
    }
    // Four clicks open three links. When storing fails, a warning takes the place of a link that
    // would lack its configuration.
    expect(opened).toEqual(Array(3).fill("https://h.test/p/1?config=c1&Colour=Red&box=oak&ball=ash&Red=Red"));
    expect([storeState.mock.calls.map(([id]) => id), warn.mock.calls]).toEqual([
      ["one", "two", "broken"],
      [["[interactions]", "offline"]],
    ]);
  });
});
