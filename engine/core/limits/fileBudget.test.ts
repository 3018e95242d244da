/*
 * Checks that spent amounts add up per resource, while each checked amount is judged alone.
 */
import { expect, it } from "vitest";
import { FILE_LIMITS, FileBudget } from "./fileBudget";

it("lets a file spend up to the limit of each resource, and names the file when it wants more", () => {
  const budget = new FileBudget('The drawing "Logo"');
  budget.spend("elements", FILE_LIMITS.elements - 1);
  budget.spend("elements");
  budget.spend("points");
  budget.check("levels", FILE_LIMITS.levels);
  budget.check("levels", FILE_LIMITS.levels);
  expect(() => budget.spend("elements")).toThrow(
    'The drawing "Logo" has more than 50,000 elements. Make it smaller or simpler, and try again.',
  );
  // NaN fails every comparison, so it throws only because the budget tests for amounts within the
  // limit.
  expect(() => budget.spend("pixels", Number.NaN)).toThrow('The drawing "Logo"');
});
