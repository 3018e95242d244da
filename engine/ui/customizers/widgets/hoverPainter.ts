import type { WebCompChange } from "../../elements/events";
import { getUuid } from "../../elements/qeltWebComponent";
import type { UserInterface } from "../../model/userInterface";
import { MIXIN_TYPE } from "../../model/vocabulary";
import type { WidgetSettings } from "../../model/widgetSettings";
import { MaterialSwitcherData } from "../../model/widgets/materialSwitcherData";
import { ObjectSwitcherData, ObjectSwitcherDataSettings } from "../../model/widgets/objectSwitcherData";
import type { WebComp } from "../../panels/webComp";
import type { WebCompPopup } from "../../panels/webCompPopup";
import {
  applyBackgroundStyle,
  applyFontColorStyle,
  type BackgroundSettings,
  type FontStyleSettings,
  paintFocusBackground,
  paintHoverBackground,
  paintHoverFontColor,
} from "../styling/stylePasses";
import { styleUniqueTargets } from "../styling/styleTargets";
import { findCustomizerItem } from "./customizerItems";
import type { SwitcherElement } from "./switcherWidgets";

const LIST_OPTION = ".qelt-select_list-item";

const hasBackground = (settings: WidgetSettings): settings is BackgroundSettings =>
  MIXIN_TYPE.BACKGROUND in settings;
const hasFont = (settings: WidgetSettings): settings is FontStyleSettings => MIXIN_TYPE.FONT in settings;

/** Gives widgets and their options the colours that the project has for hovering and focus. */
export class HoverPainter {
  /** Whether a finger was used last: browsers report that it enters as a mouse would, but not that it is gone. */
  isTouched = false;
  /** What paints the widgets that are hovered, which may lie in one another. */
  private readonly paints = new Map<WebComp, () => void>();

  /** Paints the focused option of an open list as hovered. The pointer moves the focus along, and leaves it there. */
  followFocus(popup: WebCompPopup, findElement: (self?: string) => UserInterface | null): void {
    const paintFocus = (type: "MOUSE_ENTER" | "MOUSE_LEAVE", { target }: FocusEvent) => {
      const option = target as HTMLElement;
      if (!option.matches(LIST_OPTION)) return;
      const self = getUuid(option.parentElement);
      const element = findElement(self);
      const widget = findCustomizerItem(popup, self ?? "");
      if (element && widget) this.paintHover(widget, element, { type, self, data: getUuid(option) });
    };
    popup.element().addEventListener("focusin", (event) => paintFocus("MOUSE_ENTER", event));
    popup.element().addEventListener("focusout", (event) => paintFocus("MOUSE_LEAVE", event));
  }

  /** While the focus marks an option, only that one is painted. */
  onWidgetEvent(widget: WebComp, element: UserInterface, event: WebCompChange): void {
    const hasMarkedOption = widget.element().querySelector(`:scope > ${LIST_OPTION}:focus`) !== null;
    if (!hasMarkedOption) this.paintHover(widget, element, event);
  }

  /** A rebuild gives every widget its plain colours, and a pointer that rests on one doesn't enter it again. */
  repaint(): void {
    if (this.isTouched) this.paints.clear();
    for (const [widget, paint] of this.paints) {
      if (widget.getElement()?.isConnected) paint();
      else this.paints.delete(widget);
    }
  }

  onBackgroundHover(widget: WebComp, settings: WidgetSettings, { type, data, self }: WebCompChange): void {
    if (!hasBackground(settings)) return;
    const activeItems = [data, self];
    if (type === "FOCUS" || type === "BLUR") widget.setFocused(type === "FOCUS");
    if (type === "FOCUS")
      applyBackgroundStyle(widget, settings, { activeItems, callback: paintFocusBackground(settings) });
    if (widget.isFocused()) return;
    const callback = paintHoverBackground(settings, data);
    if (type === "MOUSE_ENTER") applyBackgroundStyle(widget, settings, { activeItems, callback });
    if (type === "MOUSE_LEAVE" || type === "BLUR") {
      const isVariants = settings instanceof ObjectSwitcherDataSettings;
      applyBackgroundStyle(widget, settings, isVariants ? { activeItems: [], callback } : undefined);
    }
  }

  onFontHover(widget: WebComp, settings: WidgetSettings, { type, data }: WebCompChange): void {
    if (!hasFont(settings)) return;
    if (type === "MOUSE_LEAVE") applyFontColorStyle(widget, settings);
    if (type === "MOUSE_ENTER")
      applyFontColorStyle(widget, settings, {
        activeItems: [data],
        callback: paintHoverFontColor(settings, data),
      });
  }

  private onArrowHover(widget: WebComp, { settings }: SwitcherElement, { type }: WebCompChange): void {
    if (type === "MOUSE_ENTER") styleUniqueTargets(widget, { stroke: settings.fontHoverColor });
    if (type === "MOUSE_LEAVE") styleUniqueTargets(widget, { stroke: settings.fontColor });
  }

  private paintHover(widget: WebComp, element: UserInterface, event: WebCompChange): void {
    if (event.type === "MOUSE_ENTER" && this.isTouched) return;
    const paint = () => this.paint(widget, element, event);
    if (event.type === "MOUSE_ENTER") this.paints.set(widget, paint);
    if (event.type === "MOUSE_LEAVE") this.paints.delete(widget);
    paint();
  }

  private paint(widget: WebComp, element: UserInterface, event: WebCompChange): void {
    if (element instanceof ObjectSwitcherData || element instanceof MaterialSwitcherData)
      this.onArrowHover(widget, element, event);
    this.onBackgroundHover(widget, element.settings, event);
    this.onFontHover(widget, element.settings, event);
  }
}
