// The engine's entry for hosts, which import it when they first show a project.

export type { ApiClient, QeltApi } from "../embed/qeltApi";
export { QeltSearchParams } from "../embed/qeltSearchParams";
export { pickImageFile } from "../interactions/runtime/uploadAction";
export { App, type AppOptions } from "./app";
export { bindAll } from "./wiring/bindAll";
