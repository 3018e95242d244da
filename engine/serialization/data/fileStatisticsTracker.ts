/**
 * Collects name and size pairs in one list per category, which callers push to directly, and
 * derives sums and order from them. Textures have richer entries, so the helpers take a function
 * that gets the size from an entry. Nothing is stored besides the entries and the one number for
 * the environment, so each sum reflects what has been added up to that call.
 */
type Size = [name: string, bytes: number];

export interface TextureStatistics {
  readonly name: string;
  /** 0 for textures that are only settings. */
  readonly filesize: number;
  readonly width: number;
  readonly height: number;
}

const getBytes = ([, bytes]: Size) => bytes;
const getFilesize = ({ filesize }: TextureStatistics) => filesize;

/**
 * An empty list gives 0.
 */
function sum<Entry>(entries: readonly Entry[], getSize: (entry: Entry) => number): number {
  return entries.reduce((total, entry) => total + getSize(entry), 0);
}

/**
 * Reorders the given array itself, so the lists of the tracker keep their identity.
 */
function sort<Entry>(entries: Entry[], getSize: (entry: Entry) => number): void {
  entries.sort((a, b) => getSize(b) - getSize(a));
}

/** The bytes that one save writes, by category. Entries are added when their bytes are ready, even after the nodes. */
export class FileStatisticsTracker {
  readonly geometries: Size[] = [];
  readonly uv1s: Size[] = [];
  readonly textures: TextureStatistics[] = [];
  /**
   * A plain number, as there is no list of entries here. It counts in the total but has no part in
   * the sorting.
   */
  environment = 0;
  readonly fonts: Size[] = [];
  readonly sounds: Size[] = [];
  readonly datasets: Size[] = [];

  getGeometriesSize(): number {
    return sum(this.geometries, getBytes);
  }

  getUV1Size(): number {
    return sum(this.uv1s, getBytes);
  }

  getTexturesSize(): number {
    return sum(this.textures, getFilesize);
  }

  getFontsSize(): number {
    return sum(this.fonts, getBytes);
  }

  getSoundSize(): number {
    return sum(this.sounds, getBytes);
  }

  getDatasetSize(): number {
    return sum(this.datasets, getBytes);
  }

  getTotalSize(): number {
    return (
      this.getGeometriesSize() +
      this.getUV1Size() +
      this.getTexturesSize() +
      this.getFontsSize() +
      this.getSoundSize() +
      this.getDatasetSize() +
      this.environment
    );
  }

  /** The largest first. */
  sortBySize(): void {
    // Call this after the last entry has been added, since later ones are appended unsorted.
    const { geometries, uv1s, fonts, sounds, datasets } = this;
    for (const sizes of [geometries, uv1s, fonts, sounds, datasets]) sort(sizes, getBytes);
    sort(this.textures, getFilesize);
  }
}
