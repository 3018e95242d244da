/**
 * Wording of the offline notice: one its title, the other its body.
 */
export const OFFLINE_BROWSE_UNAVAILABLE_MESSAGE =
  "You are offline and workspaces, folders, and projects cannot be loaded.";
export const OFFLINE_PROJECT_NOT_DOWNLOADED_MESSAGE =
  "You are offline and this project has not been downloaded.";
