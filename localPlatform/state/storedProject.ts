import type { Json } from "../../shared/qelt3/ids";

export interface StoredFile extends Json {
  /** Hashes, or the names of sample files. */
  readonly urls?: readonly string[];
}

export interface StoredNode extends Json {
  readonly id: string;
  /** Hashes. */
  readonly binaries: readonly string[];
  readonly files?: readonly StoredFile[];
}

export interface Content {
  readonly scene: Json;
  readonly nodes: readonly StoredNode[];
}

/** What a project and the snapshots published from it have in common. */
export interface Version {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly keywords: readonly string[];
  /** A hash, or the name of a sample file. */
  readonly picture?: string;
  readonly kavrelVersion?: string;
  readonly createdAt: string;
  readonly files: readonly StoredFile[];
  readonly credits: readonly Json[];
  readonly imports?: readonly string[];
  readonly settings?: Json;
  /** The hash of its `Content` as JSON, or the name of a sample scene. */
  readonly content: string;
}

export interface Snapshot extends Version {
  readonly projectId: string;
}

export interface View extends Json {
  readonly access?: string;
  readonly restricted?: boolean;
  readonly ar?: Json;
}

export interface StoredProject extends Version {
  readonly folderId: string;
  readonly updatedAt: string;
  /** The ids of its snapshots, the newest first. */
  readonly published: readonly string[];
  readonly view: View;
  /** Its saves, the oldest first. */
  readonly history: readonly { readonly savedAt: string; readonly content: string }[];
  readonly forkedFromId?: string | null;
  readonly readonly?: boolean;
  readonly deleted?: boolean;
}

/** Whether it is saved but not published, so that the app doesn't list it. */
export const isDraft = ({ published, deleted }: StoredProject): boolean => !deleted && published.length === 0;

/** Whether the app lists it. */
export const isShared = ({ published, deleted }: StoredProject): boolean => !deleted && published.length > 0;

/** Whether anyone may open its link. */
export function isPublic(project: StoredProject): boolean {
  const { view } = project;
  const isOpen = Object.keys(view).length > 0 && view.access !== "private";
  return isShared(project) && isOpen && !view.restricted;
}
