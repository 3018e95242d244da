import { Color } from "./math";

/** The numbers, codes and colours that the engine's tools share. */
export const constants = {
  SELECTOR: {
    /** The pointer's tolerance for snapping, in pixels; picking reads a window of twice this size. */
    SNAP_DISTANCE: 10,
  },
  GIZMO_HANDLE: {
    /** Seen within this angle of its own axis, in degrees, an axis handle is hidden. */
    VISIBLE_THRESHOLD: 7,
    /** Seen within this angle of edge-on, in degrees, a plane handle is hidden. */
    VISIBLE_PLANE_THRESHOLD_DEG: 20,
    /** What dragging a handle does. */
    BEHAVIOUR: {
      NOT_SET: 0,
      TRANSLATE: 1,
      TRANSLATE_PLANE: 2,
      SCALE: 3,
      SCALE_PLANE: 4,
      COMBO_ROTATE: 9,
      TRANSLATE_GIZMO: 10,
      SIZE_CONTROL: 15,
    },
    /** Whether a handle turns to the camera in every frame. */
    UPDATE_TYPE: { STATIC: 0, BILLBOARD: 1 },
    JOG: {
      COLOR: new Color(0, 0, 0),
      COLOR_HIGHLIGHT: new Color(0, 0, 0),
      COLOR_DISABLED: new Color(0, 0, 0),
    },
  },
  TRANSFORM_CONTROLS: {
    INPUT_PREFIX: {
      /** The prefix that makes a value typed into a gizmo's label absolute. */
      SET_SIZE: "=",
    },
  },
  LINE_OBJECT: {
    /** The angle between faces, in degrees, up to which new meshes look smooth. */
    DEFAULT_SMOOTH_THRESHOLD: 40,
  },
  SIZES: {
    /** The distance of a label from the pointer that it follows, in pixels. */
    CURSOR: 10,
    /** The size of a point, in pixels of the page. */
    NOT_SELECTED_VERTEX: 5,
  },
  COLOR: {
    ORBIDEN: new Color(0, 0.647, 0.713),
    WHITE: new Color(0xffffff),
    BLACK: new Color(0, 0, 0),
    QELT_PURPLE: new Color(0x6100ff),
    QELT_LIGHT_PURPLE: new Color(0x9d50ff),
    LINE_HOVER: new Color(0xfffc44),
    LINE_SELECT: new Color(0xffffff),
    LINE_HOVER_SELECTED: new Color(0xfffc44),
    LINE_OPEN_EDGE: new Color(0xff0000),
    LINE_FAILED_TRIANGULATION: new Color(0x00ff00),
    DRAW_TO_NEW: new Color(0xffff00),
    DRAW_TO_EXISTING: new Color(0xffffff),
    SLICE: new Color(0xffff00),
    SLICE_OVER: new Color(0xffff00),
    GIZMO_RED: new Color(0xfb3363),
    GIZMO_LIGHT_RED: new Color(0xff7798),
    GIZMO_GREEN: new Color(0x1ed760),
    GIZMO_LIGHT_GREEN: new Color(0x3ff07e),
    GIZMO_BLUE: new Color(0x18a0fb),
    GIZMO_LIGHT_BLUE: new Color(0x58bcff),
    GIZMO_GREY: new Color(0x949494),
    GIZMO_LIGHT_GREY: new Color(0xd2d2d2),
    GIZMO_E: new Color(0xcccc29),
    GIZMO_XYZ: new Color(0x828282),
    GIZMO_SLIDER: new Color(0x32a8d0),
    DEFAULT_MATERIAL: new Color(0xff961f),
    BLUE: new Color(0x0000ff),
    GREY: new Color(0x777777),
    LIGHT_GREY: new Color(0xa7a7a7),
    TOOL_HIGHLIGHT: new Color(0x32a8d0),
    TARGETABLE_HELPER: new Color(0x32a8d0),
    UV_SELECT: new Color(0x00ff00),
    UV_HOVER: new Color(0xff00ff),
    OBJECT_LOCKED_OUTLINE: new Color(0.5, 0.53, 0.54),
    OBJECT_SELECT_OUTLINE: new Color(1, 0.9, 0.1),
    OBJECT_SELECT_ACTIVE_OUTLINE: new Color(1, 1, 0),
    OBJECT_HIGHLIGHT_OUTLINE: new Color(1, 1, 1),
    OBJECT_MESH_ERROR: new Color(1, 0.3, 0.3),
    SELECTABLE_SUBOBJECT: new Color(0x00e6ff),
    /** An opacity. */
    DEFAULT_SELECTION_TRANSPARENCY: 0.7,
  },
} as const;
