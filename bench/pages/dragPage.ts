/*
 * Measures what one pointer step of a gizmo drag costs in scenes of different sizes. Each scene
 * gets an app of its own with a grid of boxes, of which only the first is selected and dragged.
 * The pointer events are plain objects handed straight to the gizmo controller, so no real input
 * is involved. The apps are all set up before the timing starts.
 */
import { Vector3 } from "../../engine/core/math";
import { PrimitiveBox } from "../../engine/objects/primitives/primitiveBox";
import { App, bindAll } from "../../engine/viewer/index";
import { compareTimes } from "../support/compareTimes";

const STEPS = 2000;
const ROUNDS = 7;
const KEYS = { button: 0, shiftKey: false, ctrlKey: false, altKey: false };

/** Returns a task that drags one of so many objects by an arrow, a ring and a scale handle, without drawing. */
async function prepareDrags(count: number): Promise<() => void> {
  const host = document.body.appendChild(document.createElement("div"));
  host.style.cssText = "position: fixed; inset: 0; width: 400px; height: 400px";
  const app = new App(host.attachShadow({ mode: "open" }), host, undefined, {
    skipIdentity: true,
    deferLoad: true,
  });
  bindAll(app);
  // A promise that never settles keeps the environment from being fetched and from arriving during
  // a measurement.
  app.envLoader.fetchDefaultEnvironment = () => new Promise(() => {});
  await app.loadProject();
  app.renderer.hybernating = true;

  const { library, gizmoController: controller } = app;
  const first = new PrimitiveBox();
  for (let i = 0; i < count; i++) {
    const box = i === 0 ? first : new PrimitiveBox(first.settings, `Box ${i}`);
    // Lays the boxes out in rows of 100, so box 250 stands at x = 7500, y = 300.
    box.setPosition(new Vector3(150 * (i % 100), 150 * Math.floor(i / 100), 0));
    library.add(box);
  }
  app.renderer.viewport.camera.setView(new Vector3(400, -500, 400), new Vector3(), new Vector3(0, 0, 1));
  controller.setEnabled(true);
  app.selection.addObject(first);

  // Moves the pointer within a patch of 50 by 20 pixels: step 57 is at 267, 237.
  const pointer = (step: number) => ({ ...KEYS, clientX: 260 + (step % 50), clientY: 220 + (step % 20) });
  return () => {
    for (const name of ["X", "RZ", "SX"]) {
      const handle = controller.gizmo.gizmoSets[0].getHandleByName(name);
      if (!handle) throw new Error(`The gizmo has no handle ${name}`);
      const before = first.getMatrix();
      controller.handleGizmoDragStart(handle, pointer(0));
      for (let step = 1; step < STEPS; step++) controller.handleGizmoDragMove(pointer(step));
      // The last step of the loop is away from the start, so an unchanged matrix means that the
      // drag did nothing and its time would be worthless.
      if (first.getMatrix().equals(before)) throw new Error(`Dragging ${name} changed nothing`);
      // Goes back to the starting point, so that the rounds don't push the box further and further
      // away. It is also the 2,000th move of this handle.
      controller.handleGizmoDragMove(pointer(0));
      controller.handleGizmoDragEnd();
    }
  };
}

/** Microseconds per step, for each size of scene. */
export async function timeDragSteps(counts: readonly number[]): Promise<number[]> {
  const tasks: (() => void)[] = [];
  for (const count of counts) tasks.push(await prepareDrags(count));
  // Three handles take 2,000 steps each, so 12 ms for a round are 2 microseconds for a step.
  return (await compareTimes(tasks, ROUNDS)).map((ms) => (1000 * ms) / (3 * STEPS));
}
