import "@fontsource-variable/inter/wght.css";
import { onTestFinished } from "vitest";
import { cdp, page, server } from "vitest/browser";
import { AppContext } from "../../core/settings/appContext";
import { registerWebConponents } from "../elements/register";
import type { Component } from "../framework/component";
import { createElement } from "../framework/markup";
import { WindowListeners } from "../framework/windowListeners";
import { installStyles } from "../installStyles";

export interface Point {
  readonly x: number;
  readonly y: number;
}

/** Creates a styled element in a shadow root, as a viewer does. It is removed when the test ends. */
export async function createStage(width = 600, height = 500): Promise<HTMLElement> {
  await page.viewport(width, height);
  await document.fonts.load('1em "Inter Variable"'); // a font that arrives later moves what a test has measured
  new AppContext({ origin: "", assetsPath: "/zintara/assets" });
  const host = document.body.appendChild(createElement("div"));
  const root = host.attachShadow({ mode: "open" });
  const stopListening = WindowListeners.instance.addRoot(root);
  installStyles(root);
  registerWebConponents();
  const stage = root.appendChild(createElement("div", "zintara"));
  stage.style.cssText = `position: relative; width: ${width}px; height: ${height}px; background: #dfe2e8`;
  document.body.style.margin = "0";
  onTestFinished(() => {
    stopListening();
    host.remove();
  });
  return stage;
}

/** Returns a function that takes the reports of a component since its last call, as `[action, data]`. */
export function recordReports(component: Component): () => unknown[][] {
  const reports: unknown[][] = [];
  component.connect(({ action, data }) => reports.push([action, data]));
  return () => reports.splice(0);
}

/** A point of an element, given as fractions of its box. */
export function pointOf(target: Element | Component, x = 0.5, y = 0.5): Point {
  const box = (target instanceof Element ? target : target.element()).getBoundingClientRect();
  return { x: box.x + x * box.width, y: box.y + y * box.height };
}

/** Tests run in a frame, which may be scaled. */
function toPage({ x, y }: Point): Point {
  const frame = (window.frameElement as Element).getBoundingClientRect();
  const scale = frame.width / window.innerWidth;
  return { x: frame.x + x * scale, y: frame.y + y * scale };
}

function send(method: string, parameters: object): Promise<unknown> {
  return (cdp() as { send(method: string, parameters: object): Promise<unknown> }).send(method, parameters);
}

let position: Point = { x: 0, y: 0 };
let isDown = false;

function sendMouse(type: string, extra: object = {}): Promise<unknown> {
  const button = isDown || type === "mouseReleased" ? "left" : "none";
  return send("Input.dispatchMouseEvent", {
    type,
    ...toPage(position),
    button,
    buttons: Number(isDown),
    ...extra,
  });
}

/** Trusted mouse input. */
export const mouse = {
  async move(point: Point) {
    position = point;
    await sendMouse("mouseMoved");
  },
  async down(point: Point) {
    await mouse.move(point);
    isDown = true;
    await sendMouse("mousePressed", { clickCount: 1 });
  },
  async up() {
    isDown = false;
    await sendMouse("mouseReleased", { clickCount: 1 });
  },
  async click(target: Element | Component, x?: number, y?: number) {
    await mouse.down(pointOf(target, x, y));
    await mouse.up();
  },
  async wheel(deltaY: number) {
    await sendMouse("mouseWheel", { deltaX: 0, deltaY });
  },
};

/** Drags one finger through the points. */
export async function swipe(...points: Point[]): Promise<void> {
  for (const [index, point] of points.entries()) {
    await send("Input.dispatchTouchEvent", {
      type: index ? "touchMove" : "touchStart",
      touchPoints: [toPage(point)],
    });
  }
  await send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
}

/** Leaves a screenshot in `e2e/shots/`, to be judged by eye. */
export async function saveScreenshot(name: string): Promise<void> {
  await document.fonts.ready;
  await page.screenshot({ path: `${server.config.root}/e2e/shots/${name}.png` });
}
