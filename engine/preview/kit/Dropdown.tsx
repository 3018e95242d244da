/*
 * Draws a list of entries beside a trigger. `Entry` picks the form of each item: a link, a
 * submenu, custom content or a plain row. A submenu is another `Dropdown` inside its item, so
 * menus can nest; its parent item opens it through `show`, whereas a top-level list can also open
 * by its own state. Choosing an entry and clicking outside both end in `setOpen`, which informs
 * `handleToggle` as well.
 */
import {
  type CSSProperties,
  type MouseEventHandler,
  type ReactNode,
  type Ref,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
} from "react";
import { Icon } from "./Icon";
import {
  type DropdownEnumPositionX,
  type DropdownEnumPositionY,
  type DropdownPlacement,
  stylePosition,
} from "./stylePosition";
import { useOnClickOutside } from "./useOnClickOutside";

export const DropdownStyleVariant = { DEFAULT: "default", MENU: "menu" } as const;

export interface DropdownMenuItem {
  /** Unique in its menu. */
  readonly title: string;
  readonly iconSrc?: string;
  readonly color?: string;
  readonly link?: string;
  readonly onClick?: MouseEventHandler;
  readonly onMouseDown?: MouseEventHandler;
  readonly childrenMenu?: readonly DropdownMenuItem[];
  readonly childrenMenuPositionX?: DropdownEnumPositionX;
  readonly childrenMenuPositionY?: DropdownEnumPositionY;
  /**
   * Replaces the whole row, so `title` then serves only as the key. It isn't used for an item with
   * a link or a submenu.
   */
  readonly customRenderer?: (actions: { onCloseDropdown(): void }) => ReactNode;
  readonly disabled?: boolean;
}

export interface DropdownProps {
  /** To the default trigger. */
  readonly ref?: Ref<HTMLButtonElement>;
  readonly menu: readonly DropdownMenuItem[];
  /** In place of the default trigger. */
  readonly children?: ReactNode;
  readonly className?: string;
  /** Shows the list whatever the dropdown's own state is, unless `disabled`. */
  readonly show?: boolean;
  readonly disabled?: boolean;
  /** Sets the dropdown's own state whenever it changes. */
  readonly isVisible?: boolean;
  /**
   * Called with each value that is set, even if it is the same as before, and once on mount with
   * `isVisible`.
   */
  readonly handleToggle?: (isOpen: boolean) => void;
  readonly placement?: DropdownPlacement;
  readonly positionX?: DropdownEnumPositionX;
  readonly positionY?: DropdownEnumPositionY;
  readonly variant?: (typeof DropdownStyleVariant)[keyof typeof DropdownStyleVariant];
  readonly containerStyle?: CSSProperties;
}

interface ItemProps {
  readonly item: DropdownMenuItem;
  readonly ref?: Ref<HTMLDivElement>;
  readonly children?: ReactNode;
  readonly onMouseOver?: () => void;
  onChosen(): void;
}

/**
 * Enter counts only on the item that has the focus, since the key event of a submenu's item also
 * bubbles through the parent item. It triggers a real click, which bubbles on to the link that
 * `Entry` may have put around the item.
 */
function Item({ item, onChosen, children, ...props }: ItemProps) {
  return (
    <div
      {...props}
      role="menuitem"
      tabIndex={item.disabled ? -1 : 0}
      className="dropdown__Item"
      aria-disabled={item.disabled}
      style={{ color: item.color }}
      onMouseDown={item.onMouseDown}
      onKeyDown={({ key, target, currentTarget }) =>
        key === "Enter" && target === currentTarget && currentTarget.click()
      }
      onClick={(event) => {
        item.onClick?.(event);
        onChosen();
      }}
    >
      {item.iconSrc && <img src={item.iconSrc} alt="" />}
      {item.title}
      {children}
    </div>
  );
}

function ItemWithChildren({ item }: Pick<ItemProps, "item">) {
  // "left" puts the submenu at the right edge of the item, and another value 20 pixels left of the
  // item's left edge. `y` becomes a style key, so it has to be the name of a CSS property such as
  // "top".
  const { childrenMenu = [], childrenMenuPositionX: x = "left", childrenMenuPositionY: y = "top" } = item;
  const [isOpen, setIsOpen] = useState(false);
  const element = useRef<HTMLDivElement>(null);
  // The element contains the submenu too, so a click in there isn't outside.
  useOnClickOutside(element, () => setIsOpen(false));
  // Hovering opens the submenu. A click inside it bubbles up to this item, so the toggle closes it
  // after a choice.
  return (
    <Item ref={element} item={item} onMouseOver={() => setIsOpen(true)} onChosen={() => setIsOpen(!isOpen)}>
      <img className="dropdown__Arrow" src="./images/icon-triangle-right.svg" alt="" />
      <div style={{ position: "absolute", left: x === "left" ? "100%" : -20, [y]: 0 }}>
        <Dropdown menu={childrenMenu} show={isOpen} positionX={x} positionY={y}>
          {"\u00a0"}
        </Dropdown>
      </div>
    </Item>
  );
}

function Entry({ item, onChosen }: ItemProps) {
  const plain = <Item item={item} onChosen={onChosen} />;
  // Checked first: an item that has both a link and a submenu is shown as a link.
  if (item.link) {
    return (
      <a href={item.link} target="_blank" rel="noreferrer">
        {plain}
      </a>
    );
  }
  if (item.childrenMenu) return <ItemWithChildren item={item} />;
  return item.customRenderer ? (
    <div data-disabled={item.disabled}>{item.customRenderer({ onCloseDropdown: onChosen })}</div>
  ) : (
    plain
  );
}

export function Dropdown({
  ref,
  menu,
  children,
  className = "",
  isVisible = false,
  handleToggle,
  ...options
}: DropdownProps) {
  const {
    placement = "right",
    positionX = "left",
    positionY = "top",
    variant = DropdownStyleVariant.DEFAULT,
  } = options;
  const [isOpen, setIsOpen] = useState(false);
  // State instead of a ref, because the element is null in the first render and setting it causes
  // the render in which `stylePosition` receives it.
  const [wrapper, setWrapper] = useState<HTMLDivElement | null>(null);
  const list = useRef<HTMLDivElement>(null);
  const setOpen = (open: boolean) => {
    handleToggle?.(open);
    setIsOpen(open);
  };
  // Sees the latest `handleToggle` without being a dependency. Otherwise a callback written inline
  // by the parent would run the effect after each render and reset the list to `isVisible`.
  const onVisibleChange = useEffectEvent(setOpen);
  useEffect(() => onVisibleChange(isVisible), [isVisible]);
  useOnClickOutside(list, () => setOpen(false));
  // Comes after the hooks, which must run in every render, as a menu can be empty in one and
  // filled in the next.
  if (menu.length === 0) return null;

  return (
    <div ref={setWrapper} className={`qelt-kit__dropdown ${className}`}>
      {children ?? (
        <button
          ref={ref}
          type="button"
          aria-label="More"
          className="dropdown__ButtonDropdown"
          onClick={(event) => {
            // Keeps a clickable element around the dropdown from reacting to the same click.
            event.stopPropagation();
            setOpen(true);
          }}
        >
          <Icon name="TEMP-Vertical_Ellipsis" />
        </button>
      )}
      {(isOpen || (options.show && !options.disabled)) && (
        <div style={options.containerStyle}>
          <div
            ref={list}
            role="menu"
            className="dropdown__List"
            data-variant={variant}
            style={stylePosition(positionX, positionY, placement, wrapper)}
          >
            {menu.map((item) => (
              <Entry key={`menuItem_${item.title}`} item={item} onChosen={() => setOpen(false)} />
            ))}
          </div>
        </div>
      )}
    </div>
  );
}
