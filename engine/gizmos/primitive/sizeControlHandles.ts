import { Matrix4, type Vector3 } from "../../core/math";
import { gizmoColors } from "../gizmoColors";
import { gizmoGeometry } from "../gizmoGeometry";
import type { GizmoPointerEvent } from "../gizmoPointerEvent";
import { createPolyline, type Point } from "../gizmoShapes";
import { GizmoHandleTranslate } from "../handles/axisHandles";
import { BEHAVIOUR, type GizmoHandleConfig } from "../handles/gizmoHandle";

const DOT_COLORS = {
  dark: { outline: "base", dot: "white" },
  light: { outline: "white", dot: "base" },
} as const;
type ColorScheme = keyof typeof DOT_COLORS;

const ARC_SEGMENTS = 24;
const LINE = createPolyline([
  [0, 0, 0],
  [-1, 0, 0],
]);
/** A quarter of the unit circle around (-1, 0, 0), with its middle at the origin. */
const ARC = createPolyline(
  Array.from({ length: ARC_SEGMENTS + 1 }, (_, i): Point => {
    const angle = ((i / ARC_SEGMENTS - 0.5) * Math.PI) / 2;
    return [Math.cos(angle) - 1, Math.sin(angle), 0];
  }),
);

/** A dot on a primitive that is dragged along one direction. Under the pointer, a guide shows what it measures. */
export abstract class SizeControlHandle extends GizmoHandleTranslate {
  protected readonly guideTransform = new Matrix4();

  protected constructor(name: string, scheme: ColorScheme, guide: typeof LINE, config?: GizmoHandleConfig) {
    super(name, BEHAVIOUR.SIZE_CONTROL, config);
    const { dot, dotOutline } = gizmoGeometry();
    this.setColorMap(gizmoColors.PURPLE).setGeometries([
      { geometry: dotOutline, color: DOT_COLORS[scheme].outline, highlightColor: "base" },
      { geometry: dot, color: DOT_COLORS[scheme].dot, highlightColor: "base" },
      {
        geometry: guide,
        transform: this.guideTransform,
        highlightColor: "base",
        worldSize: true,
        linesOnly: true,
      },
    ]);
  }

  override isInVisibleAngle(): boolean {
    return true;
  }

  /** Its set stays at the world's origin, and the handle has a world position of its own. */
  protected override getAnchor(): Vector3 {
    return this.getPosition();
  }

  /** A typed value is a size, not a change. */
  override click(event: GizmoPointerEvent): void {
    this.clickCommon(Object.assign(this.createNeutralModel(event), { isFromZero: true }), event);
  }
}

/** Sets a length. */
export class SizeControlArrowHandle extends SizeControlHandle {
  constructor(name: string, scheme: ColorScheme = "dark", config?: GizmoHandleConfig) {
    super(name, scheme, LINE, config);
  }

  setLineLength(length: number): void {
    this.guideTransform.makeScale(length, 1, 1);
  }
}

/** Sets the radius of rounded edges. */
export class SizeControlArcHandle extends SizeControlHandle {
  constructor(name: string, scheme: ColorScheme = "light", config?: GizmoHandleConfig) {
    super(name, scheme, ARC, config);
  }

  /** The arc is drawn in the given frame, which carries the object's scale, while the dot keeps its unit axes. */
  setArcSizeAndScale(radius: number, frame: Matrix4): void {
    const scale = new Matrix4().makeScale(radius, radius, 1);
    this.guideTransform.copy(this.getMatrix()).invert().multiply(frame).multiply(scale);
  }
}
