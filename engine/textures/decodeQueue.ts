/** How many images are decoded at a time. A large one takes 64 MB until it is drawn. */
const PLACES = 4;

let free = PLACES;
const waiting: (() => void)[] = [];

/** Runs a task that decodes an image when its turn comes. */
export async function queueDecoding<T>(decode: () => Promise<T>): Promise<T> {
  if (free > 0) free--;
  else await new Promise<void>((resolve) => waiting.push(resolve));
  try {
    return await decode();
  } finally {
    const next = waiting.shift();
    if (next === undefined) free++;
    else next();
  }
}
