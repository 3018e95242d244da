// File name extensions, in lower case and without the dot.

export const IMAGE_EXTENSIONS: readonly string[] = ["jpeg", "jpg", "jpe", "jfif", "png", "webp", "avif"];
export const TEXTURE_FILE_EXTENSIONS: readonly string[] = [...IMAGE_EXTENSIONS, "gif", "json", "mp4"];
export const PROJECT_EXTENSIONS: readonly string[] = ["qelt3", "project", "qeltexport"];
export const CAD_EXTENSIONS: readonly string[] = ["step", "stp", "iges", "igs"];
export const SPLAT_EXTENSIONS: readonly string[] = ["ply", "splat"];

/** Marks the engine's own geometry files, also in front of another extension: "chair.geometry.bin". */
export const GEOMETRY_EXTENSION = "geometry";

/** Formats that a conversion service could read. There is no such service, so their files are only reported. */
export const TRANSFORMABLE_EXTENSIONS: ReadonlySet<string> = new Set(
  `3d 3ds 3mf ac ac3d acc amf ase ask assbin b3d blend bsp bvh cob csm dae dxf enff fbx glb gltf hmp ifc ifczip iqm irr
  irrmesh lwo lws lxo md2 md3 md5anim md5camera md5mesh mdc mdl mesh mesh.xml mot ms3d ndo nff obj off ogex pk3 ply pmx
  prj q3o q3s raw scn sib smd step stl stp ter uc vta x x3d x3db xgl xml zae zgl`.split(/\s+/),
);

export function isTransformableExtension(extension: string): boolean {
  return TRANSFORMABLE_EXTENSIONS.has(extension);
}

export function isProjectFileName(name: string | null | undefined): boolean {
  return PROJECT_EXTENSIONS.some((extension) => name?.toLowerCase().endsWith(`.${extension}`));
}
