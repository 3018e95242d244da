import { ResourcesProjectApi } from "../api/resourcesProjectApi";

/** The client of the platform that has served the page. */
export const projectApi = new ResourcesProjectApi();
