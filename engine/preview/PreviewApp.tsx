/*
 * Mounts the header, the popups and the view of the preview, and ties them to the host. Effects
 * copy the host's props into the app store, from which the header reads its mode, and hand
 * messages from `sigInput` to `initializeProject`. Effects of one component run in the order they
 * are written, so the store is filled and the event handlers are set up before the last effect
 * announces the mount.
 */
import { useEffect, useLayoutEffect, useRef, useState } from "react";
import type { Signal } from "../core/signal";
import type { App } from "../viewer/app";
import { type AppState, clearSavingTimeout, setMode, setPopupOpen, useAppStore } from "./appStore";
import { HeaderProvider } from "./header/HeaderProvider";
import { PopupProvider } from "./popups/PopupProvider";
import { initializeEventHandlers, type PreviewEvent, previewSignal } from "./previewSignal";
import {
  initializeProject,
  type PreviewProjectMessage,
  watchProjectView,
  watchPublished,
} from "./projectSetup";
import { DashboardVuzThemeProvider } from "./theme/DashboardVuzThemeProvider";

export interface PreviewHostProps extends Pick<AppState, "onClientError"> {
  /** It needs a host element, which the module places below its header. */
  readonly app: App;
  /** A new object in upload mode opens the upload popup again. */
  readonly params: { readonly mode?: string; readonly folderId?: string };
  readonly sigOutput: Signal<PreviewEvent>;
  /** Listened to from "moduleDidMount" on. */
  readonly sigInput: Signal<PreviewProjectMessage>;
}

function Zintara({ app }: { readonly app: App }) {
  const view = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    if (app.webComponent) view.current?.append(app.webComponent);
  }, [app]);
  return <div ref={view} className="preview-view" />;
}

/** The root of the preview module. */
export function PreviewApp({ app, params, sigOutput, sigInput, onClientError }: PreviewHostProps) {
  // The initializer runs once, so later renders pass the same element and React doesn't go through
  // the view again.
  const [view] = useState(() => <Zintara app={app} />);

  useEffect(() => useAppStore.setState({ onClientError }), [onClientError]);
  useEffect(() => {
    useAppStore.setState({ app, folderId: params.folderId, isUploaded: false });
    setMode(params.mode ?? "preview");
    if (params.mode === "upload") setPopupOpen("upload");
  }, [app, params]);
  useEffect(() => initializeEventHandlers(sigOutput), [sigOutput]);
  useEffect(watchProjectView, []);
  useEffect(() => watchPublished(app), [app]);
  // Nothing happens on mount: the function is returned as the cleanup, so a pending change of the
  // saving status doesn't fire after the unmount.
  useEffect(() => clearSavingTimeout, []);
  useEffect(() => {
    const onMessage = (message: PreviewProjectMessage) => void initializeProject(message);
    // Connected before the event goes out, because a host that answers within the emit would
    // otherwise find no listener.
    sigInput.connect(onMessage);
    previewSignal.emit({ action: "moduleDidMount" });
    return () => void sigInput.disconnect(onMessage);
  }, [sigInput]);

  return (
    <DashboardVuzThemeProvider>
      <HeaderProvider />
      <PopupProvider />
      {view}
    </DashboardVuzThemeProvider>
  );
}
