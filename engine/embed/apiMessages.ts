// Names and helpers of the window messages between an embedded viewer and its host page.

import { findShortId } from "../../shared/shortId";
import { uuidBase62ToUuid } from "../core/uuid";

/** The engine's own events. A host can listen to them, but not dispatch them. */
export const ApiEvents = {
  CONFIGURATOR_STATE_CHANGE: "configurator_state_change",
  MOUSE_MOVE: "mouse_move",
  MOUSE_DRAG: "mouse_drag",
  MOUSE_CLICK: "mouse_click",
  MOUSE_DOWN: "mouse_down",
  MOUSE_UP: "mouse_up",
  MOUSE_WHEEL: "mouse_wheel",
  KEY_DOWN: "key_down",
  HOVERED_OBJECT: "hovered_object",
} as const;
export type ApiEvents = (typeof ApiEvents)[keyof typeof ApiEvents];

/** The request id of the message by which a viewer says that it is ready. */
export const API_READY_REQUEST_ID = "qelt-api-ready";

/** The material slots that an image upload can fill. */
export const UPLOAD_IMAGE_SLOTS = [
  { slotKey: "color", slotName: "Base color" },
  { slotKey: "opacity", slotName: "Opacity" },
  { slotKey: "emission", slotName: "Emission" },
] as const;

export interface UploadImageTarget {
  readonly id: string;
  readonly materialName: string;
  readonly slotKey: string;
  readonly slotName: string;
}

export function isApiEvent(name: string): name is ApiEvents {
  return Object.values<string>(ApiEvents).includes(name);
}

/** The id by which a viewer and its host page know each other, when the viewer's URL holds one. */
export function findApiId({ pathname, searchParams: query }: URL): string | null {
  const shortId = findShortId(pathname);
  return (
    query.get("apiId") ||
    (shortId === null ? query.get("model") || query.get("url") : uuidBase62ToUuid(shortId))
  );
}

export function createRequestId(): string {
  return crypto.getRandomValues(new Uint8Array(4)).join("-");
}

/** Every `ArrayBuffer` in the message is transferred, so the sender can't use it afterwards. */
export function postMessageWithTransfer(
  target: Pick<Window, "postMessage">,
  message: object,
  targetOrigin = "*",
): void {
  const visited = new Set<object>();
  const visit = (value: unknown) => {
    if (typeof value !== "object" || value === null || visited.has(value) || ArrayBuffer.isView(value))
      return;
    visited.add(value);
    for (const child of Object.values(value)) visit(child);
  };
  visit(message);
  const buffers = [...visited].filter((value) => value instanceof ArrayBuffer);
  target.postMessage(message, targetOrigin, buffers);
}

export function getUploadImageTargetId(
  material: { getDatabaseId?(): string; getName(): string },
  slotKey: string,
): string {
  return `${material.getDatabaseId?.() ?? material.getName()}:${slotKey}`;
}

/** Drops the fields that a host page doesn't get to see. */
export function toPublicUploadImageTargets(targets: readonly UploadImageTarget[]): UploadImageTarget[] {
  return targets.map(({ id, materialName, slotKey, slotName }) => ({ id, materialName, slotKey, slotName }));
}
