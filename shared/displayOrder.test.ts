/*
 * Checks both display orders on one shared list.
 */
import { expect, it } from "vitest";
import { sortFoldersForDisplay, sortWorkspacesForDisplay } from "./displayOrder";

it("sorts positioned items first, then workspaces by name and folders as listed", () => {
  const items = [
    { id: "beta", name: "beta" },
    { id: "2", name: "Last by name", ordering: 2 },
    { id: "álpha", name: "Álpha" },
    { id: "null", name: "Null", ordering: null },
    { id: "alpha", name: "alpha" },
  ];
  const ids = (list: readonly { readonly id: string }[]) => list.map(({ id }) => id);
  // A null ordering converts to 0 and so precedes 2, while a missing one sorts last. Accents and
  // case are ignored, so "Álpha" and "alpha" tie and keep their listed order.
  expect(ids(sortWorkspacesForDisplay(items))).toEqual(["null", "2", "álpha", "alpha", "beta"]);
  expect(ids(sortFoldersForDisplay(items))).toEqual(["null", "2", "beta", "álpha", "alpha"]);
});
