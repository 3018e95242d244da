import { limitConcurrency } from "../../core/async/limitConcurrency";
import { yieldWhenBusy } from "../../core/async/yieldToPage";
import { runInWorker } from "../../core/limits/workerJob";
import { clamp } from "../../core/math/scalars";
import { GeometryBudget } from "./geometryBudget";
import type { GeometryRecord } from "./geometryRecord";
import { type InflatedStream, inflateStreams, type StoredStream } from "./inflateStreams";
import {
  type GeometryStream,
  openGeometryStream,
  readGeometryStream,
  type StreamLayout,
  toGeometryStream,
} from "./readGeometryStream";

/** Smaller streams are inflated sooner than handed over. */
const MIN_SIZE = 64 * 1024;
/** The least stored bytes for which it pays to start a worker, and the most that a mesh should wait for. */
const BATCH_SIZE = { min: 2 ** 20, max: 4 * 2 ** 20 };
const MAX_WORKERS = 6;

/** Reads the geometry streams of one load, which share a budget. Large ones can be inflated ahead, beside the page. */
export class GeometryStreams {
  private readonly budget: GeometryBudget;
  private readonly batches = new Map<ArrayBuffer, Promise<void>>();
  private readonly inflated = new Map<ArrayBuffer, GeometryStream>();

  constructor(fileSize: number) {
    this.budget = new GeometryBudget(fileSize);
  }

  /** Begins to inflate the large ones of the streams. Those that fail are left to `read`, which throws the reason. */
  inflateAhead(records: ReadonlyMap<ArrayBuffer, GeometryRecord>, signal?: AbortSignal): void {
    // In Node, decompression streams are slower than script.
    if (typeof Worker === "undefined") return;
    const large = [...records].filter(([stored, { version }]) => version && stored.byteLength >= MIN_SIZE);
    const totalSize = large.reduce((sum, [stored]) => sum + stored.byteLength, 0);
    const batchSize = clamp(totalSize / MAX_WORKERS, BATCH_SIZE.min, BATCH_SIZE.max);
    const queue = limitConcurrency(MAX_WORKERS);
    let batch = new Map<ArrayBuffer, GeometryRecord>();
    let size = 0;
    const start = () => {
      const streams = batch;
      const done = queue(async () => signal?.aborted || this.inflateBatch(streams)).then(() => {});
      for (const stored of streams.keys()) this.batches.set(stored, done);
      batch = new Map();
      size = 0;
    };
    for (const [stored, record] of large) {
      batch.set(stored, record);
      size += stored.byteLength;
      if (size >= batchSize) start();
    }
    if (size > 0) start();
  }

  /** Resolves when the stream needn't be inflated by `read`. Returns nothing for those that are read at once. */
  whenInflated(stored: ArrayBuffer): Promise<void> | undefined {
    return this.batches.get(stored);
  }

  read(record: GeometryRecord, stored: Uint8Array<ArrayBuffer>): GeometryStream {
    const inflated = this.inflated.get(stored.buffer);
    this.inflated.delete(stored.buffer); // the arrays go to the one geometry
    return inflated ?? readGeometryStream(record, stored, this.budget);
  }

  private async inflateBatch(records: ReadonlyMap<ArrayBuffer, GeometryRecord>): Promise<void> {
    await yieldWhenBusy(); // copying megabytes takes a while
    const layouts = new Map<ArrayBuffer, StreamLayout>();
    for (const [stored, record] of records) {
      try {
        layouts.set(stored, openGeometryStream(record, new Uint8Array(stored), this.budget).layout);
      } catch {
        // `read` throws it again.
      }
    }
    // Transferring a copy takes a third of the time that the browser takes to copy a message.
    const request = [...layouts].map(([stored, { places }]) => ({ stored: stored.slice(0), places }));
    const results = await runInWorker<StoredStream[], (InflatedStream | null)[]>({
      subject: "A geometry",
      fileSize: request.reduce((sum, { stored }) => sum + stored.byteLength, 0),
      request,
      transfer: request.map(({ stored }) => stored),
      startWorker: () => new Worker(new URL("./inflateWorker.ts", import.meta.url), { type: "module" }),
      runHere: () => inflateStreams(request),
    }).catch(() => []);
    for (const [i, [stored, layout]] of [...layouts].entries()) {
      try {
        const result = results[i];
        if (!result) throw new Error("The stream was not inflated.");
        this.inflated.set(stored, toGeometryStream(layout, result));
      } catch {
        this.budget.giveBack(layout.size);
      }
    }
  }
}
