import { isPhoneShell } from "../../platform/shellKind";

let hidden = false;

/** Hides the splash screen once the first view is visible. */
export async function hideSplashScreen(): Promise<void> {
  const shell = window.Capacitor;
  if (hidden || !shell || !isPhoneShell()) return;
  hidden = true;
  try {
    await shell.Plugins.SplashScreen.hide({ fadeOutDuration: 200 });
  } catch {
    // The shell hides it by itself after a while.
  }
}
