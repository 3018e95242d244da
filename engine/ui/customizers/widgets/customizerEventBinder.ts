import { Signal } from "../../../core/signal";
import { sanitizeNumericExpressionInput } from "../../../core/values/numericInput";
import type { ObjectOrSelection } from "../../../interactions/objectLists";
import type { AnalyticsLogger } from "../../../interactions/runtime/viewerServices";
import type { SceneLibrary } from "../../../library/sceneLibrary";
import type { ObjectSwitcher } from "../../../scene/groups/objectSwitcher";
import type { WebCompChange } from "../../elements/events";
import { getUuid } from "../../elements/qeltWebComponent";
import type { UserInterface } from "../../model/userInterface";
import { MIXIN_TYPE } from "../../model/vocabulary";
import type { WidgetSettings } from "../../model/widgetSettings";
import type { Customizer } from "../../model/widgets/customizer";
import { MaterialSwitcherData } from "../../model/widgets/materialSwitcherData";
import { ObjectSwitcherData, ObjectSwitcherDataSettings } from "../../model/widgets/objectSwitcherData";
import type { WebComp } from "../../panels/webComp";
import type { WebCompPopup } from "../../panels/webCompPopup";
import { CUSTOMIZER_MODE } from "../customizerMode";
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
import { findCustomizerItem, getUuidPart } from "./customizerItems";
import { getSwitchedObjects, type SwitcherOption } from "./switcherChoices";
import type { SwitcherElement } from "./switcherWidgets";
import { getBoundVariable, getVariableInput } from "./variableValues";

const LIST_OPTION = ".qelt-select_list-item";

export type LoggerGetter = () => AnalyticsLogger | null | undefined;

const hasBackground = (settings: WidgetSettings): settings is BackgroundSettings =>
  MIXIN_TYPE.BACKGROUND in settings;
const hasFont = (settings: WidgetSettings): settings is FontStyleSettings => MIXIN_TYPE.FONT in settings;

const refer = (item: SwitcherOption) => ({ name: item.getName(), databaseId: item.getDatabaseId() });

/** Reacts to what the user does with widgets: hover and focus colours, variables, variants and materials. */
export class CustomizerEventBinder {
  /** The size of a popup's content may have changed. */
  readonly sigRequestPositionUpdate = new Signal<{ customizer: Customizer; floatingUi: WebCompPopup }>();
  /** Whether a finger was used last: browsers report that it enters as a mouse would, but not that it is gone. */
  isTouched = false;
  /** What paints the widgets that are hovered, which may lie in one another. */
  private readonly hoverPaints = new Map<WebComp, () => void>();

  constructor(
    private readonly library: SceneLibrary,
    private readonly getOperationMode: () => CUSTOMIZER_MODE,
    private readonly getLogger?: LoggerGetter,
  ) {}

  /** Lasts until the popup is disposed. */
  bind(customizer: Customizer, popup: WebCompPopup): void {
    const findElement = (self = "") => {
      const id = getUuidPart(self, 0);
      return customizer.findChildAndThis((each) => each.getDatabaseId() === id);
    };
    popup.connectTo<WebCompChange>((event) => {
      const element = findElement(event.self);
      if (!element) return;
      const widget = findCustomizerItem(popup, event.self ?? "");
      if (widget) this.onWidgetEvent(widget, element, event);
      if (event.type === "UPDATE") this.sigRequestPositionUpdate.emit({ customizer, floatingUi: popup });
    }, "change");

    // In an open list the focus marks one option. The pointer takes it along, and leaves it behind for the keyboard.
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

  /** A rebuild gives every widget its plain colours, and a pointer that rests on one doesn't enter it again. */
  repaintHover(): void {
    if (this.isTouched) this.hoverPaints.clear();
    for (const [widget, paint] of this.hoverPaints) {
      if (widget.getElement()?.isConnected) paint();
      else this.hoverPaints.delete(widget);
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

  onInput(element: UserInterface, { type, data }: WebCompChange): void {
    const variable = getBoundVariable(element);
    if (!variable || type !== "VALUE" || this.getOperationMode() === CUSTOMIZER_MODE.EDIT) return;
    const input = getVariableInput(element, data);
    // A number field echoes every value that it is given. Writing that back would rebuild the panel for ever.
    const isEcho =
      input === variable.input ||
      (typeof variable.value === "number" && input === sanitizeNumericExpressionInput(variable.value));
    if (input !== null && !isEcho) variable.input = input;
  }

  onObjectSwitcherChange(element: ObjectSwitcherData, { type, data }: WebCompChange): void {
    const switcher = element.getReferenceObject() as ObjectSwitcher | null;
    const child = type === "SELECT" && switcher?.findChildAndThis(({ databaseId }) => databaseId === data);
    if (!switcher || !child) return;
    this.library.setCurrentConfigurationState({
      osChanges: [{ object: refer(switcher), active: refer(child) }],
      msChanges: [],
    });
    this.logChoice(element, { variant: switcher.getName(), active_object: child.getName() });
  }

  onMaterialSwitcherChange(element: MaterialSwitcherData, { type, data }: WebCompChange): void {
    const reference = element.getReferenceObject() as ObjectOrSelection | null;
    if (!reference || type !== "SELECT") return;
    const msChanges = getSwitchedObjects(element).flatMap((object) => {
      const materials = [...object.getMaterialList(), ...object.getTemporaryMaterialList()];
      const material = materials.find((each) => each?.databaseId === data);
      return material ? [{ object: refer(object), active: refer(material) }] : [];
    });
    if (msChanges.length === 0) return;
    this.library.setCurrentConfigurationState({ osChanges: [], msChanges });
    this.logChoice(element, { object: reference.getName(), active_material: msChanges[0].active.name });
  }

  private onWidgetEvent(widget: WebComp, element: UserInterface, event: WebCompChange): void {
    if (element instanceof ObjectSwitcherData) this.onObjectSwitcherChange(element, event);
    else if (element instanceof MaterialSwitcherData) {
      if (element.settings.isSwatch() && event.data === event.self) return;
      this.onMaterialSwitcherChange(element, event);
    }
    const hasMarkedOption = widget.element().querySelector(`:scope > ${LIST_OPTION}:focus`) !== null;
    if (!hasMarkedOption) this.paintHover(widget, element, event);
    this.onInput(element, event);
  }

  private paintHover(widget: WebComp, element: UserInterface, event: WebCompChange): void {
    if (event.type === "MOUSE_ENTER" && this.isTouched) return;
    const paint = () => this.paint(widget, element, event);
    if (event.type === "MOUSE_ENTER") this.hoverPaints.set(widget, paint);
    if (event.type === "MOUSE_LEAVE") this.hoverPaints.delete(widget);
    paint();
  }

  private paint(widget: WebComp, element: UserInterface, event: WebCompChange): void {
    if (element instanceof ObjectSwitcherData || element instanceof MaterialSwitcherData)
      this.onArrowHover(widget, element, event);
    this.onBackgroundHover(widget, element.settings, event);
    this.onFontHover(widget, element.settings, event);
  }

  private onArrowHover(widget: WebComp, { settings }: SwitcherElement, { type }: WebCompChange): void {
    if (type === "MOUSE_ENTER") styleUniqueTargets(widget, { stroke: settings.fontHoverColor });
    if (type === "MOUSE_LEAVE") styleUniqueTargets(widget, { stroke: settings.fontColor });
  }

  private logChoice(element: UserInterface, data: Record<string, string>): void {
    this.getLogger?.()?.logEvent([
      "ui_element_click",
      { element_name: element.getName(), type: element.type, data },
    ]);
  }
}
