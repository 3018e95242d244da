/*
 * Turns the outcome of a binary upload into callbacks and errors with searchable details. A
 * failure is condensed into a context, handed to the optional failure callback, then flattened
 * into string extras on the error that is thrown. A completed upload only reaches its own
 * callback. The diagnostics object supplies the project and the callbacks, and no state is kept
 * between calls.
 */
import { ErrorWithExtras } from "../errors";

export const BINARY_UPLOAD_FEATURE = "binary_upload";
export const SAMPLE_SIZE = 20;

export type UploadPhase = "pre_head" | "put" | "post_head" | "referenced_verify";

/**
 * All fields are optional because the phases know different things: a failed storage check has
 * names but no hashes or statuses.
 */
export interface FailureDetails {
  readonly failedHashes?: readonly string[];
  readonly failedBinaryNames?: readonly string[];
  readonly failedStatuses?: readonly string[];
  readonly errorKind?: "http" | "network" | "mixed";
}

export interface BinaryUploadFailureContext extends FailureDetails {
  readonly projectId: string;
  readonly phase: UploadPhase;
  /** Of all failures; the arrays hold only a sample. */
  readonly failedCount: number;
  readonly failedHashes: readonly string[];
  readonly failedBinaryNames: readonly string[];
  readonly incremental?: boolean;
}

export interface BinaryUploadCompleteReport {
  readonly projectId: string;
  readonly uploadedCount: number;
  /** Shared binaries, and those that storage already had. */
  readonly skippedHeadCount: number;
  readonly incremental?: boolean;
}

export interface BinaryUploadDiagnostics {
  readonly projectId: string;
  readonly incremental?: boolean;
  readonly onBinaryUploadFailure?: (context: BinaryUploadFailureContext) => void;
  readonly onBinaryUploadComplete?: (report: BinaryUploadCompleteReport) => void;
}

/**
 * Gives each value a key of its own: "failedHash" with the values a and b becomes "failedHash.0":
 * a and "failedHash.1": b.
 */
const numbered = (key: string, values: readonly string[]) =>
  Object.fromEntries(values.map((value, i) => [`${key}.${i}`, value]));

/**
 * Every value becomes a string, and a missing incremental flag becomes "false". Statuses and error
 * kind are left out entirely when there are none.
 */
export function buildBinaryUploadFailureExtras(context: BinaryUploadFailureContext): Record<string, string> {
  const { failedHashes, failedBinaryNames, failedStatuses = [], errorKind } = context;
  return {
    feature: BINARY_UPLOAD_FEATURE,
    phase: context.phase,
    projectId: context.projectId,
    failedCount: String(context.failedCount),
    incremental: String(context.incremental ?? false),
    failedHashesSample: failedHashes.join(","),
    failedBinaryNamesSample: failedBinaryNames.join(","),
    ...(failedStatuses.length > 0 && { failedStatuses: failedStatuses.join(",") }),
    ...(errorKind && { errorKind }),
    ...numbered("failedHash", failedHashes),
    ...numbered("failedBinaryName", failedBinaryNames),
  };
}

export function throwBinaryUploadFailure(
  diagnostics: BinaryUploadDiagnostics | undefined,
  phase: UploadPhase,
  message: string,
  { failedHashes = [], failedBinaryNames = [], ...summary }: FailureDetails,
): never {
  const context: BinaryUploadFailureContext = {
    projectId: diagnostics?.projectId ?? "unknown",
    phase,
    failedCount: Math.max(failedHashes.length, failedBinaryNames.length, 1),
    failedHashes: failedHashes.slice(0, SAMPLE_SIZE),
    failedBinaryNames: failedBinaryNames.slice(0, SAMPLE_SIZE),
    ...summary,
    incremental: diagnostics?.incremental,
  };
  // The callback runs before the throw, so an exception inside it would replace the upload error.
  diagnostics?.onBinaryUploadFailure?.(context);
  // Records whether a failure callback was there to be told, as text like the other extras.
  const sentryCaptured = String(Boolean(diagnostics?.onBinaryUploadFailure));
  throw new ErrorWithExtras(message, { ...buildBinaryUploadFailureExtras(context), sentryCaptured });
}

export function reportBinaryUploadComplete(
  diagnostics: BinaryUploadDiagnostics | undefined,
  uploadedCount: number,
  skippedHeadCount: number,
): void {
  if (!diagnostics) return;
  const { projectId, incremental } = diagnostics;
  diagnostics.onBinaryUploadComplete?.({ projectId, uploadedCount, skippedHeadCount, incremental });
}
