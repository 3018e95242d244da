/*
 * Joins the operations of all areas into one table and builds from it the API object of a single
 * viewer. Each method takes the host's request, runs the check registered under its own name and
 * then calls the operation with a context that all methods of this viewer share. The types for
 * callers are computed from the same table, so a new operation appears in them by itself. The
 * embedding page and the message listener use the same checked methods.
 */
import type { App } from "../viewer/app";
import type { ApiContext, OperationTable } from "./apiContext";
import { createRequestId } from "./apiMessages";
import { listenForMessages } from "./messageServer";
import { animationOperations } from "./operations/animationOperations";
import { booleanOperations } from "./operations/booleanOperations";
import { configurationOperations } from "./operations/configurationOperations";
import { environmentOperations } from "./operations/environmentOperations";
import { eventOperations } from "./operations/eventOperations";
import { exportOperations } from "./operations/exportOperations";
import { gizmoOperations } from "./operations/gizmoOperations";
import { importOperations } from "./operations/importOperations";
import { materialOperations } from "./operations/materialOperations";
import { objectOperations } from "./operations/objectOperations";
import { primitiveOperations } from "./operations/primitiveOperations";
import { rayOperations } from "./operations/rayOperations";
import { readinessOperations } from "./operations/readinessOperations";
import { textOperations } from "./operations/textOperations";
import { textureOperations } from "./operations/textureOperations";
import { transformOperations } from "./operations/transformOperations";
import { uploadOperations } from "./operations/uploadOperations";
import { userOperations } from "./operations/userOperations";
import { viewOperations } from "./operations/viewOperations";
import type { Check } from "./requests/checks";
import { REQUEST_CHECKS } from "./requests/requestChecks";

/** All that a host page can ask of a viewer. The types of both ends are derived from this table. */
export const API_OPERATIONS = {
  ...readinessOperations,
  ...userOperations,
  ...importOperations,
  ...configurationOperations,
  ...eventOperations,
  ...objectOperations,
  ...transformOperations,
  ...booleanOperations,
  ...primitiveOperations,
  ...textOperations,
  ...materialOperations,
  ...textureOperations,
  ...uploadOperations,
  ...viewOperations,
  ...rayOperations,
  ...animationOperations,
  ...environmentOperations,
  ...gizmoOperations,
  ...exportOperations,
} satisfies OperationTable;

type Operations = typeof API_OPERATIONS;
export type ApiMethod = keyof Operations;
/**
 * Removes the context, which callers never pass: `setFov` keeps just its request with `fov`, and
 * `isReady` has an empty list.
 */
export type ParametersOf<Method extends ApiMethod> =
  Parameters<Operations[Method]> extends [ApiContext, ...infer Request] ? Request : [];
/**
 * The added undefined makes index 0 valid for an empty list too. Methods without a request thus
 * give never, and optional requests lose their undefined.
 */
export type RequestOf<Method extends ApiMethod> = NonNullable<[...ParametersOf<Method>, undefined][0]>;
/**
 * Unwraps promises, so `getFov` and `setText3d` both give the plain value.
 */
export type ResultOf<Method extends ApiMethod> = Awaited<ReturnType<Operations[Method]>>;

/** The scriptable interface of one viewer. A malformed request throws before anything is changed. */
export type QeltApi = {
  /**
   * Return types stay as they are: an operation that isn't async answers directly.
   */
  readonly [Method in ApiMethod]: (...request: ParametersOf<Method>) => ReturnType<Operations[Method]>;
};

/** Needs the embed parameters to have been read. In a frame, the API also serves the parent window. */
export function createQeltApi(app: App): QeltApi {
  const { apiId, model, url } = app.parameters;
  // The first id that isn't empty is used, so a viewer without an `apiId` goes by its model, and
  // one without either by its URL. The maps live as long as the API and carry state between calls,
  // such as the untouched pixels that `mapTextures` draws on.
  const context: ApiContext = {
    app,
    apiId: apiId || model || url || app.webComponent?.id || createRequestId(),
    baseTextures: new Map(),
    forwarders: new Map(),
  };
  // The wider types allow access by any method name. The precise ones return with the cast at the
  // end.
  const table: OperationTable = API_OPERATIONS;
  const checks: Readonly<Record<string, Check>> = REQUEST_CHECKS;
  const api = Object.fromEntries(
    Object.entries(table).map(([method, run]) => [
      method,
      (...request: never[]) => {
        // Runs outside any promise, so a malformed request throws at once even for async
        // operations. Each operation needs an entry in the checks: without one, this line fails on
        // every call.
        checks[method](request[0], "data");
        return run(context, ...request);
      },
    ]),
  );
  // Messages get the wrapped methods, not the raw operations, so requests from the parent window
  // are checked as well.
  if (app.isInIframe()) listenForMessages(context, api);
  return api as QeltApi;
}
