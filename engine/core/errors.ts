/** What users read above the message of a failed import or export. */
export const ErrorType = {
  IMPORT: "Import Error",
  EXPORT: "Export Error",
  IMPORT_LIBRARY: "Library Import Error",
} as const;
export type ErrorType = (typeof ErrorType)[keyof typeof ErrorType];

export class NamedError extends Error {
  constructor(
    message: string,
    override readonly name: string,
    options?: ErrorOptions,
  ) {
    super(message, options);
  }
}

/** A file that can't be imported. */
export class ErrorImport extends NamedError {
  constructor(message: string, options?: ErrorOptions) {
    super(message, ErrorType.IMPORT, options);
  }
}

/** A model that can't be read without files that weren't imported along. Their names have been reported as a warning. */
export class ErrorMissingFiles extends ErrorImport {}

/** A scene that can't be exported. */
export class ErrorExport extends NamedError {
  constructor(message: string, options?: ErrorOptions) {
    super(message, ErrorType.EXPORT, options);
  }
}
