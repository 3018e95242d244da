/** The token in the user agent of the desktop shell. */
export const SHELL_TOKEN = "OrbidenShell";
