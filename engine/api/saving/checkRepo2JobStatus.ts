import { sleep } from "../../../shared/sleep";
import type { Cloud } from "../../core/platform/cloud";
import { JobStatus } from "../enums";
import { getJob } from "../requests/projectQueries";

const POLL_INTERVAL_MS = 800;

type Job = Awaited<ReturnType<typeof getJob>>;

/** Waits for a job of the server. When it has failed, the rejection's reason is the job. */
export async function checkRepo2JobStatus(job: Job, cloud?: Cloud): Promise<Job> {
  let latest = job;
  while (latest.status !== JobStatus.DONE) {
    if (latest.status === JobStatus.ERROR) throw latest;
    await sleep(POLL_INTERVAL_MS);
    latest = await getJob(job.jobId, cloud);
  }
  return latest;
}
