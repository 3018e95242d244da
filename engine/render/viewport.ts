import { Box2, type Matrix4, PerspectiveCamera, Vector2, type Vector2Like, type Vector3 } from "../core/math";
import { toRad } from "../core/math/mathHelpers";
import { Signal } from "../core/signal";
import type { Camera } from "../scene/cameras/camera";
import { getAspectScissor } from "./letterbox";

/**
 * The rectangle of the canvas that shows one camera. Canvas and viewport coordinates are device pixels; those of the
 * viewport start at its lower left corner. CSS coordinates are logical pixels from the canvas's top left corner.
 */
export class Viewport {
  readonly canvasSize = new Vector2();
  /** On the canvas. */
  readonly dimensions = new Box2();
  /** Scales the resolution that is rendered. */
  resolutionScaling = 1;
  readonly sigRemoved = new Signal<Viewport>();

  constructor(
    canvasSize: Vector2Like,
    public camera: Camera,
    /** The viewport's share of the canvas; all of it by default. */
    readonly layout = new Box2(new Vector2(0, 0), new Vector2(1, 1)),
  ) {
    this.setCanvasSize(canvasSize);
  }

  setCanvasSize(canvasSize: Vector2Like): void {
    this.canvasSize.copy(canvasSize);
    this.dimensions.min.copy(this.layout.min).multiply(canvasSize).floor();
    this.dimensions.max.copy(this.layout.max).multiply(canvasSize).floor();
  }

  getResolution(): Vector2 {
    return this.dimensions.getSize(new Vector2());
  }

  getInternalResolution(): Vector2 {
    return this.getResolution().multiplyScalar(this.resolutionScaling).floor();
  }

  /** From 0 to 1 across the viewport. `flipY` is for a y that counts from the top. */
  getNormalizedCoordinates(canvasX: number, canvasY: number, flipY = false): Vector2 {
    const point = new Vector2(canvasX, flipY ? this.canvasSize.y - canvasY : canvasY);
    return this.dimensions.getParameter(point, point);
  }

  /** The size in the world of one pixel at a position. */
  getScreenScaleCoefficient(position: Readonly<Vector3>): number {
    const height = getAspectScissor(this.dimensions, this.camera.settingsAspectRatio.cameraAspect).w;
    const camera = this.camera.getThreeCamera();
    if (!(camera instanceof PerspectiveCamera)) return (camera.top - camera.bottom) / height;
    return ((2 * Math.tan(toRad(camera.fov) / 2)) / height) * camera.position.distanceTo(position);
  }

  getCanvasCSSCoordinatesFromViewportCoordinates(
    { x, y }: Vector2Like,
    pixelRatio = globalThis.devicePixelRatio || 1,
  ): Vector2 {
    const { min } = this.dimensions;
    return new Vector2(x + min.x, this.canvasSize.y - (y + min.y)).divideScalar(pixelRatio).floor();
  }

  getCanvasCSSCoordinatesFromWorldPosition(
    position: Readonly<Vector3>,
    objectMatrix: Matrix4 | null = null,
  ): Vector2 {
    const [point] = this.camera.projectTo2D(this, [position], objectMatrix);
    return this.getCanvasCSSCoordinatesFromViewportCoordinates(point);
  }

  dispose(): void {
    this.sigRemoved.emit(this);
    this.sigRemoved.disconnectAll();
  }
}
