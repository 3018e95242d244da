/*
 * Runs findSaveFailure over a table of errors and expected causes, and tries each error twice: as
 * it is, and as the cause of a plain Error.
 */
import { expect, it } from "vitest";
import { ErrorWithExtras, ServerErrorWithExtras } from "../api/errors";
import { findSaveFailure } from "./saveFailure";

it.each([
  [new ServerErrorWithExtras("No", 403), "forbidden"],
  [new ErrorWithExtras("Failed to upload 2 binaries", { failedStatuses: "500,403" }), "forbidden"],
  [new ErrorWithExtras("No", { errors: [{ extensions: { code: "FORBIDDEN" } }] }), "forbidden"],
  [new ServerErrorWithExtras("No", 401), "signedOut"],
  [new ServerErrorWithExtras("Out of order", 503), "server"],
  [new ErrorWithExtras("Failed to upload 1 binaries", { failedStatuses: "network" }), "connection"],
  [new TypeError("Failed to fetch"), "connection"],
])("names the cause of %j", (error, failure) => {
  expect(findSaveFailure(error)).toBe(failure);
  // The plain Error is no ErrorWithExtras, so the search has to move on to its cause.
  expect(findSaveFailure(new Error("Saving failed", { cause: error }))).toBe(failure);
});
