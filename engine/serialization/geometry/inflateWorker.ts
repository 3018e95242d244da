/*
 * Serves `inflateStreams` as a worker job, listing each result's buffers, none for null.
 */
import { serveWorkerJob } from "../../core/limits/workerJob";
import { inflateStreams } from "./inflateStreams";

serveWorkerJob(inflateStreams, (streams) =>
  streams.flatMap((stream) => stream?.buffers.map(({ buffer }) => buffer) ?? []),
);
