/** The project files that the host serves, reads and deletes; it writes archives of the first kind only. */
export const PROJECT_FILE_EXTENSIONS = [".qelt3", ".glb", ".gltf", ".zip"] as const;
export type ProjectFileExtension = (typeof PROJECT_FILE_EXTENSIONS)[number];

export function isProjectFileExtension(extension: string): extension is ProjectFileExtension {
  return PROJECT_FILE_EXTENSIONS.some((known) => known === extension);
}
