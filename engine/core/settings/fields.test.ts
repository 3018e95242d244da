/*
 * Runs field tables through small settings classes to check what setters store, which assignments
 * emit, and how copies and subclasses keep their values apart. `Named` reports the name of the
 * changed field, so recorded changes compare as lists of names; a copy of the whole object shows
 * up as null.
 */
import { expect, it } from "vitest";
import { Vector3 } from "../math";
import { clamp01 } from "../math/scalars";
import { recordChanges } from "../testing/recordChanges";
import { approximate, copied, field, getFieldNames, part, storeFields, withFields } from "./fields";
import { Settings } from "./settings";

abstract class Named extends Settings<string | null> {
  protected override describeChange(name: string | null): string | null {
    return name;
  }
}

class Noise extends withFields(Named, { seed: 1 }) {}

class Bloom extends withFields(Named, {
  size: approximate(1),
  strength: field(1, { limit: clamp01 }),
  spread: field(1, { limit: clamp01, comparesBeforeLimit: true }),
  radius: field(1, { accepts: Number.isFinite }),
  color: copied(new Vector3(1, 1, 1)),
  noise: part(() => new Noise()),
}) {}

// The stored value starts at 1. A `strength` of 5 is limited to 1 before the comparison and stays
// silent, while `spread` compares the given 5 and emits although it stores 1 again.
it.each([
  ["size", 1 + 1e-9, 1, false],
  ["size", 2, 2, true],
  ["strength", 5, 1, false],
  ["strength", -5, 0, true],
  ["spread", 5, 1, true],
  ["radius", Number.NaN, 1, false],
] as const)("setting %s to %d stores %d; emits: %s", (name, given, stored, emits) => {
  const bloom = new Bloom();
  const takeChanges = recordChanges(bloom.sigChange);
  bloom[name] = given;
  expect([bloom[name], takeChanges()]).toEqual([stored, emits ? [name] : []]);
});

it("shares no mutable value with callers, clones or the defaults", () => {
  const [bloom, given] = [new Bloom(), new Vector3(1, 2, 3)];
  // The getter hands out a clone, so this changes only a temporary vector.
  bloom.color.x = 9;
  bloom.color = given;
  const clone = bloom.clone();
  given.x = 9;
  // Assigning replaces the stored vector instead of modifying it, so the clone still reads (1, 2,
  // 3).
  bloom.color = new Vector3();
  bloom.noise.seed = 2;
  expect([clone.color.toArray(), clone.noise.seed, new Bloom().color.x]).toEqual([[1, 2, 3], 1, 1]);
});

it("emits for a copy only when something differs, after the parts that changed", () => {
  const [bloom, other] = [new Bloom(), new Bloom()];
  const takeChanges = recordChanges(bloom.sigChange);
  bloom.copy(other);
  expect(takeChanges()).toEqual([]);
  other.noise.seed = 2;
  other.strength = 0;
  bloom.copy(other);
  expect([takeChanges(), bloom.equals(other)]).toEqual([["noise", null], true]);
});

it("stores values without limits or changes", () => {
  const bloom = new Bloom();
  const takeChanges = recordChanges(bloom.sigChange);
  storeFields(bloom, { strength: 5 });
  expect([bloom.strength, bloom.size, takeChanges()]).toEqual([5, 1, []]);
});

it("lets a subclass add and redefine fields without affecting its base", () => {
  class Grain extends withFields(Noise, { scale: 3, seed: field(0.5, { limit: clamp01 }) }) {}
  const [grain, noise] = [new Grain(), new Noise()];
  expect([getFieldNames(grain), getFieldNames(noise), grain.seed]).toEqual([
    ["seed", "scale"],
    ["seed"],
    0.5,
  ]);
  // The redefined `seed` keeps its slot but has its own accessor: 7 becomes 1 in `Grain` and stays
  // 7 in `Noise`.
  grain.seed = noise.seed = 7;
  expect([grain.seed, grain.scale, noise.seed]).toEqual([1, 3, 7]);
});
