/** Records that are handed out anew every frame. They keep the values of their last use. */
export class Pool<T> {
  readonly pool: T[] = [];
  private index = 0;

  constructor(private readonly itemConstructor: new () => T) {}

  get(): T {
    if (this.index === this.pool.length) this.pool.push(new this.itemConstructor());
    return this.pool[this.index++];
  }

  reset(): void {
    this.index = 0;
  }
}

/** Empties a list that is filled again every frame. `length = 0` would free its storage, which then has to grow anew. */
export function emptyList(list: unknown[]): void {
  for (let count = list.length; count > 0; count--) list.pop();
}
