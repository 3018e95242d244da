// The engine's entry for hosts, which import it when they first show a project.

export { QeltModel } from "../embed/host/qeltModel";
export { QeltModelApi } from "../embed/host/qeltModelApi";
export type { QeltApi } from "../embed/qeltApi";
export { QeltSearchParams } from "../embed/qeltSearchParams";
export { pickImageFile } from "../interactions/runtime/uploadAction";
export { App, type AppOptions } from "./app";
export { exportArFiles, getArObjects } from "./ar/arFiles";
export { loadAtOnce } from "./lifecycle/loadAtOnce";
export { bindAll } from "./wiring/bindAll";
