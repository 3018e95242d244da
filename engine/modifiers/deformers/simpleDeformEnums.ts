export const SimpleDeformLimits = {
  /** Within the cage's length along the axis. */
  limited: "limited",
  unlimited: "unlimited",
  /** Inside the cage. */
  withinBox: "withinBox",
} as const;
export type SimpleDeformLimits = (typeof SimpleDeformLimits)[keyof typeof SimpleDeformLimits];

/** The direction of the cage along which a deformation runs. */
export const SimpleDeformAxis = { x: "x", nx: "-x", y: "y", ny: "-y", z: "z", nz: "-z" } as const;
export type SimpleDeformAxis = (typeof SimpleDeformAxis)[keyof typeof SimpleDeformAxis];
