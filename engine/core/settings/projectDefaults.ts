/** The name of a new project. */
export const PROJECT_DEFAULT_NAME = "Project Name";

/** Longer names and descriptions of nodes are cut when a project is saved. */
export const MAX_NODE_NAME_LENGTH = 256;
export const MAX_NODE_DESCRIPTION_LENGTH = 4096;

/** The version of the project format that this engine writes. */
export const QELT_VERSION = "4.0.0";

/** The platform environment that projects belong to; the build can name another one. */
export const QELT_ENV: string = import.meta.env?.VITE_QELT_ENV ?? "development";

export interface AppConfig {
  /** The platform node of the environment for scenes that have none of their own. */
  readonly defaultEnvironmentId: string;
}

export const ProdAppConfig: AppConfig = { defaultEnvironmentId: "ee5ed341-c612-45ef-b912-375c6a185b1b" };
export const StageAppContig: AppConfig = { defaultEnvironmentId: "501c3b30-8d1d-451f-a847-348f793623ee" };
