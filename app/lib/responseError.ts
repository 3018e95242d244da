import { member } from "./member";

/** The user's role in the workspace doesn't allow the request, so repeating it is of no use. */
export class ForbiddenError extends Error {}

const NO_ANSWER = "The server returned an empty response.";

/** Why a response lacks what was asked for: the platform's own error, if it names one. */
export function responseError(response: unknown): Error {
  const errors = member(response, "errors");
  const error: unknown = Array.isArray(errors) ? errors[0] : undefined;
  const message = String(member(error, "message") || NO_ANSWER);
  return member(error, "extensions", "code") === "FORBIDDEN"
    ? new ForbiddenError(message)
    : new Error(message);
}
