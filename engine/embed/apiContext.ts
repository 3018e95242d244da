import type { App } from "../viewer/app";

/** What the operations of one API share. */
export interface ApiContext {
  readonly app: App;
  /** Marks every message of this API. */
  readonly apiId: string;
}

/** An operation takes the context and then the request's data. */
export type OperationTable = Readonly<Record<string, (context: ApiContext, ...request: never[]) => unknown>>;
