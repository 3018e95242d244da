export interface ErrorDetails {
  readonly tags?: Readonly<Record<string, string>>;
  readonly extra?: Readonly<Record<string, unknown>>;
}

/** Reports a problem to developers. Nothing leaves the machine: a report is a line on the console. */
export function reportError(error: Error, details: ErrorDetails = {}): void {
  console.warn("[error report]", error, details);
}
