/*
 * Checks the text that buildQuery writes and the values that decodeResponse returns, both driven
 * by the real schema tables. Expected documents are compared character by character, so the double
 * blanks, the line breaks between arguments and the unquoted enumeration values are part of the
 * contract. Documents that were written also go through the parser of graphql, which proves their
 * syntax but not that the schema knows their fields.
 */
import { parse } from "graphql";
import { expect, it } from "vitest";
import { buildQuery, decodeResponse, type Selection } from "./queryBuilder";

it.each<[string, Selection, string]>([
  ["no arguments", { user: [{ id: undefined }, { id: true, picture: false }] }, "query  {user  {id}}"],
  [
    "null, and a date",
    { project: [{ id: null, version: "2024-01-01T00:00:00.000Z" }, { name: 1 }] },
    'query  {project(id: null,\nversion: "2024-01-01T00:00:00.000Z")  {name}}',
  ],
  [
    "enumerations inside filters",
    {
      allNodesCount: [
        {
          filters: {
            category: { values: ["environment"] },
            libraryItem: { filter: "equal_to", value: true },
          },
          scope: "SHARED_PUBLIC",
        },
        true,
      ],
    },
    "query  {allNodesCount(filters: {category: {values: [environment]},\nlibraryItem: {filter: equal_to,\nvalue: true}},\nscope: SHARED_PUBLIC)}",
  ],
  [
    "arguments of a nested field",
    {
      user: {
        workspaces: [{ id: [{ filter: "equal_to", value: "w" }] }, { items: { id: true, name: true } }],
      },
    },
    'query  {user  {workspaces(id: [{filter: equal_to,\nvalue: "w"}])  {items  {id\nname}}}}',
  ],
])("writes %s", (_, selection, document) => {
  expect(buildQuery("query", selection)).toBe(document);
  // parse throws on a syntax error, so a wrong expectation in the table cannot pass just because
  // the builder makes the same mistake.
  parse(document);
});

it("writes JSON objects as literals and keeps hostile strings inside their quotes", () => {
  // The name holds a quote, brackets, a line break and a backslash, each of which would end or
  // break the string if it were written unescaped.
  const args = {
    name: 'a") {\n\\',
    view: { ar: { on: true, skipped: undefined }, list: [1, "x"] },
    scene: {},
  };
  const document = buildQuery("mutation", { updateProject: [args, { id: true }] });
  expect(document).toBe(
    'mutation  {updateProject(name: "a\\") {\\n\\\\",\nview: {ar: {on: true}, list: [1, "x"]},\nscene: {})  {id}}',
  );
  parse(document);
});

// The first case reaches the name check as an enumeration value, the second as a member name of an
// input object.
it.each<Selection>([
  { allProjects: [{ scope: "PUBLIC) {id} user(id: 1" }, { id: true }] },
  { allProjects: [{ filters: { "a: 1}) {": 1 } }, { id: true }] },
])("refuses bare text that is not a name", (selection) => {
  expect(() => buildQuery("query", selection)).toThrow("is not a valid GraphQL name");
});

it("decodes dates in lists and nested objects, and nothing inside JSON objects", () => {
  const time = "2024-05-06T07:08:09.000Z";
  const project = {
    history: [time],
    updatedAt: null,
    scene: { createdAt: time },
    nodes: { items: [{ createdAt: time }] },
  };
  // scene is selected with true and typed JSONObject, which has no decoder, so the date text
  // inside it stays a string.
  const selection = { history: true, updatedAt: true, scene: true, nodes: { items: { createdAt: true } } };
  expect(decodeResponse("query", { project: [{ id: "p" }, selection] }, { project })).toEqual({
    project: { ...project, history: [new Date(time)], nodes: { items: [{ createdAt: new Date(time) }] } },
  });
});
