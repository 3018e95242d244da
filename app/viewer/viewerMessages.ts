export const LOAD_FAILED_MESSAGE = "This project could not be opened.";
export const CONTEXT_LOST_MESSAGE = "The graphics device stopped drawing this scene.";
