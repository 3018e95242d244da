/*
 * Keeps a row's icons on the scale of the shared TrackController and turns pointer events on them
 * into reports to the owner. An icon's time has no field of its own: setKeyframePosition writes it
 * as the `left` style, and getKeyframeInfo converts that back to seconds. During a drag,
 * bindKeyframe reads the pointer through trimTime, rounds the time, moves the icon and then
 * reports. The selected ids and the start times are read here but left to subclasses to fill, and
 * the start times must be in place before a move for its distance to be right.
 */
import { getStyleValue, style } from "../../../core/page/dom";
import { MULTI_SELECT } from "../../framework/constants";
import { Container, type ContainerProps } from "../../framework/container";
import type { Icon } from "../../framework/icon";
import { KeyframeEdge } from "./keyframeEdge";
import { AnimationGroupping, getRowInfo } from "./rowInfo";
import { getPanelPartWidth, roundToHundredths, TrackController } from "./trackController";

/** A key, as rows and their owner exchange it. Times are in seconds. */
export interface KeyframeInfo {
  readonly uuid: string;
  /** All keys that its icon stands for. */
  readonly uuids: Set<string>;
  readonly time?: number;
  /** Since the drag began. */
  readonly timeDistance?: number;
  readonly isSelected?: boolean;
  readonly visible?: boolean;
}

/** Added to the pointer's position, for the margins of the owner's panel. */
const POINTER_OFFSET = 32;

/**
 * Reads the inline style, so a position that comes from a stylesheet isn't seen.
 */
export const getLeft = (icon: Icon) => getStyleValue(icon.style.left);

/**
 * A row of icons on the scale of the ruler. It changes no animation itself, but reports "selected", "start_change",
 * "change", "submit" and "hover" to its owner.
 */
export abstract class TimelineRow extends Container<Icon> {
  protected readonly selectedKeyframes = new Set<string>();
  /** The times of the selected icons when a move began. */
  protected readonly _startTimeOfKeyframe = new Map<Icon, number>();
  protected readonly _edge = new KeyframeEdge({ css: "edge" });
  /**
   * Lets "start_change" go out once per drag, with the first movement; the end of the drag resets
   * it.
   */
  protected _isKeyframeDragging = false;
  /** The width of the list of targets. */
  private _offsetLeft: number | null = null;

  constructor(
    props: ContainerProps<Icon>,
    private readonly roundTimeCb: (time: number) => number,
  ) {
    super({ ...props, allowInactiveList: true, multiSelectType: MULTI_SELECT.DIRECT, hoverable: true });
    this.addClass("timeline_row");
  }

  abstract setKeyframeTime(keyframeId: string, time: number): void;
  abstract getKeyframeUuids(icon: Icon): Set<string>;
  abstract setEdgeBoundried(): void;

  getObjectId(): string | undefined {
    return getRowInfo(this.getDatabaseId() ?? "")[AnimationGroupping.LO];
  }

  getKeyframeInfo(icon: Icon): Required<Omit<KeyframeInfo, "visible">> {
    return {
      uuid: icon.getDatabaseId() ?? "",
      uuids: this.getKeyframeUuids(icon),
      time: TrackController.getTimeByPosition(getLeft(icon)),
      timeDistance: 0,
      isSelected: icon.isActive(),
    };
  }

  /** Removes the last item at that position. */
  removeKeyfarme(position: number): void {
    // The match is exact, so pass a position that getLeft returned; one computed afresh from a
    // time may differ in its last digits.
    this.remove(this.getItems().findLast((icon) => getLeft(icon) === position));
  }

  setItemsVisible(visible: boolean): void {
    for (const item of [...this.getItems(), this._edge]) item.setVisible(visible);
  }

  moveSelectedIcons(distance: number): void {
    // Adds to the start times, not to the current ones, so repeated calls don't pile up: from 1.5
    // s, distances of 0.5 and then 1 give 2 s and then 2.5 s.
    for (const [icon, start] of this._startTimeOfKeyframe)
      this.setKeyframeTime(icon.getDatabaseId() ?? "", start + distance);
  }

  setKeyframePosition(time: number, icon: Icon): void {
    // The ruler must grow first, because that rebuilds the ticks from which the position is
    // interpolated. At a scale of 1, a key at 3 s asks for a ruler of at least 3.5 s.
    TrackController.updateStepsIfNeeded(time);
    icon.style.left = style(Math.max(TrackController.getPositionByTime(time), 0));
  }

  /** The time under the pointer. */
  trimTime({ clientX }: MouseEvent): number {
    this._offsetLeft ??= getPanelPartWidth(this, "animTargetList");
    // With the pointer at 500, a scroll position of 120 and a list 214 wide, this gives 500 + 32 +
    // 120 - 214 = 438 on the ruler.
    const position = clientX + POINTER_OFFSET + TrackController.getScrollPos() - this._offsetLeft;
    return roundToHundredths(TrackController.getTimeByPosition(position));
  }

  /**
   * Call it once per icon, since a second call would connect a second set of handlers and double
   * the reports.
   */
  bindKeyframe(icon: Icon): void {
    const isSelected = () => this.selectedKeyframes.has(icon.getDatabaseId() ?? "");
    const select = ({ shiftKey }: MouseEvent) => {
      const objectId = this.getObjectId() ?? "";
      const data = { selection: this.getKeyframeUuids(icon), objectId, clear: !shiftKey, add: !isSelected() };
      this.emit({ action: "selected", data });
    };
    // An icon that isn't selected yet asks for selection before its time is used, so a drag needs
    // no click beforehand.
    const getTime = (event: MouseEvent) => {
      if (!isSelected()) select(event);
      return this.roundTimeCb(this.trimTime(event));
    };
    const report = (action: string, time: number) => {
      // An icon without a recorded start counts as unmoved, with a distance of 0. With a start of
      // 1 s and a time of 1.5 s it is 0.5.
      const timeDistance = time - (this._startTimeOfKeyframe.get(icon) ?? time);
      this.emit({ action, data: { ...this.getKeyframeInfo(icon), time, timeDistance } });
    };

    icon.sigMouseUp.connect(select);
    icon.sigDragStart.connect(({ event }) => event.stopPropagation());
    icon.sigDragging.connect((event) => {
      const time = getTime(event);
      // Goes out before the icon moves, so the owner can still read the old position.
      if (!this._isKeyframeDragging) this.emit({ action: "start_change", data: "" });
      this._isKeyframeDragging = true;
      this.setKeyframePosition(time, icon);
      report("change", time);
      this.setEdgeBoundried();
      document.body.style.cursor = "grabbing";
    });
    icon.sigDragEnd.connect((event) => {
      this._isKeyframeDragging = false;
      document.body.style.cursor = "";
      report("submit", getTime(event));
    });
  }

  override content(): HTMLElement {
    const element = super.content();
    this._listElement?.append(this._edge.element());
    return element;
  }

  /** The edge stays. */
  override clear(...options: Parameters<Container<Icon>["clear"]>): this {
    super.clear(...options);
    if (this._edge.hasElement()) this._listElement?.append(this._edge.element());
    return this;
  }

  override setConnections(): void {
    super.setConnections();
    this.connections.connect(this.sigMouseOver, (value) =>
      this.emit({ action: "hover", data: { rowId: this.getDatabaseId(), value } }),
    );
  }
}
