/** The modules that are loaded when a feature first needs them, by the names they are imported with. */
export const deferredLibs = {
  MESH_DECODER: "mesh_decoder",
  MESH_ENCODER: "mesh_encoder",
  FONT_PARSER: "font_parser",
  VECTOR_GRAPHICS: "vector_graphics",
  VECTOR_GRAPHICS_OFFSET: "vector_graphics_offset",
} as const;
export type DeferredLib = (typeof deferredLibs)[keyof typeof deferredLibs];

const FILES: Readonly<Record<DeferredLib, string>> = {
  mesh_decoder: "mesh_decoder.js",
  mesh_encoder: "mesh_encoder.js",
  font_parser: "font_parser.js",
  vector_graphics: "vector_graphics.js",
  vector_graphics_offset: "vector_graphics_offset.js",
};

export type ImportMap = Readonly<Record<string, string>>;

/** The import map of all deferred modules in an engine's asset folder. */
export function deferredLibImports(assetsPath: string): ImportMap {
  return Object.fromEntries(
    Object.entries(FILES).map(([name, file]) => [name, `${assetsPath}/vendor/${file}`]),
  );
}
