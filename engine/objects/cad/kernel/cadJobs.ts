/*
 * Runs CAD imports and meshing in a worker, one request at a time, while callers poll by job id.
 * Starting a job records it and appends a link to a promise chain. The link sends the request and
 * stores the response on the job, where the next poll finds it and removes the job. Meshing jobs
 * for the same file are gathered into one request.
 */
import { sleep } from "../../../../shared/sleep";
import { AppContext } from "../../../core/settings/appContext";
import type {
  CadFormat,
  CadMesh,
  CadMeshingSettings,
  CadShape,
  CadShapeData,
  OcctModule,
} from "../occtModule";
import type { CadRequest, CadResponse } from "./cadWorker";
import { getShapeFormat } from "./shapeEncoding";

/** The kernel's memory never shrinks, so a worker without work is ended. */
const IDLE_MS = 10_000;
/** Shapes that are asked for within this time are meshed together. */
const GATHER_MS = 50;
/** A damaged file can make the kernel loop. Valid files take about a second per megabyte. */
const TIME_LIMIT = { baseMs: 120_000, msPerByte: 0.03 };

/**
 * A job without a response is still queued or running.
 */
interface Job<Result> {
  response?: CadResponse<Result>;
}

interface MeshJob extends Job<CadMesh> {
  readonly shape: CadShapeData;
  readonly settings: CadMeshingSettings;
}

/** Queues jobs for one worker, which starts with the first of them. */
export class CadJobs implements OcctModule {
  private readonly imports = new Map<string, Job<CadShape[]>>();
  private readonly meshes = new Map<string, MeshJob>();
  private waiting: MeshJob[] = [];
  private queue = Promise.resolve();
  private worker: Worker | null = null;
  private timer: ReturnType<typeof setTimeout> | undefined;

  stepImportCreateShapes(id: string, format: CadFormat, file: Uint8Array<ArrayBuffer>): boolean {
    const job: Job<CadShape[]> = {};
    this.imports.set(id, job);
    // The chain goes on after a failure because run turns failures into responses.
    this.queue = this.queue.then(async () => {
      job.response = await this.run({ format, file }, file.length);
    });
    return true;
  }

  stepImportGetShapes(id: string): CadShape[] | null {
    return takeResult(this.imports, id);
  }

  /** The kernel reports nothing in between. */
  stepImportGetProgress(id: string): number {
    // An unknown id counts as finished, as does a failed job.
    const job = this.imports.get(id);
    return job && !job.response ? 0 : 1;
  }

  stepCreateMesh(id: string, shape: CadShapeData, settings: CadMeshingSettings): boolean {
    // The result is dropped. If the call throws, the caller gets the error before a job exists.
    getShapeFormat(shape.data);
    if (this.meshes.has(id)) return false;
    const job = { shape, settings };
    this.meshes.set(id, job);
    this.waiting.push(job);
    // Each job adds a link, and each link takes at least the first waiting job, so none is left
    // over. With three jobs for one file, the first link takes all three and the other two find
    // nothing to do.
    this.queue = this.queue.then(() => this.meshWaiting());
    return true;
  }

  stepGetMesh(id: string): CadMesh | null {
    return takeResult(this.meshes, id);
  }

  /** The kernel reads a whole file for any of its shapes, so they share one run, at the finest angle among them. */
  private async meshWaiting(): Promise<void> {
    if (this.waiting.length === 0) return;
    await sleep(GATHER_MS);
    const [{ shape, settings }] = this.waiting;
    const { data, uncompressedSize } = shape;
    // Object.is treats NaN as equal to itself. With === a job with such a deflection wouldn't even
    // match itself, and would never get a response.
    const canJoin = ({ shape: other, settings: theirs }: MeshJob) =>
      other.data.buffer === data.buffer &&
      other.data.byteOffset === data.byteOffset &&
      Object.is(theirs.linearDeflection, settings.linearDeflection) &&
      Object.is(theirs.linearDeflectionRelative, settings.linearDeflectionRelative);
    const batch = this.waiting.filter(canJoin);
    // Taken out before the run starts, so that jobs arriving meanwhile form a new batch.
    this.waiting = this.waiting.filter((job) => !canJoin(job));

    const angularDeflectionDegrees = Math.min(...batch.map((job) => job.settings.angularDeflectionDegrees));
    // The results come back in this order, which is how they are matched to the jobs below.
    const indices = batch.map((job) => job.shape.subshapes);
    const request = { data, uncompressedSize, indices, settings: { ...settings, angularDeflectionDegrees } };
    const response = await this.run<CadMesh[]>(request, uncompressedSize);
    for (const [i, job] of batch.entries())
      job.response = "error" in response ? response : { result: response.result[i] };
  }

  /** Never rejects. */
  private async run<Result>(request: CadRequest, fileSize: number): Promise<CadResponse<Result>> {
    // Stops the idle countdown, which would otherwise end the worker in the middle of this
    // request. The same field then holds the time limit.
    clearTimeout(this.timer);
    const response = await new Promise<CadResponse<Result>>((resolve) => {
      this.worker ??= new Worker(new URL("./cadWorker.ts", import.meta.url), { type: "module" });
      // Replacing the handlers is possible because the queue lets only one request run at a time.
      this.worker.onmessage = ({ data }) => resolve(data);
      this.worker.onerror = () => resolve({ error: "The CAD kernel can't be started." });
      // A file of 10,000,000 bytes gets 120 + 300 seconds. Timers can't hold more than 2 ** 31 - 1
      // milliseconds and would fire at once.
      const limit = Math.min(TIME_LIMIT.baseMs + TIME_LIMIT.msPerByte * (fileSize || 0), 2 ** 31 - 1);
      // The object is handed to resolve when the time is up.
      this.timer = setTimeout(resolve, limit, {
        error: "The CAD file takes too long to read. It may be corrupted.",
      });
      this.worker.postMessage({
        request,
        vendorUrl: new URL(`${AppContext.conf.assetsPath}/vendor/`, location.href).href,
      });
    }).catch((error) => ({ error: `The CAD kernel can't be started: ${error}` }));
    clearTimeout(this.timer);
    // A failure may have left the kernel in any state.
    if ("error" in response) this.endWorker();
    else this.timer = setTimeout(() => this.endWorker(), IDLE_MS);
    return response;
  }

  private endWorker(): void {
    this.worker?.terminate();
    this.worker = null;
  }
}

/**
 * Returns null while the job is pending. A finished job is deleted before its result is returned
 * or its error thrown, so it can be taken only once.
 */
function takeResult<Result>(jobs: Map<string, Job<Result>>, id: string): Result | null {
  const { response } = jobs.get(id) ?? { response: { error: `There is no CAD job ${id}.` } };
  if (!response) return null;
  jobs.delete(id);
  if ("error" in response) throw new Error(response.error);
  return response.result;
}
