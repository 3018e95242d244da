/** The kind of a key event in the definition of a shortcut. */
export const KeyEventType = { DOWN: 0, UP: 1, PRESS: 2 } as const;
export type KeyEventType = (typeof KeyEventType)[keyof typeof KeyEventType];

/** Names for a run of key codes. */
const run = (first: number, names: readonly string[]) => names.map((name, i) => [first + i, name] as const);

const DIGITS = [..."0123456789"];
const LETTERS = [..."abcdefghijklmnopqrstuvwxyz"];
const FUNCTION_KEYS = Array.from({ length: 12 }, (_, i) => `f${i + 1}`);

/** The names of the numeric codes with which older browsers report keys. */
const KEY_CODE_NAMES: ReadonlyMap<number, string> = new Map([
  ...run(8, ["Backspace", "Tab"]),
  ...run(12, ["NumLock", "Enter"]),
  ...run(16, ["Shift", "Control", "Alt", "Pause", "CapsLock"]),
  [27, "Escape"],
  ...run(32, [" ", "PageUp", "PageDown", "End", "Home", "ArrowLeft", "ArrowUp", "ArrowRight", "ArrowDown"]),
  ...run(44, ["Print", "Insert", "Delete"]),
  ...run(48, DIGITS),
  [59, ";"],
  [61, "="],
  ...run(65, LETTERS),
  ...run(91, ["Meta", "Meta", "Meta"]),
  ...run(96, DIGITS),
  ...run(106, ["*", "+", "Enter", "-", ",", "/"]),
  ...run(112, FUNCTION_KEYS),
  [173, "-"],
  ...run(186, [";", "=", ",", "-", ".", "/", "@"]),
  ...run(219, ["[", "\\", "]", "'", "`", "Meta", "Alt"]),
  [0, "\\"],
  [57392, "Control"],
  [63289, "Num"],
]);

/** The names that older browsers give to keys. */
const LEGACY_KEY_NAMES: ReadonlyMap<string, string> = new Map([
  ["Esc", "Escape"],
  ["Del", "Delete"],
  ["Left", "ArrowLeft"],
  ["Right", "ArrowRight"],
  ["Up", "ArrowUp"],
  ["Down", "ArrowDown"],
  ["Add", "+"],
  ["Subtract", "-"],
  ["Multiply", "*"],
  ["Divide", "/"],
]);

export function normalizeKeyName(name: string): string {
  return LEGACY_KEY_NAMES.get(name) ?? name;
}

export function keyCodeToKey(code: number): string | null {
  return KEY_CODE_NAMES.get(code) ?? null;
}

/** One name for each key in every browser; null for keys without one. Letters keep the case that was typed. */
export function getKeyFromKeyboardEvent(event: Pick<KeyboardEvent, "key" | "keyCode">): string | null {
  return event.key ? normalizeKeyName(event.key) : keyCodeToKey(event.keyCode);
}
