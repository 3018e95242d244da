import { appendFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";

export type BootLog = (message: string) => void;

const BOOT_LOG = join(tmpdir(), "orbiden-manager-desktop-boot.log");

/** Logs events to a file, since there may be no window yet. */
export const bootLog: BootLog = (message) => {
  try {
    appendFileSync(BOOT_LOG, `${new Date().toISOString()} ${message}\n`);
  } catch {
    // The app works without a log.
  }
};

export function describeFailure(failure: unknown): string {
  return failure instanceof Error ? (failure.stack ?? failure.message) : String(failure);
}
