import { getStyleValue } from "../../../core/page/dom";
import { Signal } from "../../../core/signal";
import type { Component } from "../../framework/component";
import type { Container } from "../../framework/container";
import { getClientWidth, toRem } from "../../framework/markup";
import { TimelineStep } from "./timelineStep";

/** The width of one unit of the ruler, which is two ticks, until they have been measured. */
export const defaultNumberSize = 83.6;
const PLAYHEAD_WIDTH = 13;
/** How far the ruler reaches beyond the last key. */
const SPARE_STEPS = 5;

interface Tick {
  readonly position: number;
  readonly time: number;
}

export const roundToHundredths = (value: number) => Number(value.toFixed(2));

/** The width of a part of the owner's panel, which lies in the same document or shadow root as the component. */
export function getPanelPartWidth(component: Component, className: string): number {
  const root = component.element().getRootNode();
  return getClientWidth((root instanceof ShadowRoot ? root : document).querySelector(`.${className}`));
}

function interpolate(value: number, from: number, to: number, resultFrom: number, resultTo: number): number {
  return resultFrom + (to === from ? 0 : (value - from) / (to - from)) * (resultTo - resultFrom);
}

/** Fills a time ruler, and maps between its seconds and its pixels. */
export class Track {
  /** Emits the ruler's scroll width. */
  readonly sigWidthChange = new Signal<number>();
  private containerRef: Container<TimelineStep> | null = null;
  private ticks: readonly Tick[] = [];
  /** The width of the sidebar. */
  private objectListSize = 214;
  /** The width of one unit. */
  private averageIntegerSize = 1;
  /** The visible width. */
  private timelineWidth = 0;
  private scrollPos = 0;
  /** Seconds per unit. */
  private scale = 1;
  /** In units. */
  private trackSize = 0;
  /** The ruler reaches at least this far. */
  private maxTime = 0;

  get step(): number {
    return this.scale / 10;
  }

  init(container: Container<TimelineStep>): void {
    this.containerRef = container;
    this.averageIntegerSize = defaultNumberSize;
    this.setTrackSize();
    this.populateTrack();
  }

  /** Zooms: one unit then spans ten to this power in seconds. */
  setExponent(exponent: number): void {
    this.scale = 10 ** exponent;
    this.updateSteps();
  }

  getScrollPos(): number {
    return this.scrollPos;
  }

  setScrollPos(scrollPos: number, scrollWidth: number): void {
    this.scrollPos = Math.max(Math.min(scrollPos, scrollWidth - this.timelineWidth), 0);
  }

  /** When trimmed, it is a multiple of 100. */
  getLastPosition(trimmed = false): number {
    const last = this.ticks.at(-1);
    if (!last) return 0;
    return trimmed ? Math.round(this.getPositionByTime(last.time) / 100) * 100 : last.position;
  }

  /** For after a change of the layout. */
  updateSteps(): void {
    this.setTrackSize();
    this.recalculate();
  }

  updateStepsIfNeeded(time: number): void {
    const end = time + SPARE_STEPS * this.step;
    if (end <= this.maxTime) return;
    if (time) this.maxTime = end;
    this.updateSteps();
  }

  increaseTrack(refSize = this.trackSize): void {
    this.trackSize = refSize + 1;
    this.recalculate();
  }

  /** Grows the ruler when the time lies beyond it. */
  getPositionByTime(time: number): number {
    if (time / this.scale > this.trackSize) this.increaseTrack(time / this.scale);
    const index = this.ticks.findLastIndex((tick) => tick.time <= time);
    if (index < 0) return 0;
    const [lower, upper = lower] = this.ticks.slice(index, index + 2);
    return interpolate(time, lower.time, upper.time, lower.position, upper.position);
  }

  getTimeByPosition(position = 0): number {
    if (this.ticks.length <= 1) this.calculateTimePositions();
    const index = this.ticks.findLastIndex((tick) => tick.position <= position);
    if (index < 0) return 0;
    const [lower, upper = lower] = this.ticks.slice(index, index + 2);
    return interpolate(position, lower.position, upper.position, lower.time, upper.time);
  }

  private setTrackSize(): void {
    this.updateConstants();
    const markout = this.getPositionByTime(this.maxTime);
    this.timelineWidth = innerWidth - this.objectListSize;
    const size =
      this.timelineWidth > markout
        ? this.timelineWidth / devicePixelRatio
        : markout + this.averageIntegerSize;
    this.trackSize = Math.ceil(size / this.averageIntegerSize) + 1;
  }

  private updateConstants(): void {
    const { containerRef: ruler } = this;
    if (!ruler?.size()) return;
    this.objectListSize = getPanelPartWidth(ruler, "animationPanel_timeline-sidebar");
    let total = 0;
    for (const tick of ruler.getItems()) {
      const { marginLeft, marginRight } = getComputedStyle(tick.element());
      total +=
        tick.element().getBoundingClientRect().width + getStyleValue(marginLeft) + getStyleValue(marginRight);
    }
    // A ruler that isn't laid out has no width, and would need endless ticks.
    if (total > 0) this.averageIntegerSize = (2 * total) / devicePixelRatio / ruler.size();
    this.sigWidthChange.emit(ruler.element().scrollWidth);
  }

  private recalculate(): void {
    this.containerRef?.clear();
    this.populateTrack();
    this.calculateTimePositions();
  }

  private populateTrack(): void {
    for (let half = 0; half < 2 * Math.ceil(this.trackSize); half++)
      this.containerRef?.add(new TimelineStep({ value: roundToHundredths((half / 2) * this.scale) }));
  }

  /** A tick's position is where a play head that is centred on it starts. All reads come first, for a single layout. */
  private calculateTimePositions(): void {
    const steps = this.containerRef?.getItems() ?? [];
    this.ticks = steps.map((step) => {
      const [element, time] = [step.element(), step.getValue()];
      const centered = element.offsetLeft + (element.getBoundingClientRect().width - PLAYHEAD_WIDTH) / 2;
      return { position: time === 0 ? 0 : centered, time };
    });
    for (let i = 1; i < steps.length; i++)
      steps[i - 1].getSteps().style.width = toRem(
        ((this.ticks[i].position - this.ticks[i - 1].position) * 4) / 5,
      );
  }
}

/** A page has one timeline editor, and so one ruler, which all its rows follow. Viewers have none. */
export const TrackController = new Track();
