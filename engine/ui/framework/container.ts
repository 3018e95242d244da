/*
 * Manages an ordered list of components, their DOM elements and the subset that is active. Until
 * `content()` has created the list element, `add` only stores an item; such items are placed by
 * `content()` and connected by `setConnections()`. Afterwards `add` connects and places them at
 * once. In a changeable container an item's click runs through `onItemClick` to `setActiveItems`,
 * then leaves as a select signal unless Shift extended a range. `update` is `clear` followed by
 * `add` for the new items, and listener counts recorded by the first can be applied by the second.
 * The optional header may hold a container of its own.
 */
import { Listeners } from "../../core/listeners";
import { Signal } from "../../core/signal";
import { Component, type ComponentProps } from "./component";
import { DETACH_STRATEGY, MULTI_SELECT } from "./constants";
import { Label } from "./label";
import { containerContent, createElement } from "./markup";
import type { Tooltip } from "./tooltip";

/** A list of components whose empty entries are skipped. */
export type ItemList<Item extends Component = Component> = readonly (Item | null | undefined | false)[];

/** An item, or its database id, name or component id. */
export type ItemKey<Item extends Component = Component> = Item | string | null | undefined;

export interface ContainerUpdate<Item extends Component = Component> {
  /**
   * Props given to `update` without this field empty the container, whereas `update()` without
   * props keeps the current items.
   */
  options?: ItemList<Item>;
  /**
   * `update` applies this after the new items are in, so it may name one of them.
   */
  selected?: ItemKey<Item>;
  /** Only a changeable container reacts to its items' clicks, drags and hovers. */
  changeable?: boolean;
}

export interface ContainerProps<Item extends Component = Component>
  extends ComponentProps,
    ContainerUpdate<Item> {
  /** Lets the container have no active item. */
  allowInactiveList?: boolean;
  /**
   * Left out, it counts as `NONE`.
   */
  multiSelectType?: MULTI_SELECT;
  /**
   * Ignored with `ADVANCED`, where a click selects regardless of this flag and the next.
   */
  selectOnClick?: boolean;
  /**
   * Needs a mouse event whose `button` is 0; a click signalled without an event doesn't select.
   */
  selectOnLeftClick?: boolean;
  /**
   * Called after the container's own listeners are attached, changeable or not. It runs again
   * whenever an item is added to a built list or `setConnections` runs.
   */
  attachListenersToItems?(item: Item): void;
  header?: HeaderProps;
}

/** By component id, how many listeners each signal field had. */
export type SigRestoreCache = Map<string, Record<string, number>>;

/**
 * A missing list gives an empty array, so callers can pass optional props straight in.
 */
export function presentItems<Item>(items: readonly (Item | null | undefined | false)[] = []): Item[] {
  return items.filter((item): item is Item => !!item);
}

/** An ordered list of components with a selection. */
export class Container<Item extends Component = Component> extends Component {
  /**
   * Emitted after the selection has changed, so a listener that reads `getActiveItems()` sees the
   * new state. It also fires when the click selected nothing, because neither select flag is set.
   */
  readonly sigSelect = new Signal<Item>();
  readonly sigSelectLocked = new Signal<Item>();
  readonly sigScroll = new Signal<Event>();
  readonly sigHoverItem = new Signal<{ readonly item: Item; readonly value: boolean }>();
  readonly headerComp: __Header | undefined;
  /**
   * Null before `content()` and after `derefElement()`. The methods that touch the DOM take null
   * to mean there is nothing to place yet.
   */
  protected _listElement: HTMLElement | null = null;
  /**
   * Keyed by component id; the insertion order of the map is the order of the list.
   */
  private _items = new Map<string, Item>();
  /** In the order of activation. */
  private readonly _activeItems = new Set<Item>();
  private readonly _itemClassList = new Set<string>();
  /**
   * Weak keys let an item that has left the container be collected together with its entry.
   */
  private readonly itemListeners = new WeakMap<Component, Listeners>();
  private _sigRestoreCache: SigRestoreCache = new Map();
  private _itemLimits: { min: number | null; max: number | null } = { min: null, max: null };
  /**
   * Kept apart from `props` because `update` can switch it on later; nothing switches it off.
   */
  private _changeable: boolean;
  private readonly props: ContainerProps;

  constructor(props: ContainerProps<Item> = {}) {
    super(props);
    // The initial items are taken out of the stored props, since `_items` is the only record of
    // what is held now.
    const { options, selected: _, header, ...kept } = props;
    this.props = kept;
    this._changeable = !!props.changeable;
    this.headerComp = header && new __Header({ ...header, css: "right" });
    // Two options with the same component id end up as one entry: the later item, at the earlier
    // one's position.
    for (const item of presentItems(options)) this._items.set(item.getComponentId(), item);
  }

  /** Lets several containers share one cache. */
  set sigRestoreCache(cache: SigRestoreCache) {
    this._sigRestoreCache = cache;
  }

  // Items

  size(): number {
    return this._items.size;
  }

  /**
   * An omitted bound becomes null, meaning no limit, so setting only `max` also lifts an earlier
   * `min`. Items already held stay, even if there are more than `max`.
   */
  setItemLimits({ min = null, max = null }: { min?: number | null; max?: number | null }): this {
    this._itemLimits = { min, max };
    return this;
  }

  /** Adds the item before `refItem`, or at the end. Does nothing when the container is full. */
  add(item: Item | null | undefined | false, refItem?: Item | null): this {
    // Also stops a held item from being moved while the container is full.
    if (!item || this.size() === this._itemLimits.max) return this;
    if (refItem) {
      // The item is taken out first so that a held one moves instead of appearing twice. With a,
      // b, c, `add(c, a)` leaves a, b, finds index 0 and gives c, a, b. A `Map` can't insert in
      // the middle, hence the rebuild.
      const items = this.getItems().filter((other) => other !== item);
      const index = items.indexOf(refItem);
      items.splice(index < 0 ? items.length : index, 0, item);
      this._items = new Map(items.map((each) => [each.getComponentId(), each]));
    } else this._items.set(item.getComponentId(), item);
    item.addClass([...this._itemClassList]);
    if (this._listElement) {
      this.attachListenrsToItem(item);
      this.insertBefore(item, refItem);
    }
    return this;
  }

  addItems(items: ItemList<Item>): this {
    for (const item of items) this.add(item);
    return this;
  }

  /** Returns null for an item that isn't held, and false while there are fewer items than the minimum. */
  remove(item: Item | null | undefined, disconnect = true): boolean | null {
    if (!item || !this._items.has(item.getComponentId())) return null;
    if (this.size() < (this._itemLimits.min ?? 0)) return false;
    if (this._changeable) this._activeItems.delete(item);
    const element = item.getElement();
    // An element that has since been placed under another parent is left there.
    if (element && element.parentNode === this._listElement) element.remove();
    this._items.delete(item.getComponentId());
    // Pass `disconnect` as false to keep the item usable elsewhere.
    if (disconnect) item.dispose(true);
    return true;
  }

  removeByDatabaseId(id: string | undefined): boolean | null {
    return this.remove(this.getItemByDatabaseId(id));
  }

  removeByElementId(componentId: string): boolean | null {
    return this.remove(this.getItemByElementId(componentId));
  }

  /**
   * `newItems` matters only to the restoring strategy: it names the items about to be added, whose
   * listeners must be counted before `add` attaches more. The active set is emptied without
   * calling `setActive(false)`, so the items keep their own active state.
   */
  clear(
    detach: DETACH_STRATEGY = DETACH_STRATEGY.NO_DETACH,
    newItems: ItemList<Item> = this.getItems(),
  ): this {
    this._listElement?.replaceChildren();
    this._listElement?.scrollTo(0, 0);
    if (detach === DETACH_STRATEGY.SIG_ALL) this.disconnectSignals(false);
    else if (detach === DETACH_STRATEGY.FULL_DETACH) for (const item of this.getItems()) item.dispose(true);
    else if (detach === DETACH_STRATEGY.EXPERIMENTAL__SIG_RESTORE) {
      for (const item of presentItems(newItems)) this.recordSignals(item);
    }
    this._activeItems.clear();
    this._items.clear();
    return this;
  }

  /** Replaces the items; without props, by the current ones. */
  update(props?: ContainerUpdate<Item>, detach: DETACH_STRATEGY = DETACH_STRATEGY.NO_DETACH): this {
    // Must be read before `clear`, which empties the map; `getItems()` returns a copy that
    // survives it.
    const newItems = props ? props.options : this.getItems();
    this.clear(detach, newItems).addItems(newItems ?? []);
    // `clear` has dropped the scroll listener along with the rest, so the connections are made
    // anew.
    if (detach === DETACH_STRATEGY.SIG_ALL) this.setConnections();
    if (props?.selected) this.setActiveItem(props.selected);
    if (props?.changeable) this._changeable = true;
    this.onElementCreate();
    return this.appendChildren();
  }

  /** Empties the container, and disposes the items that were built. */
  detachItems(): void {
    for (const item of this.getItems()) if (item.hasElement()) item.dispose(true);
    this.clear();
  }

  // Lookups

  getItems(): Item[] {
    // A fresh array, so callers may add or remove items while walking through it.
    return [...this._items.values()];
  }

  getFirstItem(): Item | undefined {
    return this._items.values().next().value;
  }

  getLastItem(): Item | undefined {
    return this.getItems().at(-1);
  }

  forEach(visit: (item: Item, index: number) => void): Item[] {
    const items = this.getItems();
    for (const [index, item] of items.entries()) visit(item, index);
    return items;
  }

  find(test: (item: Item) => unknown): Item | undefined {
    return this.getItems().find(test);
  }

  /**
   * Compares identity too: a different component under the same id doesn't count as held.
   */
  contains(item: Component | null | undefined): boolean {
    return !!item && this._items.get(item.getComponentId()) === item;
  }

  /** Takes an item or its component id. */
  indexOf(item: ItemKey<Item>): number {
    return item
      ? [...this._items.keys()].indexOf(typeof item === "string" ? item : item.getComponentId())
      : -1;
  }

  /** Without a match among the items, returns that of the last nested container that has one. */
  getItemByName(name: string): Item | undefined {
    const direct = this.find((item) => item.name === name);
    if (direct) return direct;
    return this.getItems()
      .map((item) => (item instanceof Container ? item.getItemByName(name) : undefined))
      .findLast(Boolean);
  }

  getItemByElementId(componentId: string): Item | undefined {
    return this._items.get(componentId);
  }

  getItemByDatabaseId(id: string | undefined): Item | undefined {
    // The guard keeps an undefined id from matching an item that has no database id.
    return id === undefined ? undefined : this.find((item) => item.getDatabaseId() === id);
  }

  /**
   * Tries the database id, then the name, then the component id. Through the name search the
   * result may belong to a nested container, in which case this container doesn't hold it.
   */
  getItemIfPossible(id: string): Item | undefined {
    return this.getItemByDatabaseId(id) ?? this.getItemByName(id) ?? this.getItemByElementId(id);
  }

  hasItemWithDatabaseId(value: ItemKey): boolean {
    return !!this.getItemByDatabaseId(typeof value === "string" ? value : value?.getDatabaseId());
  }

  // Appearance of the items

  /** Shows the items that `choose` returns, and hides the others. */
  filter(choose: (items: Item[]) => ItemList<Item>): this {
    // Hidden items remain in the list and keep their position; only their visibility changes.
    const shown = new Set(choose(this.getItems()));
    for (const item of this._items.values()) item.setVisible(shown.has(item));
    return this;
  }

  /**
   * Shows every item, including those hidden by something other than `filter`.
   */
  clearFilter(): this {
    return this.filter((items) => items);
  }

  /** The class reaches an item when it is added or placed. */
  addCssToItems(className: string): this {
    this._itemClassList.add(className);
    return this;
  }

  /** Items that have the class keep it. */
  removeCssFromItems(className: string): this {
    this._itemClassList.delete(className);
    return this;
  }

  // Activation

  getActiveItems(): Set<Item> {
    // This is the live set, which later selections change. Copy it first if the old selection is
    // still needed, as `onItemClick` does.
    return this._activeItems;
  }

  getActiveItem(): Item | null {
    return this._activeItems.values().next().value ?? null;
  }

  /** An unknown key stands for the first item, or for none when the list may be inactive. */
  setActiveItem(key: ItemKey<Item>): this {
    const { allowInactiveList, multiSelectType = MULTI_SELECT.NONE } = this.props;
    const item = this.resolve(key) ?? (allowInactiveList ? undefined : this.getFirstItem());
    // Reached only when the container is empty; the selection stays untouched.
    if (!item && !allowInactiveList) return this;
    // In the other modes the item joins those already active, so a caller who wants to replace the
    // selection goes through `setActiveItems`.
    if (multiSelectType === MULTI_SELECT.NONE) {
      for (const other of this._items.values()) if (other !== item) other.setActive(false);
      this._activeItems.clear();
    }
    if (item) this._activeItems.add(item.setActive(true));
    return this;
  }

  /**
   * Replaces the whole selection. Keys that match nothing are dropped, and null or an empty list
   * deactivates everything, even if `allowInactiveList` is off. With `NONE`, each item displaces
   * the one before, so the last key wins.
   */
  setActiveItems(keys: readonly ItemKey<Item>[] | null = [], callActivationCb = false): Set<Item> {
    const items = presentItems(keys?.map((key) => this.resolve(key)));
    for (const item of this._items.values()) if (!items.includes(item)) item.setActive(false);
    // Has to be computed before the set is cleared. With a active, selecting a and b compares 2
    // with 1, so both get `onActivation(true)`; selecting a again gives it `onActivation(false)`.
    const changed =
      items.length !== this._activeItems.size || items.some((item) => !this._activeItems.has(item));
    this._activeItems.clear();
    for (const item of items) {
      // Read before `setActiveItem`, which turns it on.
      const wasActive = item.isActive();
      this.setActiveItem(item);
      if (callActivationCb) item.onActivation(changed || !wasActive);
    }
    return this._activeItems;
  }

  private resolve(key: ItemKey<Item>): Item | undefined {
    return typeof key === "string" ? this.getItemIfPossible(key) : (key ?? undefined);
  }

  private onItemClick(item: Item, event: MouseEvent | undefined): void {
    const { multiSelectType, selectOnClick, selectOnLeftClick } = this.props;
    const active = [...this._activeItems];
    if (multiSelectType !== MULTI_SELECT.ADVANCED) {
      // `DIRECT` comes through here too, so a click leaves one active item; several are possible
      // only through the methods.
      if (selectOnClick || (selectOnLeftClick && event?.button === 0)) this.setActiveItems([item], true);
    } else if (event?.ctrlKey) {
      this.setActiveItems(
        active.includes(item) ? active.filter((other) => other !== item) : [...active, item],
        true,
      );
    } else if (event?.shiftKey) {
      // `first` and `last` follow the order of activation. With items a to e and only b active,
      // Shift on d gives 3 > 1, so the range is 1 to 3: b, c, d. Shift on c then gives 2 to 3: c,
      // d. Without an active item both are -1, and the clicked item is selected alone.
      const [clicked, first, last] = [item, active[0], active.at(-1)].map((each) => this.indexOf(each));
      const [from, to] = clicked > last ? [first, clicked] : [clicked, last];
      this.setActiveItems(active.length === 0 ? [item] : this.getItems().slice(from, to + 1), true);
      return;
    } else this.setActiveItems([item], true);
    // A locked item is selected like the others; only the signal differs.
    (item.isLocked() ? this.sigSelectLocked : this.sigSelect).emit(item);
  }

  // Elements

  override content(): HTMLElement {
    // Has to be set before `appendChildren`, which writes into it.
    this._listElement = containerContent();
    this.appendChildren();
    return this.headerComp ? createElement("div", "", this.headerComp, this._listElement) : this._listElement;
  }

  appendChildren(): this {
    const classes = [...this._itemClassList];
    // Appending an element that is already a child moves it, so this also brings the DOM back to
    // the order of the map, undoing moves by `insertBefore` and `insertAfter`.
    for (const item of this._items.values()) this._listElement?.append(item.addClass(classes).element());
    return this;
  }

  /** Moves only the element; the order of the items stays. */
  insertBefore(newItem: Item, refItem?: Item | null): this {
    this._listElement?.insertBefore(newItem.element(), refItem?.element() ?? null);
    return this;
  }

  insertAfter(newItem: Item, refItem: Item): this {
    // After the last child `nextSibling` is null, which puts the element at the end.
    this._listElement?.insertBefore(newItem.element(), refItem.element().nextSibling);
    return this;
  }

  /**
   * The items stay in the container, so `reAddChildrenToDOM` can put them back.
   */
  removeChildrenFromDOM(): this {
    for (const item of this._items.values()) item.element().remove();
    return this;
  }

  reAddChildrenToDOM(): this {
    return this.appendChildren();
  }

  /** Goes to the header, if there is one. */
  override addTooltip(tooltip: Tooltip): this {
    this.headerComp?.addTooltip(tooltip);
    return this;
  }

  // Connections

  override setConnections(): void {
    for (const item of this._items.values()) this.attachListenrsToItem(item);
    if (this._listElement)
      this.connections.on(this._listElement, "scroll", (event) => this.sigScroll.emit(event));
  }

  /** An item holds the container's listeners once, however often it is added. */
  attachListenrsToItem(item: Item): void {
    // Trimming comes first, or it would cut off the listeners attached below.
    this.restoreSignals(item);
    if (this._changeable) {
      const listeners = this.itemListeners.get(item) ?? new Listeners();
      this.itemListeners.set(item, listeners);
      // Without this, a second call for the same item would make each click count twice.
      listeners.removeAll();
      listeners.connect(item.sigClick, ({ event }) => this.onItemClick(item, event));
      listeners.connect(item.sigDragStart, ({ event }) => this.sigDragStart.emit({ event, item }));
      listeners.connect(item.sigMouseOver, (value) => this.sigHoverItem.emit({ item, value }));
    }
    this.props.attachListenersToItems?.(item);
  }

  private recordSignals(item: Item): void {
    // The first record stands until the cache is cleared, so repeated updates go back to the same
    // counts rather than to ever larger ones.
    if (this._sigRestoreCache.has(item.getComponentId())) return;
    this.itemListeners.get(item)?.removeAll(); // ours are attached again with the item
    const counts: Record<string, number> = {};
    item.forEachSignal((signal, field) => {
      counts[field] = signal.connNo();
    });
    this._sigRestoreCache.set(item.getComponentId(), counts);
  }

  private restoreSignals(item: Item): void {
    const counts = this._sigRestoreCache.get(item.getComponentId());
    if (!counts) return;
    item.forEachSignal((signal, field) =>
      signal.forEachSlot(({ callback, object }, index) => {
        // New listeners are taken to sit behind the old ones. With a recorded count of 2 and three
        // slots now, indexes 0 and 1 stay and index 2 is disconnected.
        if (index >= counts[field]) signal.disconnect(callback, object);
      }),
    );
  }

  /**
   * With false, as `clear` calls it, the base class's pass is skipped and the recorded counts
   * survive. A full disconnect empties the cache, also for other containers that share it.
   */
  override disconnectSignals(disconnectAll = true): void {
    for (const signal of [this.sigSelect, this.sigDragStart, this.sigScroll, this.sigClick])
      signal.disconnectAll();
    this.headerComp?.disconnectSignals();
    this.connections.removeAll();
    if (!disconnectAll) return;
    super.disconnectSignals();
    this._sigRestoreCache.clear();
  }

  override dispose(withListeners = true): void {
    super.dispose(withListeners);
    // The items are let go only once the base class reports this container as disposed.
    if (this.isDisposed()) this.detachItems();
  }

  override derefElement(): void {
    super.derefElement();
    // Cleared before `detachItems`, so that its call to `clear` skips the DOM steps on the
    // released element.
    this._listElement = null;
    this.detachItems();
  }
}

export interface HeaderProps extends ComponentProps {
  label?: string;
  subLabel?: string;
  selectComponent?: Component;
  rowComponents?: ItemList;
}

/** The header row of a container. It shares the file because each of the two classes creates the other. */
export class __Header extends Component {
  private readonly _label: Label;
  private readonly _iconSelect: Component | undefined;
  private readonly _container: Container | undefined;

  constructor(props: HeaderProps = {}) {
    super({ ...props });
    const { label, subLabel, selectComponent, rowComponents } = props;
    this._label = new Label({ label, subLabel });
    this._iconSelect = selectComponent;
    // The select component becomes the last item of the row. Without `rowComponents` there is no
    // row, and `content()` shows it directly.
    this._container =
      rowComponents && new Container({ css: "row_container", options: [...rowComponents, selectComponent] });
    this.addClass(["-header", "row"]);
  }

  getLabel(): string {
    return this._label.getValue();
  }

  setLabel(text: string): this {
    this._label.setValue(text);
    return this;
  }

  getOptions(): Component[] {
    return this._container?.getItems() ?? [];
  }

  /**
   * Replaces the whole row, so the select component leaves it unless it is among the new options.
   * Without a row this does nothing.
   */
  setOptions(options: ItemList): this {
    this._container?.update({ options });
    return this;
  }

  getIconSelect(): Component | undefined {
    return this._iconSelect;
  }

  override addTooltip(tooltip: Tooltip): this {
    this._iconSelect?.addTooltip(tooltip);
    return this;
  }

  override content(): HTMLElement {
    // Takes the row or the select component, not both, since the row already contains it.
    return createElement("div", "", this._label, this._container ?? this._iconSelect);
  }

  /**
   * Passes the select component's events on under the header's own action names, with the name as
   * data: `selected` with name "x" becomes action `header` with data "x".
   */
  override setConnections(): void {
    for (const [source, action] of [
      ["selected", "header"],
      ["selectedLocked", "headerLocked"],
    ]) {
      this.listenToPart<{ name?: string }>(this._iconSelect, source, ({ name }) =>
        this.emit({ action, data: name }),
      );
    }
  }
}
