/*
 * Checks which projects count as published, which response shapes can be read, and that a refusal
 * isn't mistaken for an empty folder. Requests are replaced by functions that return a fixed
 * response.
 */
import { expect, it } from "vitest";
import { type ApiProject, fetchFolderProjects, isPublishedProject } from "./folderProjects";

/**
 * Passes the check unchanged; each row below overrides just the fields it tests.
 */
const project: ApiProject = { id: "1", name: "Chair", published: ["s1"] };

it.each<[Partial<ApiProject>, boolean]>([
  [{}, true],
  [{ published: [] }, false],
  [{ published: null }, false],
  [{ isArchived: "1" }, false],
  [{ archived: "0", deleted: false }, true],
  [{ deletedAt: "2026-01-01" }, false],
  [{ archivedAt: "" }, true],
  [{ status: "ARCHIVED" }, false],
])("lists a project with %o: %s", (changes, isListed) => {
  expect(isPublishedProject({ ...project, ...changes })).toBe(isListed);
});

// In the first row the object and its JSON string are kept, while "nonsense" and 5 are dropped,
// which leaves 2.
it.each([
  [{ data: { folder: { projects: { items: [project, "nonsense", 5, JSON.stringify(project)] } } } }, 2],
  [{ folder: JSON.stringify({ projects: { items: [project, { ...project, deleted: true }] } }) }, 1],
  [JSON.stringify({ data: { folder: { projects: { items: [project] } } } }), 1],
  [{ data: { folder: null } }, 0],
  ["<html>", 0],
  [null, 0],
])("reads the valid projects of %o", async (response, count) => {
  const projects = await fetchFolderProjects(async () => response, "f1");
  expect(projects).toEqual(Array(count).fill(project));
});

it("fails when the platform refuses to list a folder, instead of showing it as empty", async () => {
  // The folder is null as in the row above that yields 0; only the errors entry makes this one
  // throw.
  const refusal = { data: { folder: null }, errors: [{ message: "Nobody is signed in" }] };
  await expect(fetchFolderProjects(async () => refusal, "f1")).rejects.toThrow("Nobody is signed in");
});
