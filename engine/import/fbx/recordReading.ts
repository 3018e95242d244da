import { ErrorImport } from "../../core/errors";

/** Real files nest their records about six deep. */
export const MAX_RECORD_DEPTH = 64;

export const createCorruptedError = (reason: string) =>
  new ErrorImport(`The FBX file is corrupted: ${reason}.`);

export function narrowInteger(value: bigint): number | bigint {
  return Number.isSafeInteger(Number(value)) ? Number(value) : value;
}
