/*
 * Shows the AR button on a phone and carries out its press. The settings from useArMeta, the
 * button read from the scene and the device probe together decide whether the button shows and how
 * it looks. A press runs trigger, which on iOS exports the scene from the live engine and passes
 * the file to the viewer, and on Android goes through openWebXrSession. That path must read the
 * scene's configuration before setHandedOff(true), because the screen then releases the engine.
 * The hand-off ends through endXrHandoff, either when watchForReturn reports back or when the AR
 * page fails to open.
 */
import { useQueryClient } from "@tanstack/react-query";
import { type RefObject, useEffect, useEffectEvent, useState } from "react";
import { toBase64 } from "../../../shared/base64";
import type { DownloadedProject } from "../../../shared/downloadedProject";
import { sleep } from "../../../shared/sleep";
import { DOWNLOADS_KEY, useDownloads } from "../../downloads/useDownloads";
import { normalizeError } from "../../lib/normalizeError";
import { useOnlineStatus } from "../../platform/connection";
import { getArViewer } from "../../platform/phone/arViewer";
import { isAndroidPhone } from "../../platform/shellKind";
import { usePlatform } from "../../platform/usePlatform";
import type { ViewerNavState } from "../../screens/navigation/viewerNavState";
import { clearViewerRestore, markViewerRestore } from "../../screens/start/viewerRestore";
import type { ZintaraViewerHandle } from "../engineHost/engineHandle";
import { parseSceneConfiguration, type SceneConfiguration } from "../engineHost/sceneConfiguration";
import { nextFrame } from "../engineHost/waitForSceneReady";
import { useArMeta } from "./useArMeta";
import { useSceneButton } from "./useSceneButton";
import { ViewerArButton } from "./ViewerArButton";
import { readSceneConfigurationText, watchForReturn } from "./xrHandoff";

const ENTER_XR_BUTTON_IMAGE = "/zintara/assets/images/svg/EnterXR.svg";
/** The released engine's memory is free by then. */
const HANDOFF_SETTLE_MS = 150;

interface PhoneArProps {
  readonly projectId: string;
  readonly navState: ViewerNavState;
  readonly sceneUrl: string | undefined;
  readonly engine: RefObject<ZintaraViewerHandle | null>;
  readonly isLoaded: boolean;
  /** While the AR page has the project, the screen releases its own engine. */
  readonly isHandedOff: boolean;
  setHandedOff(isHandedOff: boolean): void;
  /** For the engine that the screen builds after a hand-off. */
  keepConfiguration(configuration: SceneConfiguration | undefined): void;
}

/**
 * The answer is false until the probe has replied, and a failed probe is only logged, so the
 * button stays away in both cases.
 */
function useArSupport(projectId: string): boolean {
  const [isSupported, setSupported] = useState(false);
  useEffect(() => {
    getArViewer()
      .supportsAR()
      .then(
        ({ supported }) => setSupported(supported === true),
        (error) =>
          console.error("[ProjectViewer] AR capability probe failed", {
            projectId,
            error: normalizeError(error),
          }),
      );
  }, [projectId]);
  return isSupported;
}

/** Prepares Android's AR runtime for a download that was made without it, and installs the diagnostics. */
function useAndroidHelpers(downloaded: DownloadedProject | undefined, isOnline: boolean): void {
  const { db } = usePlatform();
  const queryClient = useQueryClient();
  useEffect(() => {
    // Runs only for an AR project on an online Android phone whose record doesn't yet say that AR
    // is ready offline. Once the flag is stored, this guard ends the effect early.
    if (
      !isAndroidPhone() ||
      !isOnline ||
      downloaded?.arEnabled !== true ||
      downloaded.arOfflineReady === true
    )
      return;
    let isCurrent = true;
    getArViewer()
      .prepareArOffline({ userRequested: false })
      .then(async ({ ready }) => {
        // The record written below is the one this effect captured. If the download has changed or
        // the component is gone, writing it could put old values over newer ones.
        if (ready !== true || !isCurrent) return;
        await db.upsertProject({ ...downloaded, arOfflineReady: true });
        // Marks the cached downloads as stale, so that a refetch brings in the record with the new
        // flag.
        await queryClient.invalidateQueries({ queryKey: DOWNLOADS_KEY });
      })
      .catch((error) =>
        console.warn("[AR] ARCore readiness refresh failed", {
          projectId: downloaded.uuid,
          error: normalizeError(error),
        }),
      );
    return () => {
      isCurrent = false;
    };
  }, [downloaded, isOnline, db, queryClient]);

  useEffect(() => {
    if (!isAndroidPhone()) return;
    Object.assign(window, {
      __qeltArDiagnostics: async () => (await getArViewer().openWebXR({ diagnostics: true })).url,
    });
    // The void operator drops the boolean that deleteProperty returns, as a React clean-up should
    // return nothing.
    return () => void Reflect.deleteProperty(window, "__qeltArDiagnostics");
  }, []);
}

/** The phone's AR button. iOS gets an exported file; Android hands the project to the AR page. */
export function PhoneAr({
  projectId,
  navState,
  sceneUrl,
  engine,
  isLoaded,
  isHandedOff,
  setHandedOff,
  keepConfiguration,
}: PhoneArProps) {
  const { graphql } = usePlatform().api;
  const isOnline = useOnlineStatus();
  const downloaded = useDownloads().getDownloaded(projectId) ?? undefined;
  const meta = useArMeta({ projectId, isOnline, navState, downloaded, graphql });
  const arSupported = useArSupport(projectId);
  // The hook gives null until it has read a loaded scene. The defaults then mean no XR and no
  // settings, for which nothing is rendered.
  const { isXr = false, settings = null } = useSceneButton(engine, isLoaded, meta.enableXr) ?? {};
  const isAndroid = isAndroidPhone();
  useAndroidHelpers(downloaded, isOnline);

  // Undoes both marks of a hand-off. Setting the state to false also makes the effect below clean
  // up, which stops the watch if it is still running.
  function endXrHandoff(): void {
    clearViewerRestore();
    setHandedOff(false);
  }
  // endXrHandoff is a new function on each render. As an effect event it can be called in its
  // latest form without being a dependency, which would restart the watch and its clock on each
  // render.
  const onReturn = useEffectEvent(endXrHandoff);
  useEffect(
    () => (isHandedOff ? watchForReturn(projectId, () => onReturn()) : undefined),
    [isHandedOff, projectId],
  );

  async function openWebXrSession(): Promise<void> {
    // A stored file wins over the scene's URL. The || also passes over an empty path, which ??
    // would keep.
    const projectPath = downloaded?.localFilePath || sceneUrl;
    if (!projectPath) throw new Error("Project file not available");
    const readiness = await getArViewer().prepareArOffline({ userRequested: isOnline });
    // Errors thrown from here reach the press handler of ViewerArButton, which shows their message
    // for a short time, so the texts are written for the user.
    if (readiness.ready !== true) {
      console.warn("[AR] ARCore not ready for a WebXR session", { projectId, isOnline, readiness });
      throw new Error(isOnline ? "Preparing AR — try again" : "Connect once to prepare AR");
    }
    // This needs the live engine, so it comes before the hand-off. It gives undefined instead of
    // throwing, and the session then opens without a configuration.
    const sceneConfig = await readSceneConfigurationText(engine.current);
    if (!engine.current) return; // the user has left meanwhile

    // The restore mark and the configuration are stored before the state changes, so both are in
    // place by the time the screen drops its engine.
    markViewerRestore(projectId, navState);
    keepConfiguration(parseSceneConfiguration(sceneConfig ?? ""));
    setHandedOff(true);
    // The state change has to be rendered and the engine released before the AR page loads the
    // same project. The two frames and the pause give time for that.
    await nextFrame();
    await nextFrame();
    await sleep(HANDOFF_SETTLE_MS);
    try {
      const scaling = { arSceneScale: meta.sceneScale, arAllowScaling: meta.scaling };
      const { url } = await getArViewer().openWebXR({ projectPath, sceneConfig, enableXr: true, ...scaling });
      console.log("[AR] WebXR page opened", { projectId, url });
    } catch (error) {
      // The engine has been given up by now, so a failed opening must end the hand-off to get the
      // scene back. The error is thrown on for the button to show.
      endXrHandoff();
      throw error;
    }
  }

  async function trigger(): Promise<void> {
    // These defaults serve the log and the iOS path. The Android path passes the values of meta as
    // they are, undefined included.
    const [sceneScale, allowScaling] = [meta.sceneScale ?? 1, meta.scaling === true];
    console.log("[AR] triggered", {
      projectId,
      platform: isAndroid ? "android-webxr" : "ios-quicklook",
      sceneScale,
      allowScaling,
    });
    if (isAndroid) return openWebXrSession();
    if (!engine.current) throw new Error("Scene not loaded");
    const { blob, format } = await engine.current.exportForAR({ sceneScale });
    // The file travels as base64 text, which is about a third longer than its bytes: 3 MB become
    // about 4 MB.
    await getArViewer().openAR({
      data: toBase64(new Uint8Array(await blob.arrayBuffer())),
      format,
      allowScaling,
    });
  }

  // Either source is enough: the project's AR setting, or a scene whose XR settings are in use.
  const arPathEnabled = meta.enabled === true || isXr;
  const shouldRenderArButton = isLoaded && arSupported && arPathEnabled && settings !== null;
  // A string compares by value, so the effect below logs when one of these values changes and not
  // on each render.
  const state = JSON.stringify({
    ...{
      projectId,
      shouldRenderArButton,
      projectLoaded: isLoaded,
      arSupported,
      resolvedArEnabled: meta.enabled,
    },
    ...{
      sceneXrEnabled: isXr,
      arPathEnabled,
      buttonVisible: settings !== null,
      hasButtonImage: Boolean(settings?.image),
    },
    ...{ isAndroid, arOfflineReady: downloaded?.arOfflineReady },
  });
  useEffect(() => console.log("[AR] button visibility", JSON.parse(state)), [state]);

  if (!settings || !arSupported || !arPathEnabled) return null;
  // With XR, size and place come from the scene's own settings alone. Otherwise the project's
  // measures are passed as overrides and go before the scene's.
  const look = isXr
    ? {
        label: "Enter XR",
        preserveAspect: true,
        fallbackImage: meta.xrButtonImage,
        defaultImage: ENTER_XR_BUTTON_IMAGE,
      }
    : {
        fallbackImage: meta.buttonImage,
        sizeOverride: meta.buttonWidth,
        alignmentOverride: meta.buttonAlignment,
        paddingOverride: meta.buttonPadding,
      };
  // It stays mounted while the scene is away, so that it can still show why a hand-off failed.
  return <ViewerArButton settings={settings} isHidden={!isLoaded} onTrigger={trigger} {...look} />;
}
