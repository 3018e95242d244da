/** The cells of `assets/images/svg/sprite.svg`, from left to right. */
// biome-ignore format: one name per line would fill 372 lines
const SPRITE_NAMES = [
  "1_Regular_Characters", "2_Regular_Characters", "3_Regular_Characters", "AR_TEMP", "Action",
  "Add_Keyframe", "Adjust", "Align_Bottom", "Align_Bottom_Right", "Align_Top", "Align_Top_Left",
  "Align_Top_Right", "Arrow_Down_Small_TEMP", "Arrow_Up_Small_TEMP", "Bone", "Boolean_event", "Circle_TEMP",
  "Clipping_Plane", "Color_event", "Comment2", "Comment_Warning", "Condition", "Count_TEMP", "Curve_TEMP",
  "Degree_Characters", "Dot_Blue", "Dot_Grey", "Empty_Axes", "Empty_Box", "Enter", "Envelope", "Equals",
  "EqualsGrey", "Expand_Closed_TEMP", "Expand_Opened_TEMP", "Figma_color", "Framer_color", "GenAI",
  "Gizmo_Local_Disabled", "Greater_Equal", "Greater_Equal_Grey", "Greater_Than", "Greater_Than_Grey",
  "Grey_Boolean_event", "Grey_Color_event", "Grey_Number_event", "Grey_String_event", "Grey_Void_event",
  "H_Regular_Characters", "H_Semibold_Characters", "Height", "Home_TEMP", "Hotspot", "Info_TEMP",
  "Intensity_TEMP", "Less_Equal", "Less_Equal_Grey", "Less_Than", "Less_Than_Grey", "Letter_Spacing_TEMP",
  "Line_Height_TEMP", "List", "Loading_TEMP", "Lock2", "Menu_Header", "Minute", "Modifier_TEMP",
  "Move_Disabled", "Move_TEMP", "NotEquals", "NotEqualsGrey", "Number_event", "Object_Switcher_TEMP",
  "Offset_TEMP", "Padding_Horizontal", "Padding_Vertical", "Pause", "Pen_TEMP", "Percent_Characters",
  "Physics_TEMP", "Ping_Pong", "Pipe_TEMP", "PipetteObject", "Pivot_TEMP", "Play", "Plugin_TEMP",
  "Point_Active", "Point_Green", "Point_Inactive", "Point_Red", "Point_TEMP", "Polygon_TEMP", "Public_TEMP",
  "Questionmark_Characters", "Radio_OFF_TEMP", "Radio_ON_TEMP", "Radius", "Radius_2", "Radius_Segments",
  "Rectangle_TEMP", "Reload_TEMP", "Revert_TEMP", "Rewind", "Rotate_Disabled", "Rotate_TEMP",
  "Scale_Disabled", "Scale_TEMP", "Segments_Horizontal", "Segments_TEMP", "Segments_Vertical", "Send_TEMP",
  "Settings_TEMP", "Share_Header", "Size_2", "Size_TEMP", "Snap_View", "Sound", "Spacing", "Splats",
  "Stars_TEMP", "Status_Attention", "Status_Correct", "Status_Incorrect", "Status_Warning", "String_event",
  "TEMP_Loop", "TEMP_NURBS", "TEMP_Single", "TEMP_down", "TEMP_right", "TEMP_ui", "Target_Misc",
  "Terrain_TEMP", "To_TEMP", "Trigger", "TriggerGrey", "U_Regular_Characters", "U_Semibold_Characters",
  "Untitled", "Up", "V_Regular_Characters", "V_Semibold_Characters", "Video", "Void_event",
  "W_Regular_Characters", "W_Semibold_Characters", "Width", "X_Regular_Characters", "X_Semibold_Characters",
  "Y_Regular_Characters", "Y_Semibold_Characters", "Z_Regular_Characters", "Z_Semibold_Characters",
  "add-edge", "addEmptyObject", "arrow-down", "arrow-left", "arrow-right", "arrow-up", "arrow-updown",
  "bake", "bevel", "blank-1", "blank", "boolean-intersect", "boolean-subtract", "boolean-union", "bridge",
  "cameraExit", "cameraGoTo", "cap", "chain", "chained", "check", "circle_widget", "collapse", "color",
  "comments", "commercial", "commercialNot", "copy", "cross", "deform_bend", "deform_bevel", "deform_noise",
  "deform_random", "deform_simplify", "deform_skew", "deform_spherify", "deform_stretch",
  "deform_subdivisions", "deform_taper", "deform_twist", "delete", "dofTool", "drag-vertical", "draw-hand",
  "draw_box", "draw_cone", "draw_cylinder", "draw_polyhedron", "draw_ring", "draw_sphere", "draw_tube",
  "duplicate", "edit", "editMode-edited", "editMode-original", "environment", "extrude", "faceMerger",
  "fit-view", "flipNormalMap-active", "flipNormalMap", "flipline", "flipnormals", "generate_grid",
  "generate_linear", "generate_object", "generate_radial", "generate_symetry", "gizmo-global",
  "gizmo-local", "gizmoG", "gizmoL", "group", "hammer", "import", "invert", "invite", "itemInRow-1",
  "itemInRow-2", "itemInRow-3", "lasso-add", "lasso-subtract", "lasso", "library-circle", "library-cube",
  "library-filter", "library-square", "library-star", "light_directional", "light_rectangle",
  "light_sphere", "light_spot", "light_tube", "locked", "makeCircle", "marker", "marquee-add",
  "marquee-subtract", "marquee", "menu-add", "menu-comment", "menu-edit", "menu-embed", "menu-export",
  "menu-library", "menu-render", "merge", "metaballs", "minus", "more", "multiply", "normals-unify",
  "normals", "objectList-camera", "objectList-folder", "objectList-geometry", "objectList-image",
  "objectList-light", "objectList-text", "objectList", "parameters", "paste", "pipette-material", "pipette",
  "pivot-bottom", "pivot-center", "pivot-top", "playhead", "plugin-disabled", "plugin-enabled", "plus",
  "primitive_box", "primitive_capsule", "primitive_cone", "primitive_cylinder", "primitive_infinitePlane",
  "primitive_planeCircle", "primitive_planeShadow", "primitive_planeSquare", "primitive_polyhedron",
  "primitive_ring", "primitive_sphere", "primitive_tube", "questionmark", "redo", "renderPreview",
  "renderRegion", "reset", "samples", "search", "section-3dText", "section-actions", "section-environment",
  "section-export", "section-filters", "section-imagePlane", "section-light", "section-material",
  "select-all", "select-invert", "select-point-add", "select-point-subtract", "select-point",
  "selecting-edges", "selecting-faces", "selecting-vertices", "selection-jog", "selection-paint-add",
  "selection-paint-subtract", "selection-paint", "selector", "slice-add", "slice", "slide",
  "smoothThreshold", "smoothThresholdOff", "smoothing1", "smoothing4", "snap-angle", "snap-disabled",
  "snap-division", "snap-near", "snap-surface", "snap-to-end", "snap-to-grid", "snap-to-middle", "snap",
  "stats-line", "stats-mesh", "stats-point", "stats-polygon", "stats-samples", "stats-time", "svgObject",
  "switch", "text-center", "text-justify", "text-left", "text-right", "textCase-capitalize",
  "textCase-lowercase", "textCase-none", "textCase-uppercase", "textures_UVProjection", "textures_baker",
  "textures_default", "textures_unwrap", "time", "transformations", "undo", "ungroup", "unlink", "unlocked",
  "viewType-bbox", "viewType-shaded", "viewType-textured", "viewType-wired", "visibility-hidden",
  "visibility",
] as const;

/**
 * Does for types what the first replacement in toKey does at run time, but for hyphens only. Head
 * takes the shortest match, so "select-point-add" splits into "select" and "point-add", and the
 * recursion on the tail gives "select_point_add". A name without a hyphen ends it. The
 * intersection with string is there because Name has no constraint, while Uppercase accepts only
 * strings. A name with another non-word character, such as a space, would be replaced in toKey but
 * not here.
 */
type Underscored<Name> = Name extends `${infer Head}-${infer Tail}`
  ? `${Head}_${Underscored<Tail>}`
  : Name & string;
/**
 * Gives the key of a name as toKey computes it: "1_Regular_Characters" becomes
 * "_1_REGULAR_CHARACTERS", since a property that starts with a digit can't be written after a dot.
 * Only 1, 2 and 3 are handled because no name starts with another digit. One that began with 4
 * would get its underscore from toKey but not from this type, so extend the union along with the
 * list.
 */
type KeyOf<Name> = `${Name extends `${1 | 2 | 3}${string}` ? "_" : ""}${Uppercase<Underscored<Name>>}`;

/**
 * Must agree with KeyOf, because the cast on ICON hides any difference from the compiler. The
 * lookahead matches the empty position before a leading digit, so the underscore is inserted and
 * the digit stays. A digit further in is left alone: "section-3dText" becomes "SECTION_3DTEXT" and
 * "blank-1" becomes "BLANK_1". Names that differ only in case, or in a hyphen against an
 * underscore, would share a key, and Object.fromEntries would keep the later one.
 */
const toKey = (name: string) =>
  name
    .replace(/\W/g, "_")
    .replace(/^(?=\d)/, "_")
    .toUpperCase();

/** The classes that give an `i` element its glyph: `ICON.DRAG_VERTICAL` is "icon-drag-vertical". */
export const ICON = Object.fromEntries(SPRITE_NAMES.map((name) => [toKey(name), `icon-${name}`])) as {
  /**
   * Object.fromEntries yields a type with arbitrary string keys, so this one restores the exact
   * pairs and makes a misspelt key a compile error. Only the key is normalized. The value keeps
   * the case and the hyphens of the sprite name: ICON.PLAY is "icon-Play" and ICON.MENU_ADD is
   * "icon-menu-add". The underscore before digits also keeps every key from looking like an array
   * index, which JavaScript would move to the front, so Object.values(ICON) follows the order of
   * the names.
   */
  readonly [Name in (typeof SPRITE_NAMES)[number] as KeyOf<Name>]: `icon-${Name}`;
};
/**
 * Shares its name with the object, so one import brings both. The type is the union of the class
 * names, not of the keys: "icon-plus" fits and "PLUS" doesn't.
 */
export type ICON = (typeof ICON)[keyof typeof ICON];
