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
