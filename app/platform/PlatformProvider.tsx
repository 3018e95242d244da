/*
 * Chooses the adapter for the desktop shell, the phone shell or the web, initializes it, and only
 * then renders the app inside the platform context. A loading message fills the time until then.
 * If loading or initialization fails, an alert takes the place of the app and stays, as nothing
 * here tries again.
 */
import { type ReactNode, useEffect, useRef, useState } from "react";
import { AppShellLoading } from "../ui/feedback/AppShellLoading";
import { ConnectionStateProvider } from "./connection";
import styles from "./PlatformProvider.module.css";
import type { PlatformBridge } from "./platformBridge";
import { isDesktopShell, isPhoneShell } from "./shellKind";
import { PlatformContext } from "./usePlatform";

/** Loads only the adapter of the current environment. */
async function loadPlatform(): Promise<PlatformBridge> {
  const { desktopApi, Capacitor } = window;
  // A shell needs both its global object and a positive shell check; everything else falls through
  // to the web adapter.
  if (desktopApi && isDesktopShell()) return (await import("./desktopBridge")).desktopBridge(desktopApi);
  if (Capacitor && isPhoneShell()) return (await import("./phone/phoneBridge")).phoneBridge(Capacitor);
  return (await import("./web/webBridge")).webBridge();
}

async function preparePlatform(): Promise<PlatformBridge> {
  const platform = await loadPlatform();
  // Children use the platform as soon as they render, so it is handed out only after init has
  // finished.
  await platform.init();
  return platform;
}

/** Picks the adapter once and shows the app as soon as it is ready. */
export function PlatformProvider({ children }: { readonly children: ReactNode }) {
  const [platform, setPlatform] = useState<PlatformBridge | null>(null);
  const [failure, setFailure] = useState<string | null>(null);
  const started = useRef(false); // strict mode mounts twice

  useEffect(() => {
    // The ref keeps its value when strict mode runs the effect a second time, so init is called
    // once. There is no cleanup that would cancel the first run, whose result still has to reach
    // the state.
    if (started.current) return;
    started.current = true;
    preparePlatform().then(setPlatform, (error: unknown) =>
      setFailure((error instanceof Error && error.message) || "Failed to initialize platform"),
    );
  }, []);

  if (failure !== null) {
    return (
      <div className={styles.failure} role="alert">
        Platform initialization failed: {failure}
      </div>
    );
  }
  if (platform === null) return <AppShellLoading message="Loading..." />;
  return (
    <PlatformContext value={platform}>
      <ConnectionStateProvider>{children}</ConnectionStateProvider>
    </PlatformContext>
  );
}
