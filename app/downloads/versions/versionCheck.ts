/*
 * Compares the downloads with what their folders list on the platform, and stores which are out of
 * date and which are too new for this app. The registry is read first; then each distinct folder
 * is queried once, and the answers merge into one map by project id. The version limit comes from
 * the platform's version file or, failing that, from this build. A folder or version file that
 * can't be fetched counts as empty, but a failed registry read rejects before the store is
 * touched.
 */
import { type DownloadedProject, sanitizeDownloadedProjects } from "../../../shared/downloadedProject";
import { member } from "../../lib/member";
import type { GraphqlRequest, PlatformBridge } from "../../platform/platformBridge";
import { getPlatformOrigin } from "../../platform/platformUrl";
import { isWeb } from "../../platform/shellKind";
import { compareSemver } from "./semver";
import { type ProjectUpdate, useVersionStore } from "./versionStore";

/** This build's engine version, and the version limit of the projects it can show. */
const ENGINE_VERSION = "1.6.11-20260926042203.c541b946b";
/**
 * An engine below this version sets no limit of its own. The 1.6.11 above is below it, so this
 * build limits nothing unless the version file does.
 */
const FIRST_LIMITING_VERSION = "4.0.0";

const FOLDER_QUERY =
  "query ($folderId: UUID!) { folder(id: $folderId) { projects { items { id name picture kavrelVersion updatedAt published } } } }";

export const getAppVersionUrl = (): string => `${getPlatformOrigin()}/zintara/version.json`;

export interface RemoteAppVersion {
  readonly version: string;
  /** Projects saved by a greater version of the editor can't be shown. */
  readonly minSupportedKavrelVersion?: string;
}

/**
 * Gives the trimmed text; a blank string or a value of another type becomes undefined.
 */
const nonBlank = (value: unknown): string | undefined =>
  (typeof value === "string" && value.trim()) || undefined;

/** Fetches the platform's version file; null on failure. */
export async function fetchRemoteAppVersion(): Promise<RemoteAppVersion | null> {
  try {
    const response = await fetch(getAppVersionUrl());
    if (!response.ok) return null;
    const file: unknown = await response.json();
    const version = nonBlank(member(file, "version"));
    const minSupportedKavrelVersion = nonBlank(member(file, "minSupportedKavrelVersion"));
    // Without a version the whole file counts as unusable, even if it names a limit.
    return version ? { version, minSupportedKavrelVersion } : null;
  } catch {
    return null;
  }
}

export function getDefaultSupportedKavrelVersion(): string | undefined {
  // The order is null if a version can't be read, which also means no limit.
  const order = compareSemver(ENGINE_VERSION, FIRST_LIMITING_VERSION);
  return order !== null && order >= 0 ? ENGINE_VERSION : undefined;
}

/** A project as its folder lists it now. */
interface ListedProject {
  readonly id: string;
  readonly name?: string;
  readonly picture?: string;
  readonly kavrelVersion?: string;
  readonly published?: readonly string[];
}

/** The projects of a folder; empty if the request fails. */
async function fetchListedProjects(graphql: GraphqlRequest, folderId: string): Promise<ListedProject[]> {
  // Turning a rejection into null here keeps one failed folder from rejecting the Promise.all in
  // checkVersions.
  const response = await graphql(FOLDER_QUERY, { folderId }).catch(() => null);
  const items = member(response, "data", "folder", "projects", "items");
  return Array.isArray(items) ? items.filter((item) => member(item, "id")) : [];
}

function findUpdate(project: DownloadedProject, listed: ListedProject): ProjectUpdate | null {
  const publishedId = listed.published?.[0];
  // The published id alone decides: the same version under a new id is an update, and a project
  // with nothing published is none.
  if (!publishedId || publishedId === project.sharedProjectId) return null;
  return {
    remoteVersion: listed.kavrelVersion || project.remoteVersion,
    remoteSharedProjectId: publishedId,
    remoteName: listed.name,
    remoteThumbnailUrl: listed.picture,
  };
}

/** Compares every download with the platform's listing, and marks those that are outdated or too new for this app. */
export async function checkVersions(platform: PlatformBridge): Promise<void> {
  // Taken before the first await, so that the recheck interval counts from the start of the check,
  // however long the requests take.
  const startedAt = Date.now();
  const projects = sanitizeDownloadedProjects(await platform.db.getDownloadedProjects());
  // Trimming first lets " f1 " and "f1" share one request. Missing ids are filtered out here, and
  // blank ones are removed below.
  const folderIds = new Set(
    projects.map(({ folderId }) => folderId?.trim()).filter((id) => id !== undefined),
  );
  folderIds.delete("");
  const folders = await Promise.all(
    [...folderIds].map((folderId) => fetchListedProjects(platform.api.graphql, folderId)),
  );
  const listedProjects = new Map(folders.flat().map((listed) => [listed.id, listed]));
  const remote = isWeb() ? null : await fetchRemoteAppVersion();
  const limit = remote?.minSupportedKavrelVersion ?? getDefaultSupportedKavrelVersion();

  const updates: Record<string, ProjectUpdate> = {};
  const incompatible: string[] = [];
  for (const project of projects) {
    const listed = listedProjects.get(project.uuid);
    const update = listed && findUpdate(project, listed);
    if (update) updates[project.uuid] = update;
    // A listed project is judged by its listed version even when that is missing; the local
    // version counts only for projects that no folder listed.
    const version = listed ? listed.kavrelVersion : project.localVersion;
    // Only a strictly greater version is marked. With the limit 4.1.0, 4.2.0 is marked and 4.1.0
    // isn't, nor is a version that can't be read, since the comparison then gives null.
    if (version && limit && compareSemver(version, limit) === 1) incompatible.push(project.uuid);
  }
  const store = useVersionStore.getState();
  // Both results replace the earlier ones whole, so a mark goes away once a check no longer finds
  // a reason for it.
  store.setProjectUpdates(updates);
  store.setIncompatibleProjects(incompatible);
  store.setLastCheckedAt(startedAt);
}
