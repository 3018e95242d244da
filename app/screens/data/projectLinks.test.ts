/*
 * Checks which destination a link gets. The app's own origin is passed as the second argument, so
 * the tests don't depend on a browser window. In the table, toMatchObject compares just the fields
 * that a row names; the last test uses toEqual and so also rules out extra fields.
 */
import { expect, it } from "vitest";
import { uuidToShortId } from "../../../shared/shortId";
import { parseOrbidenProjectLink } from "./projectLinks";

const uuid = "0b1c2d3e-4f50-4617-8293-a4b5c6d7e8f9";
/**
 * The short id is derived from the UUID, so rows with either form must lead to the same target.
 */
const project = { kind: "project", shortId: uuidToShortId(uuid), uuid };
it.each([
  [`https://app.orbiden.example/p/${project.shortId}/download?x=1`, project],
  [`https://orbiden.example/p/${project.shortId}`, project],
  [`https://orbiden.example/p/${project.shortId}).`, project],
  [`https://www.orbiden.example/blog/p/${project.shortId}`, { kind: "external" }],
  [`https://WWW.Orbiden.example/view?model=${uuid.toUpperCase()}`, project],
  ["https://app.orbiden.example/p/zzzzzzzzzzzzzzzzzzzzzzz", { kind: "project", uuid: null }],
  ["https://www.orbiden.example/view?model=chair", { kind: "external" }],
  [`https://notorbiden.example/p/${project.shortId}`, { kind: "external" }],
  ["http://localhost:4000/#/downloads", { kind: "self" }],
  ["chair", { kind: "external" }],
])("follows the link %s", (link, target) => {
  expect(parseOrbidenProjectLink(link, "http://localhost:4000")).toMatchObject(target);
});

it("treats no URL as internal in an app loaded from files", () => {
  expect(parseOrbidenProjectLink("file:///index.html", "null")).toEqual({ kind: "external" });
});
