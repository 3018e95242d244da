/*
 * Serves decodeEXR as a worker job and lists the result's pixel buffer.
 */
import { serveWorkerJob } from "../../core/limits/workerJob";
import { decodeEXR } from "./decodeEXR";

serveWorkerJob(decodeEXR, ({ data }) => [data.buffer]);
