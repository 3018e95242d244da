/*
 * Checks how often a project full of automatic actions can open links, copy, upload, save
 * screenshots or request sessions. Stubs and listeners log a word in `acts` for each such effect,
 * `actOn` registers the actions, and `play` runs frames and counts the words. The steps of the
 * test depend on their order, because what one `play` uses up is missing from the next.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { MaterialPBR } from "../../materials/materialPbr";
import type { Plugin } from "../../scene/plugin/plugin";
import { InteractionAction } from "../model/interactionAction";
import { actionObjectDefaults } from "../model/interactionDefaults";
import type { InteractionActionType, InteractionTriggerType } from "../model/interactionTypes";
import { ref } from "../testing/testParts";
import { TestViewer } from "../testing/testViewer";

let viewer: TestViewer;
let box: Plugin;
/** What has reached the user. */
let acts: string[];

beforeEach(() => {
  viewer = new TestViewer();
  box = viewer.addObject("box");
  acts = [];
  const { interactions } = viewer.scene;
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.spyOn(interactions.linkActions, "actionToOpenLink").mockImplementation(
    async () => void acts.push("open"),
  );
  vi.spyOn(interactions.linkActions, "actionToCopyLink").mockImplementation(
    async () => void acts.push("copy"),
  );
  vi.spyOn(interactions, "applyUploadImage").mockImplementation(async () => void acts.push("pick"));
  vi.spyOn(viewer.services.renderer, "renderToImage").mockImplementation(() => acts.push("save"));
  // Only requests to enter are logged, so `xr` doesn't count exits.
  interactions.sigXRSessionRequest.connect((enter) => enter && acts.push("xr"));
  interactions.sigARSessionRequest.connect(() => acts.push("ar"));
});

/** Runs actions of every kind, with their own targets and with a material. */
function actOn(trigger: InteractionTriggerType): void {
  const material = ref("MATERIAL", new MaterialPBR());
  // Read from the defaults table, so an action type added there is tested too.
  const types = Object.keys(actionObjectDefaults) as InteractionActionType[];
  const actions = types.flatMap((type) => [
    new InteractionAction(type),
    new InteractionAction(type, material),
  ]);
  viewer.on(trigger, null, actions);
}

/** Fifty frames, in which the pointer wanders over the scene. */
function play(): Record<string, number> {
  // Drops what was logged earlier. The stubs read the variable when they run, so they write to the
  // new array.
  acts = [];
  for (let i = 0; i < 50; i++) {
    viewer.dispatcher.applyInteractionsOnUpdate();
    // The box is hovered on odd frames and left on even ones, which enters it 25 times per call.
    viewer.hover(i % 2 ? box : null);
  }
  return Object.fromEntries(
    [...new Set(acts)].map((act) => [act, acts.filter((each) => each === act).length]),
  );
}

it("lets a project that acts in every frame reach the user only after loading and after a click", () => {
  for (const trigger of ["ON_LOAD", "ON_UPDATE", "ON_MOUSE_ENTER", "WHILE_HOVERING"] as const) actOn(trigger);
  viewer.dispatcher.applyInteractionsOnLoad();
  expect(play()).toEqual({ open: 1, copy: 1, pick: 1, save: 1, xr: 1, ar: 1 });
  expect(play()).toEqual({});
  // No action is registered for "ON_CLICK", so the effects counted next still come from the
  // triggers above.
  viewer.click(box);
  // Half of the screenshot actions have a material as their target and save nothing.
  expect(play()).toEqual({ open: 1, copy: 1, pick: 10, save: 50, xr: 1, ar: 1 });
  expect(play()).toEqual({});
});
