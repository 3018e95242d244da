/*
 * Checks the tables of both modules by comparing the size of a Set, which drops repeats, with the
 * count of values, and lists offenders by name.
 */
import { expect, it } from "vitest";
import * as interactionVocabulary from "./interactionVocabulary";
import * as settingsPanelKeys from "./settingsPanelKeys";

it("gives no two members of a table the same value, since editors map values back to members", () => {
  const tables = Object.entries({ ...interactionVocabulary, ...settingsPanelKeys });
  const hasTwins = (values: unknown[]) => new Set(values).size < values.length;
  expect(tables.filter(([, table]) => hasTwins(Object.values(table))).map(([name]) => name)).toEqual([]);
});
