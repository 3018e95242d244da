// The script that host pages import. It stays small: the engine loads only when a `<qelt-model>` is connected.

import { watchFrames } from "./frameChannel";
import { QeltModel } from "./qeltModel";

export { ApiEvents } from "../apiMessages";
export { QeltModelApi } from "./qeltModelApi";
export { QeltModel };

QeltModel.define();
watchFrames();
