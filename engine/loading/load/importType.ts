/** How a load treats the scene library. */
export const QeltImportType = {
  /** Everything goes into the library, and the project's settings replace the scene's. */
  WITH_ADDING_TO_LIBRARY: 0,
  /** The caller gets the items, with the project's post-process options and ground plane. */
  WITH_SCENE_SETTINGS: 1,
  WITHOUT_SCENE_SETTINGS: 2,
} as const;
export type QeltImportType = (typeof QeltImportType)[keyof typeof QeltImportType];
