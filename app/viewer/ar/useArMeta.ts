/*
 * Supplies a project's AR settings and keeps them current as the connection and the stored records
 * change. arMetaFromRecords builds the stored settings, which serve as the first state. While
 * online, fetchArMeta replaces them with the platform's; offline or after a failure, stored and
 * known values are merged, with a different side winning in each case. The image of the XR button
 * has its own request and is joined in on return.
 */
import { useEffect, useEffectEvent, useState } from "react";
import type { DownloadedProject } from "../../../shared/downloadedProject";
import { errorMessage } from "../../../shared/errorMessage";
import { type ArMeta, parseArMetaFromView, VIEW_QUERY } from "../../downloads/ar/arMeta";
import { fetchXrButtonImageDataUrl } from "../../downloads/ar/buttonImages";
import { member } from "../../lib/member";
import type { GraphqlRequest } from "../../platform/platformBridge";
import type { ViewerNavState } from "../../screens/navigation/viewerNavState";
import { PROBE_SEPARATOR } from "./arButtonImages";

/** The button's measures are as they were stored, of any type. */
export interface ResolvedArMeta extends Omit<ArMeta, "buttonWidth" | "buttonAlignment" | "buttonPadding"> {
  readonly buttonWidth?: unknown;
  readonly buttonAlignment?: unknown;
  readonly buttonPadding?: unknown;
}

export interface ArMetaSources {
  readonly projectId: string;
  readonly isOnline: boolean;
  readonly navState: ViewerNavState;
  readonly downloaded: DownloadedProject | undefined;
  readonly graphql: GraphqlRequest;
}

const PROBED_EXTENSIONS = ["svg", "png", "jpg", "jpeg", "webp", "gif"];

/**
 * Removes empty entries, so that spreading the result can't wipe out a known value. False and 0
 * are kept.
 */
const present = (meta: ResolvedArMeta): ResolvedArMeta =>
  Object.fromEntries(Object.entries(meta).filter(([, value]) => value !== undefined && value !== null));

/**
 * The navigation state goes before the download, and an explicit false in it counts. Alignment,
 * padding and enableXr come from the download alone.
 */
export function arMetaFromRecords(navState: ViewerNavState, downloaded?: DownloadedProject): ResolvedArMeta {
  return {
    enabled: navState.arEnabled ?? downloaded?.arEnabled ?? false,
    scaling: navState.arAllowScaling ?? downloaded?.arAllowScaling,
    sceneScale: navState.arSceneScale ?? downloaded?.arSceneScale,
    buttonImage: navState.arButtonImage ?? downloaded?.arButtonImage,
    buttonWidth: navState.arButtonWidth ?? downloaded?.arButtonWidth,
    buttonAlignment: downloaded?.arButtonAlignment,
    buttonPadding: downloaded?.arButtonPadding,
    enableXr: downloaded?.arEnableXr,
  };
}

async function fetchArMeta(graphql: GraphqlRequest, id: string): Promise<ResolvedArMeta> {
  const meta = parseArMetaFromView(member(await graphql(VIEW_QUERY, { id }), "data", "project", "view"));
  // For the id "p" the paths run from "/p/arButton/p.svg" to "/p/arButton/p.gif". They are used
  // only if AR is on and the view names no image, and are joined into one string for the button to
  // try in order.
  const probes = PROBED_EXTENSIONS.map((extension) => `/${id}/arButton/${id}.${extension}`);
  return {
    ...meta,
    enabled: meta.enabled ?? false,
    scaling: meta.scaling === true,
    sceneScale: meta.sceneScale ?? 1,
    buttonImage: meta.buttonImage ?? (meta.enabled ? probes.join(PROBE_SEPARATOR) : undefined),
  };
}

/** A project's AR settings: the platform's while online, else the stored ones. A component keeps to one project. */
export function useArMeta({ projectId, isOnline, navState, downloaded, graphql }: ArMetaSources) {
  const stored = arMetaFromRecords(navState, downloaded);
  // The stored object is new on each render, so its text serves as the dependency. With the object
  // itself the effect would run, and fetch, after each render.
  const storedKey = JSON.stringify(stored);
  const getStored = useEffectEvent(() => stored);
  const [meta, setMeta] = useState(stored);
  const [fetchedXrImage, setFetchedXrImage] = useState<string | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for the stored values
  useEffect(() => {
    const { buttonWidth, buttonAlignment, buttonPadding, ...rest } = getStored();
    if (!isOnline) {
      // The stored values replace the known ones, even where they are undefined. Only the three
      // measures keep their known value when nothing is stored for them.
      setMeta((known) => ({
        ...known,
        ...rest,
        ...present({ buttonWidth, buttonAlignment, buttonPadding }),
      }));
      return;
    }
    let isCurrent = true;
    fetchArMeta(graphql, projectId).then(
      (fetched) => isCurrent && setMeta(fetched),
      (error) => {
        if (!isCurrent) return;
        console.warn("[AR] view metadata refetch failed, keeping last known AR state", {
          projectId,
          error: errorMessage(error),
        });
        const fallback = getStored();
        // Here the known values win and the stored ones just fill gaps, so a failed refresh
        // doesn't undo what was fetched before.
        setMeta((known) => ({ ...fallback, ...present(known) }));
      },
    );
    return () => {
      isCurrent = false;
    };
  }, [isOnline, projectId, graphql, storedKey]);

  // Kept apart from the effect above so that a change of the stored values doesn't request the
  // image again. An empty answer leaves the image as it was.
  useEffect(() => {
    if (!isOnline) return;
    let isCurrent = true;
    void fetchXrButtonImageDataUrl(graphql, projectId).then(
      (image) => isCurrent && image && setFetchedXrImage(image),
    );
    return () => {
      isCurrent = false;
    };
  }, [isOnline, projectId, graphql]);

  return {
    ...meta,
    xrButtonImage: fetchedXrImage ?? navState.arXrButtonImage ?? downloaded?.arXrButtonImage,
  };
}
