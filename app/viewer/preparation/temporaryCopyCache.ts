/** An archive fetched for one visit. */
export interface TemporaryCopy {
  readonly projectId: string;
  readonly blobUrl: string;
  readonly createdAt: number;
}

let copy: TemporaryCopy | undefined;

/** Frees an in-memory archive. The phone's temporary files go with `releaseTemporaryViewerProjects`. */
export function releaseSceneUrl(url: string): void {
  if (url.startsWith("blob:")) URL.revokeObjectURL(url);
}

/** Holds at most one archive, since each may take hundreds of megabytes. */
export const temporaryCopyCache = {
  get: (projectId: string): TemporaryCopy | undefined => (copy?.projectId === projectId ? copy : undefined),

  /** Stores a copy and releases the one it displaces. */
  put(entry: TemporaryCopy): void {
    if (copy?.blobUrl !== entry.blobUrl) this.releaseAll();
    copy = entry;
  },

  release(projectId: string): void {
    if (copy?.projectId === projectId) this.releaseAll();
  },

  releaseAll(): void {
    if (copy) releaseSceneUrl(copy.blobUrl);
    copy = undefined;
  },
};
