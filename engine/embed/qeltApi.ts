import { createRequestId } from "../ui/statics/apiMessages";
import type { App } from "../viewer/app";
import type { ApiContext, OperationTable } from "./apiContext";
import { configurationOperations } from "./operations/configurationOperations";
import { eventOperations } from "./operations/eventOperations";
import { importOperations } from "./operations/importOperations";
import { readinessOperations } from "./operations/readinessOperations";
import { viewOperations } from "./operations/viewOperations";

/** All that a host page can ask of a viewer. The types of both ends are derived from this table. */
export const API_OPERATIONS = {
  ...readinessOperations,
  ...importOperations,
  ...configurationOperations,
  ...eventOperations,
  ...viewOperations,
} satisfies OperationTable;

type Operations = typeof API_OPERATIONS;
export type ApiMethod = keyof Operations;
type RequestOf<Method extends ApiMethod> =
  Parameters<Operations[Method]> extends [ApiContext, ...infer Request] ? Request : [];

/** The scriptable interface of one viewer. */
export type QeltApi = {
  readonly [Method in ApiMethod]: (...request: RequestOf<Method>) => ReturnType<Operations[Method]>;
};

/** The same operations as a host page calls them, across a frame. */
export type ApiClient = {
  readonly [Method in ApiMethod]: (
    ...request: RequestOf<Method>
  ) => Promise<Awaited<ReturnType<Operations[Method]>>>;
};

/** Needs the embed parameters to have been read. */
export function createQeltApi(app: App): QeltApi {
  const { apiId, model, url } = app.parameters;
  const context: ApiContext = {
    app,
    apiId: apiId || model || url || app.webComponent?.id || createRequestId(),
  };
  const table: OperationTable = API_OPERATIONS;
  return Object.fromEntries(
    Object.entries(table).map(([method, run]) => [method, run.bind(null, context)]),
  ) as QeltApi;
}
