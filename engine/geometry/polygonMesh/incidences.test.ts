/*
 * Compares incidence lists with a plain array through random insertions and removals, and checks
 * that a list can be edited while a copy of it is walked.
 */
import { expect, it } from "vitest";
import { MersenneTwister } from "../../core/math/mersenneTwister";
import { addIncidence, type Incidences, NO_INCIDENCES, readIncidences, removeIncidence } from "./incidences";

// A cap of 5 exceeds the usual length of 4, 60 stays within the 64 elements of a plain array, and
// 500 lets the list switch to the form with a Set.
it.each([5, 60, 500])("keep the order of a list that grows to %d elements and shrinks", (size) => {
  const random = new MersenneTwister(size);
  let list: Incidences<number> = NO_INCIDENCES;
  const expected: number[] = [];
  for (let element = 0; element < 6 * size; element++) {
    const isGrowing = random.random() < (element < 3 * size ? 0.7 : 0.3) && expected.length < size;
    // Mostly at the ends, as in edits and their undos.
    const place = [0, 1, expected.length, random.randomUInt(expected.length + 1)][random.randomUInt(4)];
    if (isGrowing && place <= expected.length) {
      list = addIncidence(list, element, place);
      // The element is listed by now, so adding it again must change nothing.
      list = addIncidence(list, element);
      expected.splice(place, 0, element);
    } else if (place < expected.length) {
      const [removed] = expected.splice(place, 1);
      expect(list.indexOf(removed)).toBe(place);
      list = removeIncidence(list, removed, place);
      expect(list.includes(removed)).toBe(false);
    }
    expect(list.length).toBe(expected.length);
    if (element % 7 === 0) expect(readIncidences(list)).toEqual(expected);
  }
});

it("don't change under a walk", () => {
  for (const size of [3, 300]) {
    let list: Incidences<number> = NO_INCIDENCES;
    for (let element = 0; element < size; element++) list = addIncidence(list, element);
    let count = 0;
    for (const element of readIncidences(list)) {
      // Each turn drops one element and appends another, so a walk over the live list would go on
      // into the appended ones.
      list = removeIncidence(list, element, list.indexOf(element));
      list = addIncidence(list, element + size);
      count++;
    }
    expect(count).toBe(size);
  }
});
