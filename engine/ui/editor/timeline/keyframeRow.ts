/*
 * Keeps the icons of a timeline row in step with the keys they stand for. Each keyframe icon
 * carries a set of key ids, and its time is held twice, as a left offset and as an attribute that
 * is compared to find icons to merge with. While the row is hidden, added keys wait in a map,
 * where later time changes reach them too, and `setItemsVisible` turns them into icons. The edge
 * bar is measured from the icons, so it has to be refreshed whenever one is placed, merged or
 * removed.
 */
import { style } from "../../../core/page/dom";
import { type ItemKey, presentItems } from "../../framework/container";
import { DraggableIcon, Icon } from "../../framework/icon";
import { ICON } from "../../framework/iconSet";
import { getLeft, type KeyframeInfo, TimelineRow } from "./timelineRow";
import { TrackController } from "./trackController";

/** From an icon's left side to its middle. */
const KEYFRAME_MARGIN = 6;

/** The keys of one or more channels. Keys at the same time share an icon. */
export class KeyframeRow extends TimelineRow {
  static readonly TimeAttribute = "data-time";

  private readonly keyframeIds = new WeakMap<Icon, Set<string>>();
  /** Added while the row was hidden. */
  private readonly keyframesToUpdate = new Map<string, KeyframeInfo>();

  /**
   * Returns the live set, which grouping changes in place. An icon without keys, such as the
   * expander, gets a new empty set that nothing else holds.
   */
  getKeyframeUuids(icon: Icon): Set<string> {
    return this.keyframeIds.get(icon) ?? new Set();
  }

  addKeyframe(info: KeyframeInfo): void {
    const { uuid, uuids, time = 0, isSelected, visible } = info;
    if (!this.isVisible()) {
      this.keyframesToUpdate.set(uuid, info);
      return;
    }
    const icon = new DraggableIcon({ css: "keyframe", databaseId: uuid, active: isSelected, visible });
    this.keyframeIds.set(icon, uuids);
    this.bindKeyframe(icon);
    // Added before it is placed, because `placeIcon` measures the edge over the icons in the row.
    this.add(icon);
    this.placeIcon(icon, time);
  }

  /** Stands in for keys that are too many. A click empties the row, and the callback adds them. */
  addKeyframeExpander(callback: () => void): void {
    const icon = new Icon({ icon: ICON.PLUS }).setLocked();
    icon.addTooltip({ text: "Too many keyframes to display by default. Click to show." });
    icon.sigClick.connect(() => {
      icon.removeTooltip();
      this.clear();
      callback();
    });
    this.add(icon).setEdgeBoundried();
  }

  /** During a drag, icons move with all their keys. Otherwise the key leaves and joins icons as its time asks. */
  setKeyframeTime(keyframeId: string, time: number): void {
    // A waiting key has no icon to move, so only its stored time is replaced, and it appears at
    // the latest one.
    const waiting = this.keyframesToUpdate.get(keyframeId);
    if (waiting && !this.isVisible()) {
      this.keyframesToUpdate.set(keyframeId, { ...waiting, time });
      return;
    }
    const icon = this.findIcon(keyframeId);
    if (!icon) return;
    // Times are compared as the text that `placeIcon` wrote, so keys share an icon only if their
    // times are exactly equal.
    const isAtTime = (item: Icon) => item.getAttributeValue(KeyframeRow.TimeAttribute) === String(time);
    const iconAtTime = this.find((item) => item !== icon && isAtTime(item));
    if (this._isKeyframeDragging) {
      // An icon for "a" and "b" is moved only by the call for its own database id, say "a". The
      // call for "b" changes nothing, so the icon doesn't split during the drag.
      if (icon.getDatabaseId() === keyframeId) this.placeIcon(icon, time);
    } else if (!iconAtTime && (this.getKeyframeUuids(icon).size < 2 || isAtTime(icon))) {
      // The icon moves as a whole if it holds just this key, or stays if it is at this time
      // already.
      this.placeIcon(icon, time);
    } else {
      // Either the key has to leave others behind, or another icon already stands at the new time.
      this.handleKeyframeGrouping(keyframeId, time, icon, iconAtTime);
    }
  }

  override setItemsVisible(visible: boolean): void {
    super.setItemsVisible(visible);
    // Icons can only be made once the row itself is visible; before that, `addKeyframe` would put
    // the keys back into the map.
    if (!this.isVisible()) return;
    for (const info of this.keyframesToUpdate.values()) {
      if (this.findIcon(info.uuid)) this.setKeyframeTime(info.uuid, info.time ?? 0);
      else this.addKeyframe(info);
    }
    this.keyframesToUpdate.clear();
  }

  /** Takes icons or the ids of their keys. */
  override setActiveItems(keys: readonly ItemKey<Icon>[] | null = []): Set<Icon> {
    const icons = presentItems(
      keys?.map((key) => (typeof key === "string" ? this.getItemIfPossible(key) : key)),
    );
    this.selectedKeyframes.clear();
    for (const icon of icons) for (const id of this.getKeyframeUuids(icon)) this.selectedKeyframes.add(id);
    if (keys?.length) for (const id of this.keyframesToUpdate.keys()) this.selectedKeyframes.add(id);
    return super.setActiveItems(icons);
  }

  /** The owner calls it before a move. */
  createStartPositionOfSelection(): void {
    this._startTimeOfKeyframe.clear();
    // The start time is read back from the icon's position, so the icons must stand at their
    // places from before the move.
    for (const icon of this.getItems()) {
      if (this.selectedKeyframes.has(icon.getDatabaseId() ?? ""))
        this._startTimeOfKeyframe.set(icon, TrackController.getTimeByPosition(getLeft(icon)));
    }
  }

  setEdgeBoundried(): void {
    // An empty row counts as one position at 0, which gives a bar without width. Icons at 10, 40
    // and 25 give a left side of 16 and a width of 30.
    const [first = 0, ...others] = this.getItems().map(getLeft);
    const start = others.reduce((a, b) => Math.min(a, b), first);
    const end = others.reduce((a, b) => Math.max(a, b), first);
    this._edge.style.left = style(start + KEYFRAME_MARGIN);
    this._edge.style.width = style(end - start);
  }

  private findIcon(keyframeId: string): Icon | undefined {
    return this.find((icon) => this.keyframeIds.get(icon)?.has(keyframeId));
  }

  private placeIcon(icon: Icon, time: number): void {
    icon.style.left = style(TrackController.getPositionByTime(time));
    icon.setAttribute(KeyframeRow.TimeAttribute, String(time));
    this.setEdgeBoundried();
  }

  /**
   * Moves one key out of its icon and into the icon at the new time, or into a new one. Taking "a"
   * out of "a,b" at 1 leaves the old icon to "b", which also becomes its database id; an icon
   * without remaining keys is removed.
   */
  private handleKeyframeGrouping(uuid: string, time: number, icon: Icon, iconAtTime: Icon | undefined): void {
    const remaining = this.getKeyframeUuids(icon);
    remaining.delete(uuid);
    const [firstRemaining] = remaining;
    if (remaining.size > 0)
      icon.setDatabaseId(firstRemaining).setActive(this.selectedKeyframes.has(firstRemaining));
    else this.remove(icon);

    if (iconAtTime) this.getKeyframeUuids(iconAtTime.setActive(true)).add(uuid);
    else
      this.addKeyframe({ uuid, uuids: new Set([uuid]), time, isSelected: true, visible: icon.isVisible() });
    // Joining an icon places nothing, so the bar wouldn't otherwise notice that the old icon has
    // gone.
    this.setEdgeBoundried();
  }
}
