import { create } from "zustand";

/** What the platform lists now for a project whose download is out of date. */
export interface ProjectUpdate {
  readonly remoteVersion?: string;
  readonly remoteSharedProjectId: string;
  readonly remoteName?: string;
  readonly remoteThumbnailUrl?: string;
}

interface VersionStore {
  readonly projectUpdates: Readonly<Record<string, ProjectUpdate>>;
  /** Downloads that need a newer app. */
  readonly incompatibleProjects: readonly string[];
  /** When the last completed check began, in milliseconds. */
  readonly lastCheckedAt: number;
  setProjectUpdates(projectUpdates: Readonly<Record<string, ProjectUpdate>>): void;
  clearProjectUpdate(uuid: string): void;
  setIncompatibleProjects(incompatibleProjects: readonly string[]): void;
  setLastCheckedAt(lastCheckedAt: number): void;
}

export const useVersionStore = create<VersionStore>((set) => ({
  projectUpdates: {},
  incompatibleProjects: [],
  lastCheckedAt: 0,
  setProjectUpdates: (projectUpdates) => set({ projectUpdates }),
  clearProjectUpdate: (uuid) =>
    set((store) => {
      if (!Object.hasOwn(store.projectUpdates, uuid)) return store;
      const { [uuid]: _, ...projectUpdates } = store.projectUpdates;
      return { projectUpdates };
    }),
  setIncompatibleProjects: (incompatibleProjects) => set({ incompatibleProjects }),
  setLastCheckedAt: (lastCheckedAt) => set({ lastCheckedAt }),
}));
