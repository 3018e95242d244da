/*
 * Shows the project's name as a button that opens a menu, or as a text field while the parent sets
 * `editing`. Leaving the field goes through its blur handler, which submits the text or restores
 * the old name; Enter and Escape both just cause that blur. The parent then ends the editing, and
 * the name button takes the focus if a key was used.
 */
import { ChevronDown } from "lucide-react";
import { type KeyboardEvent, useId, useRef } from "react";
import { Button } from "../theme/controls";
import { DropdownMenu, type MenuItem } from "./DropdownMenu";

interface Props {
  readonly options: readonly MenuItem[];
  readonly editValue: string;
  readonly editing: boolean;
  readonly disabled: boolean;
  /** With the trimmed text, which is never empty. */
  onInputSubmit(value: string): void;
}

/**
 * Defined outside the component to stay the same function: React calls a new ref callback again
 * after each render, which would pull the focus back while typing.
 */
const takeFocus = (input: HTMLInputElement | null) => input?.focus();

/** Puts the name back into an emptied field, which stays open. */
function restore(input: HTMLInputElement, name: string): void {
  input.value = name;
  setTimeout(() => input.focus()); // it is losing the focus just now
}

/** The project's name: the opener of a menu, or a text field. */
export function EditableSelect({ options, editValue, editing, disabled, onInputSubmit }: Props) {
  const menuId = useId();
  const opener = { popoverTarget: menuId, disabled, "aria-haspopup": "menu" } as const;
  const hasEndedByKey = useRef(false);
  // A new function in each render, so React calls it often; clearing the flag makes it take the
  // focus only once.
  const takeFocusBack = (button: HTMLButtonElement | null) => {
    if (!button || !hasEndedByKey.current) return;
    hasEndedByKey.current = false;
    button.focus();
  };
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    // While an input method is composing, Enter confirms the characters and must not end the
    // editing.
    if (!["Enter", "Escape"].includes(event.key) || event.nativeEvent.isComposing) return;
    event.preventDefault(); // otherwise Enter would also click the name
    // An emptied field stays open, so the flag must not be left set for a later ending by mouse.
    hasEndedByKey.current = event.currentTarget.value.trim() !== "";
    event.currentTarget.blur();
  };
  return (
    <div className="project-name">
      {editing ? (
        <input
          ref={takeFocus}
          id="project-name"
          name="project-name"
          aria-label="Edit project name"
          defaultValue={editValue}
          maxLength={100}
          autoComplete="off"
          onFocus={({ target }) => target.select()}
          onKeyDown={onKeyDown}
          onBlur={({ target }) => {
            const name = target.value.trim();
            if (name) onInputSubmit(name);
            else restore(target, editValue);
          }}
        />
      ) : (
        <button ref={takeFocusBack} type="button" className="name" title={editValue} {...opener}>
          {editValue}
        </button>
      )}
      <Button
        variant="icon"
        color="secondary"
        aria-label="Project menu"
        tabIndex={-1}
        style={{ visibility: editing ? "hidden" : undefined }}
        {...opener}
      >
        <ChevronDown size={16} />
      </Button>
      <DropdownMenu id={menuId} items={options} />
    </div>
  );
}
