/**
 * Keeps user-facing texts in one place, so that pages word the same problem alike.
 */
export const LOAD_FAILED_MESSAGE = "This project could not be opened.";
export const UPDATED_MESSAGE = "The download is up to date. Open the project again to see the new version.";
export const CONTEXT_LOST_MESSAGE = "The graphics device stopped drawing this scene.";
