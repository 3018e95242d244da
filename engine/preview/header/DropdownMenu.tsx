import { type KeyboardEvent, useRef } from "react";

export interface MenuItem {
  /** Unique in its menu. */
  readonly label: string;
  readonly visible: boolean;
  onClick(): void;
}

function moveFocus(event: KeyboardEvent<HTMLElement>): void {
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
export function DropdownMenu({ id, items }: { readonly id: string; readonly items: readonly MenuItem[] }) {
  const menu = useRef<HTMLDivElement>(null);
  const choose = (item: MenuItem) => {
    menu.current?.hidePopover();
    item.onClick();
  };
  return (
    <div
      ref={menu}
      id={id}
      popover="auto"
      role="menu"
      className="menu"
      onKeyDown={moveFocus}
      onToggle={({ newState }) => newState === "open" && menu.current?.querySelector("button")?.focus()}
    >
      {items
        .filter(({ visible }) => visible)
        .map((item) => (
          <button key={item.label} type="button" role="menuitem" onClick={() => choose(item)}>
            {item.label}
          </button>
        ))}
    </div>
  );
}
