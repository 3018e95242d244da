/*
 * Checks how a hotspot asks for its visibility test and how it is read from and written to project
 * nodes. A fake scene records the tested points and answers at once, so no rendering is needed.
 * The serialization tests cover missing keys, the stored key names and links to interactions.
 */
import { expect, it } from "vitest";
import { Euler, Matrix4, Vector3 } from "../../core/math";
import { Interaction } from "../../interactions/model/interaction";
import { InteractionTrigger } from "../../interactions/model/interactionTrigger";
import { NullRenderScene } from "../../scene/nullRenderScene";
import { objectNode, readNode, writeNode } from "../../serialization/testing/testNodes";
import { Hotspot } from "./hotspot";

/**
 * Reports each point as hidden, and does so synchronously, so the signal has fired when
 * `collectRenderTasks` returns.
 */
class VisibilityTests extends NullRenderScene {
  readonly points: number[][] = [];

  override addVisibilityTest(point?: Vector3, callback?: (isVisible: boolean) => void): void {
    this.points.push(point?.toArray() ?? []);
    callback?.(false);
  }
}

it("has its world position tested for visibility while it shows", () => {
  const hotspot = new Hotspot();
  const reports: boolean[] = [];
  hotspot.sigBehindObject.connect(({ behind }) => reports.push(behind));
  hotspot.setPosition(new Vector3(1, 2, 3));
  const scene = new VisibilityTests({});
  // Scales by 2 and then moves by 10 along x: (1, 2, 3) becomes (2 + 10, 4, 6).
  const parent = new Matrix4().makeScale(2, 2, 2).setPosition(10, 0, 0);
  hotspot.collectRenderTasks(scene, parent);
  // The second collection must add neither a point nor a report, which is why both lists hold one
  // entry.
  hotspot.setVisible(false);
  hotspot.collectRenderTasks(scene, parent);
  expect(scene.points).toEqual([[12, 4, 6]]);
  expect(reports).toEqual([true]);
});

it("reads missing keys as old projects mean them, and ignores a stored rotation and scale", () => {
  // The size is a string on purpose: "9" isn't converted, and 20 is read instead.
  const node = objectNode("HOTSPOT", {
    scale: [2, 2, 2],
    rotation: [1, 0, 0, 0],
    settings: { hoverSize: "9" },
  });
  const hotspot = readNode<Hotspot>(node);
  expect(hotspot.getScale()).toEqual(new Vector3(1, 1, 1));
  expect(hotspot.getEuler().equals(new Euler())).toBe(true);
  expect(writeNode(hotspot).node.settings).toMatchObject({
    visibleImage: false,
    customWidth: 0,
    activeCustomSize: false,
    hoverSize: 20,
    activeHoverSize: false,
    fade: 0,
  });
});

it("stores its settings under their keys", () => {
  const hotspot = new Hotspot();
  Object.assign(hotspot.settings, {
    activeCustomDimensions: true,
    customWidth: 40,
    activeHoverSize: true,
    fade: 0.2,
  });
  const { node } = writeNode(hotspot);
  // Joining the keys also pins their order. `activeCustomDimensions` is stored as
  // `activeCustomSize`.
  expect(Object.keys(node.settings).join()).toBe(
    "settingsId,visibleImage,customWidth,activeCustomSize,hoverSize,activeHoverSize,fade,imageTexture",
  );
  const { settings } = readNode<Hotspot>(node);
  expect(settings.equals(hotspot.settings)).toBe(true);
  // A single stored size gives both sides of the square marker.
  expect([settings.getDimensions(), settings.getHoverDimensions()]).toEqual([
    { w: 40, h: 40 },
    { w: 20, h: 20 },
  ]);
});

it("becomes the trigger of the interaction that an old node lists", () => {
  const trigger = new InteractionTrigger("ON_CLICK");
  const dependencies = [new Interaction("Open", { triggers: [trigger] })];
  // Index 0 refers to the first entry of `dependencies`.
  const hotspot = readNode(objectNode("HOTSPOT", { interactionsListIndices: [0] }), { dependencies });
  expect(trigger.object.data).toBe(hotspot);
});
