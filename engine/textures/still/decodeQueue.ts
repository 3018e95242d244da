import { limitConcurrency } from "../../core/async/limitConcurrency";

/** Runs a task that decodes an image when its turn comes. A large image takes 64 MB until it is drawn. */
export const queueDecoding = limitConcurrency(4);
