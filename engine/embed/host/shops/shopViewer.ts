import { uuidToUuidBase62 } from "../../../core/uuid";
import { PLATFORM_ORIGIN } from "../platformOrigin";
import type { QeltModelApi } from "../qeltModelApi";
import { findModelChanges, type ShopChoice } from "./optionMatching";

/** Leaves a frame alone that shows the project already. */
export function showProject(frame: HTMLIFrameElement, projectId: string): void {
  const shortId = uuidToUuidBase62(projectId);
  if (frame.src.includes(shortId)) return;
  const isEmpty = frame.src === "" || frame.src === "about:blank";
  frame.src = `${isEmpty ? PLATFORM_ORIGIN : new URL(frame.src).origin}/p/${shortId}`;
}

/** With its container, unless the page itself is that. */
export function removeViewer(frame: HTMLIFrameElement): void {
  const { parentElement } = frame;
  (parentElement === document.body ? frame : parentElement)?.remove();
}

/** The controls are read after the viewer has replied: by then, all that change together have changed. */
export async function sendChoices(
  client: QeltModelApi,
  readChoices: () => ShopChoice[],
  separator: string,
): Promise<void> {
  const state = await client.getConfigurationState();
  const changes = findModelChanges(state, readChoices(), separator);
  if (changes.length > 0) await client.setConfigurationState(changes);
}
