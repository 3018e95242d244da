import { expect } from "vitest";
import { page } from "vitest/browser";
import { Color, type Vector2Like, Vector3 } from "../../core/math";
import { Camera } from "../../scene/cameras/camera";
import type { Plugin } from "../../scene/plugin/plugin";
import { nextFrame, TestApp } from "../../viewer/testing/testApp";
import type { TestInput } from "../../viewer/testing/testInput";
import { TestScene } from "../../viewer/testing/testScene";
import type { GizmoHandle } from "../handles/gizmoHandle";

export type Point = readonly [x: number, y: number, z: number];
type DragOptions = Parameters<TestInput["drag"]>[2];

export const vector = (point: Point | Vector3) =>
  point instanceof Vector3 ? point.clone() : new Vector3(...point);

export function expectNear(actual: Vector3, expected: Point | Vector3, tolerance = 1e-4): void {
  const wanted = vector(expected);
  expect(actual.distanceTo(wanted), `${actual.toArray()} instead of ${wanted.toArray()}`).toBeLessThan(
    tolerance,
  );
}

export const worldPosition = (object: Plugin) => new Vector3().setFromMatrixPosition(object.getMatrix());

/** Where each kind of transform handle is gripped, in CSS pixels along its first two axes. */
const GRIPS: readonly [name: RegExp, first: number, second: number][] = [
  [/^[XYZ]$/, 128, 0],
  [/^S.$/, 72, 0],
  [/^R/, 100 * Math.cos(0.4), 100 * Math.sin(0.4)],
  [/^T/, 84, 84],
  [/^S..$/, 56, 56],
  [/^Center$/, 0, 0],
];

/** A real viewer with an empty scene and the gizmo turned on, driven by a real mouse. */
export class GizmoStage {
  readonly app;
  readonly controller;

  private constructor(readonly viewer: TestApp) {
    this.app = viewer.app;
    this.controller = viewer.app.gizmoController;
    this.controller.setEnabled(true);
  }

  /** The scene itself is only drawn on request, since that is slow in software. Picking always is. */
  static async open({ size = 340, drawsScene = false } = {}): Promise<GizmoStage> {
    await page.viewport(size + 60, size + 60);
    const scene = new TestScene();
    scene.library.removeAll([scene.red, scene.green]);
    scene.library.rendererSettings.background.backgroundColor = new Color(0.93, 0.93, 0.95);
    const viewer = await TestApp.open(scene, { width: size, height: size });
    if (!drawsScene) Object.assign(viewer.app.renderer.glRenderer ?? {}, { render() {}, renderOverlay() {} });
    return new GizmoStage(viewer);
  }

  add<Kind extends Plugin>(object: Kind, position: Point = [0, 0, 0], parent: Plugin | null = null): Kind {
    this.app.library.add(object, null, true, null, parent);
    object.setPosition(vector(position));
    return object;
  }

  async look(target: Point | Vector3, offset: Point = [260, -330, 250]): Promise<void> {
    const camera = new Camera();
    camera.setView(vector(target).add(vector(offset)), vector(target), new Vector3(0, 0, 1));
    this.app.orbitControls.setViewFromCamera(camera, 0);
    await this.draw();
  }

  async select(...objects: Plugin[]): Promise<void> {
    this.app.selection.clear();
    this.app.selection.addObjects(objects);
    await this.draw();
  }

  /** A handle of the transform gizmo, or of the selected primitive. */
  handle(name: string, kind: "transform" | "size" = "transform"): GizmoHandle {
    const { gizmoSets } = this.controller.gizmo;
    const set = gizmoSets.find((each) => Boolean(each.getHandleByName("Center")) === (kind === "transform"));
    const handle = set?.getHandleByName(name);
    if (!handle) throw new Error(`No ${kind} handle "${name}" is shown`);
    return handle;
  }

  get pivot(): Vector3 {
    return this.handle("Center").parentGizmoSet?.getPosition() as Vector3;
  }

  /** The world point at which a transform handle is gripped. */
  grip(name: string): Vector3 {
    const { pivot } = this;
    const [, first, second] = GRIPS.find(([pattern]) => pattern.test(name)) ?? GRIPS[0];
    const [x, y] = this.handle(name).axes;
    const pixel = this.app.renderer.viewport.getScreenScaleCoefficient(pivot) * devicePixelRatio;
    return pivot.addScaledVector(x, first * pixel).addScaledVector(y, second * pixel);
  }

  locate(point: Point | Vector3): Vector2Like {
    return this.viewer.locate(vector(point));
  }

  /** Waits until the pointer has found the handle. */
  async hover(handle: GizmoHandle, point: Vector3): Promise<void> {
    await this.draw();
    await this.viewer.input.hover(this.locate(point));
    expect((this.app.highlightedSet.getFirstAddedSubObject() as GizmoHandle | null)?.name).toBe(handle.name);
  }

  /** Drags a transform handle to where `getTarget` puts its grip. */
  async drag(
    name: string,
    getTarget: (grip: Vector3) => Point | Vector3,
    options?: DragOptions,
  ): Promise<void> {
    await this.draw();
    const grip = this.grip(name);
    await this.dragHandle(this.handle(name), grip, vector(getTarget(grip.clone())), options);
  }

  /** Drags a size handle along its direction. */
  async resize(name: string, distance: number, options?: DragOptions): Promise<void> {
    await this.draw();
    const handle = this.handle(name, "size");
    const target = handle.getPosition().addScaledVector(handle.axes[0], distance);
    await this.dragHandle(handle, handle.getPosition(), target, options);
  }

  private async dragHandle(
    handle: GizmoHandle,
    from: Vector3,
    to: Vector3,
    options: DragOptions,
  ): Promise<void> {
    await this.hover(handle, from);
    await this.viewer.input.drag(this.locate(from), this.locate(to), options);
    expect(this.controller.isDraggingHandle()).toBe(false);
    // Off the handle: while it is lit, its guide covers other handles.
    this.controller.updateHandleHighlight(null);
  }

  /** Runs the viewer's frame step, and drops the frames that would follow, which are slow in software. */
  async draw(): Promise<void> {
    const { renderer } = this.app;
    renderer.loop.rendersRequested = 1;
    renderer.loop.wake();
    await nextFrame();
    await this.viewer.settle();
  }
}
