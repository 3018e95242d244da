/** A picture of some twenty kilobytes can hold so many that decoding it ends the page, each time that it is shown. */
const MAX_PIXELS = 64_000_000;

/** Whether a loaded image is small enough to be shown. Browsers decode it only then. */
export const isShowable = ({ naturalWidth, naturalHeight }: HTMLImageElement): boolean =>
  naturalWidth * naturalHeight <= MAX_PIXELS;
