/*
 * Starts a local platform on a temporary folder and times the engine's upload of 200 MB against
 * plain PUT requests, then counts what a second upload of the same files still sends. While this
 * runs, the global fetch is replaced by one that sends as the connected user and counts the PUT
 * requests. The original fetch is put back at the end, even after a failure.
 */
import { createHash, randomBytes } from "node:crypto";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { mutateField } from "../engine/api/graphql/rootFields";
import { uploadBinariesIfNeeded } from "../engine/api/saving/uploadBinaries";
import { connectAs } from "../engine/api/testing/platformClient";
import { NamedBlob } from "../engine/core/files/files";
import { startPlatform } from "../localPlatform/server";
import { compareTimes } from "./support/compareTimes";

const COUNT = 40;
const BYTES = 5 * 1024 * 1024;
const ROUNDS = 2;
const CLOUD = "www";

/** 200 MB that storage doesn't have. */
function createFiles() {
  return Array.from({ length: COUNT }, () => {
    // Random content gives each file a hash of its own, so no file passes for one that was
    // uploaded before.
    const bytes = randomBytes(BYTES);
    const hash = createHash("sha1").update(bytes).digest("hex");
    return {
      hash,
      sha256Checksum: createHash("sha256").update(bytes).digest("base64"),
      blob: new Blob([bytes]),
    };
  });
}
type Files = ReturnType<typeof createFiles>;

/** Only the PUT requests, five at a time, with digests that are known already. */
async function putPlainly(files: Files): Promise<void> {
  // The request for links needs the digests only, so the blobs are left out.
  const binaries = files.map(({ hash, sha256Checksum }) => ({ hash, sha256Checksum }));
  const links = await mutateField<{ uploadUrl: string }[]>(
    "generateUploadLinks",
    [{ binaries }, { uploadUrl: true }],
    CLOUD,
  );
  // The five workers share this one iterator, so each file is taken once by whichever worker is
  // free. The index comes along with the file and picks its link, so the links must be in the
  // order of the files.
  const queue = files.entries();
  const work = async () => {
    for (const [i, { blob, sha256Checksum }] of queue) {
      const response = await fetch(links[i].uploadUrl, {
        method: "PUT",
        body: blob,
        headers: { "x-amz-checksum-sha256": sha256Checksum },
      });
      // A refused upload rejects the whole job, so a failed run can't pass for a fast one.
      if (!response.ok) throw new Error(await response.text());
    }
  };
  await Promise.all(Array.from({ length: 5 }, work));
}

export async function run(report: (name: string, value: string) => void): Promise<void> {
  const dataFolder = mkdtempSync(join(tmpdir(), "orbiden-bench-"));
  const platform = await startPlatform({ port: 0, dataFolder });
  const realFetch = fetch;
  const send = await connectAs(platform.url, "ada");
  let uploads = 0;
  globalThis.fetch = (url, init) => {
    if (init?.method === "PUT") uploads++;
    return send(String(url), init);
  };
  try {
    const upload = (files: Files) =>
      uploadBinariesIfNeeded(
        files.map(({ blob, hash }) => new NamedBlob(blob, hash)),
        CLOUD,
      );
    // Two jobs in two rounds use up four sets. Each run needs one that storage hasn't seen, or
    // there would be less to upload.
    const sets = Array.from({ length: 2 * ROUNDS }, createFiles);
    let next = 0;
    const [ours, plain] = await compareTimes(
      [() => upload(sets[next++]), () => putPlainly(sets[next++])],
      ROUNDS,
    );
    // Leaves out the uploads of the timed runs. The first set went up in the first of them, so the
    // count shows how many files are sent although storage has them; 0 means none.
    uploads = 0;
    await upload(sets[0]);
    report("binaries uploaded by a second save", String(uploads));
    report("upload 200 MB against plain requests", (ours / plain).toFixed(2));
  } finally {
    globalThis.fetch = realFetch;
    // The platform is closed before the folder that it keeps its data in is deleted.
    await platform.close();
    rmSync(dataFolder, { recursive: true });
  }
}
