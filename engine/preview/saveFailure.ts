/*
 * Sorts a failed request into one of four causes.
 */
import { ErrorWithExtras, ServerErrorWithExtras } from "../api/errors";

/** Why the platform didn't save a project. */
export type SaveFailure = "signedOut" | "forbidden" | "server" | "connection";

export function findSaveFailure(error: unknown): SaveFailure {
  // Looks at the error first, then one level down at its cause.
  const cause = [error, (error as Error).cause].find((reason) => reason instanceof ErrorWithExtras);
  const { type, extras = {} } = cause ?? {};
  const statuses = [(cause as Partial<ServerErrorWithExtras>)?.statusCode, extras.failedStatuses];
  const errors = JSON.stringify(extras.errors ?? extras.graphqlErrors ?? []);
  if (type === "Unauthorized" || errors.includes("UNAUTHENTICATED")) return "signedOut";
  // An undefined statusCode and failedStatuses "500,403" join to ",500,403", which splits into
  // parts that include "403".
  if (errors.includes("FORBIDDEN") || statuses.join().split(",").includes("403")) return "forbidden";
  return cause instanceof ServerErrorWithExtras ? "server" : "connection";
}
