// The layouts that are written. All earlier ones are still read.

export const currentBufferGeometryVersion = 9;
export const currentMaterialVersion = 4;
export const currentEnvironmentVersion = 3;
