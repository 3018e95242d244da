import { limitConcurrency } from "../../core/async/limitConcurrency";

/** Queues a task that decodes an image. A large image takes 64 MB until it is drawn. */
export const queueDecoding = limitConcurrency(4);
