import { errorMessage } from "../../shared/errorMessage";

export type Extras = Readonly<Record<string, unknown>>;

export class ErrorWithExtras extends Error {
  /** Set when the platform refused the request because nobody is signed in. */
  declare type?: "Unauthorized";

  constructor(
    message: string,
    readonly extras: Extras = {},
  ) {
    super(message);
  }
}

export class ServerErrorWithExtras extends ErrorWithExtras {
  constructor(
    message: string,
    readonly statusCode: number,
    extras?: Extras,
  ) {
    super(message, extras);
    if (statusCode === 401) this.type = "Unauthorized";
  }
}

export interface Failure {
  readonly error: unknown;
  /** The operation that failed. */
  readonly name: string;
  readonly info?: Extras | null;
}

/** Logs a failed API operation and throws: the API's own errors as they are, others prefixed with the operation. */
export function handleError({ error, name, info = null }: Failure): never {
  const isOwn = error instanceof ErrorWithExtras;
  console.error(JSON.stringify({ name, error: error instanceof Error && !isOwn ? {} : error, info }));
  throw isOwn ? error : new Error(`${name}: ${error}`, { cause: error });
}

/** Runs an API operation and passes its failure to `handleError`. */
export async function runOperation<T>(name: string, operation: () => Promise<T>, info?: Extras): Promise<T> {
  try {
    return await operation();
  } catch (error) {
    return handleError({ error, name, info });
  }
}

/** Runs an operation whose failure is rethrown with the description after its message. */
export async function explainFailure<T>(description: string, operation: () => Promise<T>): Promise<T> {
  try {
    return await operation();
  } catch (cause) {
    throw new Error(`${errorMessage(cause)} - ${description}`, { cause });
  }
}
