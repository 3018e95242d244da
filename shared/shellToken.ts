/** Stands in the user agent of pages that the desktop shell shows. */
export const SHELL_TOKEN = "OrbidenShell";
