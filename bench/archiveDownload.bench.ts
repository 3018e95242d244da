/*
 * Measures the peak memory and the speed of the host's project download against a plain copy of
 * the same bytes. `run` writes an archive to a temporary folder, serves it over local HTTP and
 * forks this same module. The child downloads through `ProjectFiles` and sends its measures back
 * in a single message. Being a separate process, it doesn't count the memory spent on building and
 * serving the archive.
 */
import { fork } from "node:child_process";
import { randomBytes } from "node:crypto";
import { once } from "node:events";
import { createReadStream, createWriteStream, mkdtempSync, rmSync, statSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import { fileURLToPath } from "node:url";
import { type StoredZipEntry, storedZip } from "../host/lib/storedZip";
import { UserData } from "../host/lib/userData";
import { ProjectFiles } from "../host/services/files";
import type { HttpClient } from "../host/shell/hostShell";

const MB = 1024 * 1024;
const ROUNDS = 5;
const CHILD = "--download-archive";

interface Measures {
  readonly peakBytes: number;
  /** The time of a download against a plain copy of the same bytes, round by round. */
  readonly ratios: readonly number[];
}

/**
 * Yields many small entries, then few large ones: 3000 of about 2 KB make 6 MB, and 98 of 3 MB
 * make 294 MB, 300 MB together. The large ones share one buffer, so the generator holds 3 MB of
 * random data, not 294.
 */
async function* entries(): AsyncGenerator<StoredZipEntry> {
  const node = Buffer.from(JSON.stringify({ category: "model", data: { text: "x".repeat(2000) } }));
  for (let i = 0; i < 3000; i++) yield { name: `nodes/${i}`, chunks: [node] };
  const binary = randomBytes(3 * MB);
  for (let i = 0; i < 98; i++) yield { name: `binaries/${i}`, chunks: [binary] };
}

/** Downloads a 300 MB archive through the host's file service, in a process of its own. */
export async function run(report: (name: string, value: string) => void): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), "orbiden-bench-"));
  const archive = join(folder, "archive");
  await pipeline(storedZip(entries()), createWriteStream(archive));
  const { size } = statSync(archive);
  const server = createServer((_, response) => {
    response.setHeader("content-length", size);
    // A client that hangs up rejects the pipeline, which would otherwise end the process as an
    // unhandled rejection.
    pipeline(createReadStream(archive, { highWaterMark: MB }), response).catch(() => {});
  });
  // Port 0 lets the system pick a free port, which can be read only once the server listens.
  await once(server.listen(0, "127.0.0.1"), "listening");
  try {
    const { port } = server.address() as AddressInfo;
    const child = fork(fileURLToPath(import.meta.url), [CHILD, String(port), folder]);
    const [{ peakBytes, ratios }] = (await once(child, "message")) as [Measures];
    // Sorts a copy, as the ratios are read-only. With five rounds the index is 5 >> 1 = 2, the
    // middle one; an even `ROUNDS` would give the upper of the two middle values.
    const median = [...ratios].sort((a, b) => a - b)[ROUNDS >> 1];
    report("300 MB archive, peak memory of the process against the archive", (peakBytes / size).toFixed(2));
    report("300 MB archive, download time against a plain copy", median.toFixed(2));
  } finally {
    server.close();
    rmSync(folder, { recursive: true });
  }
}

async function measure(port: number, folder: string): Promise<Measures> {
  // Drops the requested address and asks the local server instead, so the address passed to
  // `downloadProject` below is never contacted through this client.
  const http: HttpClient = { fetch: (_, request) => fetch(`http://127.0.0.1:${port}/`, request) };
  const files = new ProjectFiles(http, new UserData(folder));
  const timed = async (work: () => Promise<unknown>): Promise<number> => {
    const start = performance.now();
    await work();
    return performance.now() - start;
  };
  const download = () => files.downloadProject("project", "https://www.orbiden.example/archive");
  const copy = async () => {
    const { body } = await fetch(`http://127.0.0.1:${port}/`);
    // `flush` makes the stream flush the file before closing it, so the copy's time includes that
    // too.
    await pipeline(
      Readable.from(body ?? []),
      createWriteStream(join(folder, "copy"), { flush: true, highWaterMark: MB }),
    );
  };

  let peakBytes = 0;
  // Covers the first download only and stops before the rounds, so that the plain copies can't
  // raise the peak. The figure is the whole resident memory of the process, runtime included.
  const sampling = setInterval(() => {
    peakBytes = Math.max(peakBytes, process.memoryUsage.rss());
  }, 2);
  await download();
  clearInterval(sampling);

  const ratios: number[] = [];
  // Each download is divided by the copy right after it, so a slow phase of the machine tends to
  // affect both. A download of 2 s against a copy of 1.6 s gives 1.25.
  for (let round = 0; round < ROUNDS; round++) ratios.push((await timed(download)) / (await timed(copy)));
  return { peakBytes, ratios };
}

// True only in the forked child, where the arguments after the script are the flag, the port and
// the folder. An import that lacks the flag runs nothing here.
if (process.argv[2] === CHILD) {
  const [port, folder] = process.argv.slice(3);
  // Exits from the callback of `send`, since exiting earlier could lose the message.
  process.send?.(await measure(Number(port), folder), () => process.exit());
}
