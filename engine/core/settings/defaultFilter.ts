/** The image filter that changes nothing. */
export const DEFAULT_FILTER = { saturation: 1, hue: 0, brightness: 1, contrast: 1, invert: false } as const;
