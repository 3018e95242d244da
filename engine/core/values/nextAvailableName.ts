/**
 * The name, or its first free numbered successor: "Box", "Box 1", "Box 2".
 * `normalize` turns a candidate into the form in which its owner stores it.
 */
export function nextAvailableName(
  name: string,
  taken: Pick<ReadonlySet<string>, "has">,
  start = 1,
  normalize: (candidate: string) => string = (candidate) => candidate,
): string {
  const first = normalize(name);
  if (!taken.has(first)) return first;
  const digits = /(?<!\d)\d+$/.exec(name)?.[0] ?? "";
  const base = digits === "" ? name : name.slice(0, -digits.length).trimEnd();
  let counter = BigInt(digits === "" ? start : digits); // names may end in more digits than a number holds
  let candidate = normalize(`${base} ${counter}`);
  while (taken.has(candidate)) {
    counter++;
    const next = normalize(`${base} ${counter}`);
    if (next === candidate) return `${candidate}1`;
    candidate = next;
  }
  return candidate;
}
