import { Fragment, type KeyboardEvent, type ToggleEvent, useRef } from "react";

export interface MenuItem {
  /** Unique in its menu. */
  readonly label: string;
  readonly visible: boolean;
  /** A line above the item, drawn even while the item is hidden. */
  readonly divider?: boolean;
  readonly selected?: boolean;
  onClick(): void;
}

interface Props {
  readonly id: string;
  readonly items: readonly MenuItem[];
  /** Called when the menu has closed without a choice. */
  readonly onClose?: () => void;
}

function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  if (event.key === "Tab") event.currentTarget.hidePopover(); // the focus moves on from the opener
  const entries = [...event.currentTarget.querySelectorAll<HTMLElement>("button")];
  const current = entries.indexOf(event.target as HTMLElement);
  const next = { ArrowDown: (current + 1) % entries.length, ArrowUp: current - 1, Home: 0, End: -1 }[
    event.key
  ];
  if (next === undefined) return;
  event.preventDefault();
  entries.at(next)?.focus();
}

/** A popover, which buttons open by its id. Escape and a click beside it close it. */
export function DropdownMenu({ id, items, onClose }: Props) {
  const menu = useRef<HTMLDivElement>(null);
  const hasChosen = useRef(false);
  const choose = (item: MenuItem) => {
    hasChosen.current = true;
    menu.current?.hidePopover();
    item.onClick();
  };
  const onToggle = ({ newState }: ToggleEvent) => {
    if (newState === "open") menu.current?.querySelector("button")?.focus();
    else if (!hasChosen.current) onClose?.();
    hasChosen.current = false;
  };
  return (
    <div
      ref={menu}
      id={id}
      popover="auto"
      role="menu"
      className="menu"
      onKeyDown={moveFocus}
      onToggle={onToggle}
    >
      {items.map((item) => (
        <Fragment key={item.label}>
          {item.divider && <hr />}
          {item.visible && (
            <button type="button" role="menuitem" aria-current={item.selected} onClick={() => choose(item)}>
              {item.label}
            </button>
          )}
        </Fragment>
      ))}
    </div>
  );
}
