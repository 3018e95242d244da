import { type ReactNode, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { isMobileUserAgent, isTouchDevice } from "../platform/shellKind";
import styles from "./HoverTooltip.module.css";

const EDGE_PX = 8;

/** A touch screen has no hover, and a tooltip would cover what the finger is on. */
const isMobileTouchDevice = (): boolean => isMobileUserAgent() && isTouchDevice();

/** The horizontal extent in which a tooltip isn't clipped: that of the nearest clipping ancestor, or of the app. */
function visibleBounds(control: HTMLElement): { left: number; right: number } {
  let area = control.parentElement ?? document.body;
  while (area.id !== "root" && getComputedStyle(area).overflowX === "visible" && area.parentElement) {
    area = area.parentElement;
  }
  const { left } = area.getBoundingClientRect();
  return { left, right: left + area.clientWidth };
}

interface HoverTooltipProps {
  readonly label: string;
  readonly side?: "above" | "below";
  /** One control, with an accessible name of its own. */
  readonly children: ReactNode;
}

/** Shows a label beside a hovered or focused control, shifted to stay visible. */
export function HoverTooltip({ label, side = "above", children }: HoverTooltipProps) {
  const [isPlain] = useState(isMobileTouchDevice);
  const wrapper = useRef<HTMLSpanElement>(null);
  const tooltip = useRef<HTMLSpanElement>(null);
  const [shift, setShift] = useState(0);

  function keepInside(): void {
    if (!wrapper.current || !tooltip.current) return;
    const control = wrapper.current.getBoundingClientRect();
    const { width } = tooltip.current.getBoundingClientRect();
    const bounds = visibleBounds(wrapper.current);
    const left = control.left + (control.width - width) / 2;
    const toRight = Math.max(bounds.left + EDGE_PX - left, 0);
    const toLeft = Math.max(left + toRight + width - (bounds.right - EDGE_PX), 0);
    setShift(toRight - toLeft);
  }
  const onEnter = () => void requestAnimationFrame(keepInside);

  const remeasure = useEffectEvent(() => {
    if (wrapper.current?.matches(":hover, :focus-within")) keepInside();
  });
  useEffect(() => {
    window.addEventListener("resize", remeasure);
    return () => window.removeEventListener("resize", remeasure);
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the label determines the width
  useLayoutEffect(() => remeasure(), [label]);

  if (isPlain) return children;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only follows what happens to the control
    <span
      ref={wrapper}
      className={styles.wrapper}
      onPointerEnter={onEnter}
      onFocus={onEnter}
      onTransitionRun={onEnter} // a control that appears under the pointer isn't entered
    >
      {children}
      <span
        ref={tooltip}
        role="tooltip"
        aria-hidden="true"
        className={styles.tooltip}
        data-side={side}
        style={{ translate: `calc(-50% + ${shift}px)` }}
      >
        {label}
      </span>
    </span>
  );
}
