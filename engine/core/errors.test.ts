/*
 * `String` joins the name set by the subclass and the message.
 */
import { expect, it } from "vitest";
import { ErrorImport } from "./errors";

it("names failed imports", () => {
  expect(String(new ErrorImport("No face found."))).toBe("Import Error: No face found.");
});
