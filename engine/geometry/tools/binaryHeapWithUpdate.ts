export interface HeapItem {
  /** Kept by the heap: the item's position there, or -1 once it has left. */
  binHeapIndex: number;
}

/** A min-heap from which any item can be removed. To change an item's score, remove it and push it again. */
export class BinaryHeapWithUpdate<Item extends HeapItem> {
  private readonly content: Item[] = [];

  constructor(private readonly scoreFunction: (item: Item) => number) {}

  size(): number {
    return this.content.length;
  }

  peek(): Item | undefined {
    return this.content[0];
  }

  push(item: Item): void {
    this.bubbleUp(item, this.content.length);
  }

  pop(): Item | undefined {
    const top = this.peek();
    if (top) this.remove(top);
    return top;
  }

  remove(item: Item): void {
    const position = item.binHeapIndex;
    item.binHeapIndex = -1;
    if (this.content[position] !== item) return;
    const last = this.content.pop()!; // at least the item is there
    if (last === item) return;
    if (this.scoreFunction(last) < this.scoreFunction(item)) this.bubbleUp(last, position);
    else this.sinkDown(last, position);
  }

  /** Puts an item at a vacant position or above it. */
  private bubbleUp(item: Item, position: number): void {
    const score = this.scoreFunction(item);
    while (position > 0) {
      const parent = (position - 1) >> 1;
      if (!(score < this.scoreFunction(this.content[parent]))) break;
      this.place(this.content[parent], position);
      position = parent;
    }
    this.place(item, position);
  }

  /** Puts an item at a vacant position or below it. */
  private sinkDown(item: Item, position: number): void {
    const score = this.scoreFunction(item);
    while (true) {
      let [least, leastScore] = [position, score];
      for (let child = 2 * position + 1; child <= 2 * position + 2 && child < this.content.length; child++) {
        const childScore = this.scoreFunction(this.content[child]);
        if (childScore < leastScore) [least, leastScore] = [child, childScore];
      }
      if (least === position) break;
      this.place(this.content[least], position);
      position = least;
    }
    this.place(item, position);
  }

  private place(item: Item, position: number): void {
    this.content[position] = item;
    item.binHeapIndex = position;
  }
}
