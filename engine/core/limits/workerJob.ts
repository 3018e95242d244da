/** Many times what the slowest device needs. */
const TIME_LIMIT = { baseMs: 30_000, msPerByte: 0.01 };

/** The worker's first message. An error before it means that the page may not start the worker. */
const READY = "ready";

export interface WorkerJob<Request, Result> {
  /** Begins the error message, as in `The EXR image`. */
  readonly subject: string;
  /** In bytes; larger files get more time. */
  readonly fileSize: number;
  readonly request: Request;
  /** Buffers of the request that the worker gets without a copy. */
  readonly transfer?: Transferable[];
  /** Calls `new Worker(new URL("./name.ts", import.meta.url), { type: "module" })`, which the build looks for. */
  startWorker(): Worker;
  /** Does the job where there are no workers, as in Node or on another origin than the engine's. */
  runHere(): Result | Promise<Result>;
}

/**
 * Runs a job whose time can't be bounded beforehand in a worker of its own, which is ended when it takes too long. The
 * worker's module calls `serveWorkerJob`.
 */
export async function runInWorker<Request, Result>(job: WorkerJob<Request, Result>): Promise<Result> {
  let worker: Worker;
  try {
    worker = job.startWorker();
  } catch {
    return job.runHere();
  }
  let timer: ReturnType<typeof setTimeout> | undefined;
  try {
    return await new Promise<Result>((resolve, reject) => {
      const fail = (cause?: unknown) =>
        reject(new Error(`${job.subject} is damaged or not supported.`, { cause }));
      const startTimer = () => {
        clearTimeout(timer);
        const limit = TIME_LIMIT.baseMs + TIME_LIMIT.msPerByte * job.fileSize;
        // A busy page finds the timer and the answer at once, and must see the answer first.
        timer = setTimeout(() => {
          timer = setTimeout(fail);
        }, limit);
      };
      startTimer();
      worker.onerror = () => resolve(job.runHere());
      worker.onmessage = ({ data }) => {
        if (data !== READY) return data instanceof Error ? fail(data) : resolve(data);
        startTimer(); // with ten viewers on a page, the start alone may take long
        worker.onerror = fail;
        worker.postMessage(job.request, { transfer: job.transfer });
      };
    });
  } finally {
    clearTimeout(timer);
    worker.terminate();
  }
}

/** Answers the one request that a worker gets. */
export function serveWorkerJob<Request, Result>(
  run: (request: Request) => Result | Promise<Result>,
  getTransferred: (result: Result) => Transferable[] = () => [],
): void {
  self.onmessage = async ({ data }: MessageEvent<Request>) => {
    try {
      const result = await run(data);
      self.postMessage(result, { transfer: getTransferred(result) });
    } catch (error) {
      self.postMessage(error instanceof Error ? error : new Error(String(error)));
    }
  };
  self.postMessage(READY);
}
