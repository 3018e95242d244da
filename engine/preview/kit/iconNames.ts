// biome-ignore format: a table
const GROUPS = {
  Deform: ["Twist", "Skew", "Bend", "Taper", "Random", "Noise", "Stretch", "Spherify", "Subdivisions", "BevelDeform", "Simplify", "Metaballs"],
  Header: ["Menu", "Object", "Edit", "Export", "Share", "Embed", "Comment", "Render", "Library"],
  Section: ["Actions", "Environment", "Material", "AddEmptyObject", "ImagePlane", "3DText", "Light", "Import", "Filters", "Comments"],
  ObjectList: ["Folder", "Geometry", "Text", "Image", "Light", "Camera", "SVG"],
  Library: ["Collections", "Assets", "Materials", "Environments", "Filter"],
  Primitives: ["Cube", "Sphere", "Cone", "Torus", "Capsule", "Cylinder", "Tube", "Polyhedron", "ShadowPlane", "InfinitePlane", "SquarePlane", "CirclePlane"],
  Light: ["Sphere", "Spot", "Tube", "Directional", "Rectangle"],
  Selecting: ["Vertices", "Edges", "Faces"],
  Select: ["Add", "Subtract", "Jog", "Point", "Selector", "Paint", "PaintAdd", "PaintSubtract", "All", "Invert", "Marquee", "MarqueeAdd", "MarqueeSubtract", "Lasso", "LassoAdd", "LassoSubtract"],
  Generate: ["Linear", "Radial", "Grid", "Object", "Symmetry"],
  Boolean: ["Union", "Subtract", "Intersect"],
  Action: ["Shown", "Hidden", "Lock", "Unlock", "Duplicate", "Unlink", "Bake", "Reset", "FitView", "Chain", "Unchain", "Edit", "Delete", "Search", "Undo", "Redo", "Invert", "FlipNormalMap", "FlipNormalMapActive", "Switch"],
  Snap: ["Disabled", "Enabled", "Surface", "Middle", "End", "Near", "Division", "Grid", "Angle"],
  ViewType: ["Textured", "Shaded", "Wired", "Box"],
  Camera: ["DOF", "Enter", "Exit"],
  Edit: ["Bridge", "Bevel", "Extrude", "Slice", "SliceAdd", "Collapse", "Slide", "Cap", "MakeCircle", "Hammer", "FlipLine", "DrawHand", "Draw"],
  EditMode: ["Original", "Edited"],
  Object: ["Group", "Ungroup", "Merge", "More", "Copy", "Paste", "BlankPage"],
  Transformations: ["Gizmo", "PivotTop", "PivotCenter", "PivotBottom", "GizmoLocal", "GizmoGlobal"],
  Color: ["Color", "Pipette"],
  Render: ["Samples", "Time", "Preview", "Region"],
  Signs: ["Check", "Cross", "Plus", "Minus", "ArrowUpDown", "ArrowLeft", "ArrowRight", "ArrowUp", "ArrowDown", "ArrowUpBold", "ArrowDownBold"],
  Text: ["Center", "Right", "Left", "Justify", "CaseNone", "CaseCapitalize", "CaseUppercase", "CaseLowercase"],
  Normals: ["Flip", "Normal", "Unify", "SmoothThreshold", "SmoothTresholdOff"],
  Textures: ["Texture", "UVProjection", "Baker", "Unwrap"],
  Misc: ["Blank", "Parameters", "ObjectList", "SubdSimple", "SubdComplex", "Target"],
  Items: ["Item_1", "Item_3", "Item_2"],
  Stats: ["Point", "Line", "Polygon", "Mesh", "Samples", "Time"],
  Monetization: ["CommercialNot", "Commercial"],
  Social: ["Invite"],
  TEMP: ["Duplicate", "Unlink", "Target", "Hide", "Pipette_Color", "Pipette_Material", "Search", "Download", "Reset", "Plus", "Minus", "Cross", "Arrow_Down", "Arrow_Up", "Arrow_Left", "Arrow_Right", "Link", "Break_Link", "Expand_Opened", "Expand_Closed", "Delete", "Vertical_Ellipsis", "Upload", "Modifier", "Fit_View", "Snap", "Render", "Select", "Preview", "Box", "Convert_To_Geometry", "To", "Curve", "AR", "Grid", "Terrain", "Physics", "Pen", "Rectangle", "Circle", "Polygon", "Pipe", "Arrow_Up_Down", "Arrow_Down_Small", "Help", "Info", "Point", "Plugin", "Send", "Equals", "Multiply", "Home", "Lock", "Unlock", "Zoom", "Show", "Edit", "Pivot", "World", "Arrow_Up_Small", "Radio_ON", "Radio_OFF", "Object_Switcher", "Stars", "Scale", "Move", "Size", "Rotate"],
  Gizmo: ["Global", "Local"],
  Characters: ["X_Semibold", "X_Regular", "Y_Semibold", "Y_Regular", "Z_Semibold", "Z_Regular", "Questionmark", "U_Regular", "H_Regular", "V_Regular", "W_Regular", "U_Semibold", "H_Semibold", "V_Semibold", "W_Semibold"],
} as const;
/**
 * `as const` above keeps each name as a literal type, so the union below holds exact ids instead
 * of plain strings. A name is paired with its own group alone: "Light-Spot" is an id, while
 * "Camera-Spot" is a type error.
 */
type Groups = typeof GROUPS;

/** The id of a symbol in the icon sprite. */
export type IconEnumName = { [Group in keyof Groups]: `${Group}-${Groups[Group][number]}` }[keyof Groups];

/**
 * Maps an upper-case key without a hyphen to the symbol's id: the group "Section" with the name
 * "3DText" gives SECTION3DTEXT: "Section-3DText". Group and name run together in the key, so a new
 * entry must not spell the same key as another pair, or the later one would replace the earlier.
 * The values keep the order of the table, and the browser test compares them with the symbols of
 * the sprite in that order. A new icon therefore needs the same position in both.
 */
export const IconEnumName = Object.fromEntries(
  Object.entries(GROUPS).flatMap(([group, names]) =>
    names.map((name) => [(group + name).toUpperCase(), `${group}-${name}`]),
  ),
) as {
  /**
   * Repeats at type level what the code above computes, because the cast is not checked against
   * the entries; change both together. The id is split at its first hyphen, so a group's name must
   * not contain one: a group "X-Y" with the name "Z" would be typed as XY-Z, but stored under
   * X-YZ.
   */
  readonly [Id in IconEnumName as Id extends `${infer Group}-${infer Name}`
    ? Uppercase<`${Group}${Name}`>
    : never]: Id;
};
