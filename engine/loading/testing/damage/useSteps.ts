import type { ExportSettings } from "../../../export/exportSettings";
import { FORMATS } from "../../../export/testing/testExport";

/** How the use of a damaged file may end. Anything else is thrown. */
export type Outcome = "loaded" | "refused";

export const ANY_CONDITION = { meetsCondition: () => true };

/** Rethrows an error that describes our code instead of the file, such as "x is not a function". */
export function expectReadable(error: unknown): "refused" {
  const isReadable = error instanceof Error && error.message !== "";
  if (!isReadable || /TypeError|RangeError|SyntaxError|undefined|\[object /.test(String(error))) throw error;
  return "refused";
}

/** One export for each file is enough, since there are many files. */
export function pickFormat({ size }: Blob): ExportSettings {
  const formats = Object.values(FORMATS);
  return formats[size % formats.length];
}
