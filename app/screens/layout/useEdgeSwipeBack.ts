import { type TouchEvent, type TouchEventHandler, useRef, useState } from "react";
import { isPhoneShell } from "../../platform/shellKind";

const EDGE_START_PX = 14;
const MIN_HORIZONTAL_PX = 52;
/** The horizontal travel must exceed the vertical one this many times. */
const HORIZONTAL_RATIO = 1.5;
/** The share of the window's width beyond which releasing completes the swipe. */
const COMMIT_THRESHOLD_RATIO = 0.35;
const VELOCITY_THRESHOLD = 0.5; // pixels per millisecond

interface Swipe {
  readonly startX: number;
  readonly startY: number;
  confirmed: boolean;
  lastX: number;
  lastTimestamp: number;
}

interface EdgeSwipe {
  /** The handlers for the swiped element; empty outside the phone shell. */
  readonly touchHandlers: {
    readonly onTouchStartCapture?: TouchEventHandler;
    readonly onTouchMoveCapture?: TouchEventHandler;
    readonly onTouchEndCapture?: TouchEventHandler;
    readonly onTouchCancelCapture?: TouchEventHandler;
  };
  /** How far across the window the finger is, 0 to 1. */
  readonly dragProgress: number;
  readonly isDragging: boolean;
}

/** The phone's back gesture: a swipe from the left edge of the screen. */
export function useEdgeSwipeBack(onCommit: () => void): EdgeSwipe {
  const swipe = useRef<Swipe | null>(null);
  const [dragProgress, setDragProgress] = useState(0);
  const [isDragging, setDragging] = useState(false);
  if (!isPhoneShell()) return { touchHandlers: {}, dragProgress: 0, isDragging: false };

  function stop(): void {
    swipe.current = null;
    setDragProgress(0);
    setDragging(false);
  }

  function start({ touches, timeStamp }: TouchEvent): void {
    const { clientX, clientY } = touches[0];
    const isSwipe = touches.length === 1 && clientX <= EDGE_START_PX;
    swipe.current = isSwipe
      ? { startX: clientX, startY: clientY, confirmed: false, lastX: clientX, lastTimestamp: timeStamp }
      : null;
  }

  function move({ touches, timeStamp }: TouchEvent): void {
    const current = swipe.current;
    if (current === null || touches.length !== 1) return;
    const { clientX, clientY } = touches[0];
    const dx = clientX - current.startX;
    const dy = Math.abs(clientY - current.startY);
    if (!current.confirmed) {
      if (dy > Math.abs(dx)) {
        stop();
        return;
      }
      if (dx <= MIN_HORIZONTAL_PX || dx <= HORIZONTAL_RATIO * dy) return;
      current.confirmed = true;
      setDragging(true);
    }
    current.lastX = clientX;
    current.lastTimestamp = timeStamp;
    setDragProgress(Math.min(Math.max(dx / window.innerWidth, 0), 1));
  }

  function end({ timeStamp }: TouchEvent): void {
    const ended = swipe.current;
    stop();
    if (!ended?.confirmed) return;
    const distance = ended.lastX - ended.startX;
    const elapsed = timeStamp - ended.lastTimestamp;
    const speed = elapsed > 0 ? distance / elapsed : 0;
    if (distance / window.innerWidth > COMMIT_THRESHOLD_RATIO || speed > VELOCITY_THRESHOLD) onCommit();
  }

  return {
    touchHandlers: {
      onTouchStartCapture: start,
      onTouchMoveCapture: move,
      onTouchEndCapture: end,
      onTouchCancelCapture: stop,
    },
    dragProgress,
    isDragging,
  };
}
