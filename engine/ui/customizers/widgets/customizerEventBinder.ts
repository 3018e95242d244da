/*
 * Listens to the change events of a popup and turns them into changes of the scene. Each event is
 * traced back to its element and its widget by id; a switcher then sends a new configuration state
 * to the library, while other bound elements write to their variable. The same event also goes to
 * the painter, which handles hover and focus colours. Choices in switchers are logged when there
 * is a logger. Input is ignored in edit mode, and values that merely repeat what the variable
 * holds are dropped, so that an update of the panel doesn't start another one.
 */
import { Signal } from "../../../core/signal";
import { sanitizeNumericExpressionInput } from "../../../core/values/numericInput";
import type { ObjectOrSelection } from "../../../interactions/objectLists";
import type { AnalyticsLogger } from "../../../interactions/runtime/viewerServices";
import type { SceneLibrary } from "../../../library/sceneLibrary";
import type { ObjectSwitcher } from "../../../scene/groups/objectSwitcher";
import type { WebCompChange } from "../../elements/events";
import type { UserInterface } from "../../model/userInterface";
import type { WidgetSettings } from "../../model/widgetSettings";
import type { Customizer } from "../../model/widgets/customizer";
import { InputFieldData } from "../../model/widgets/inputFieldData";
import { MaterialSwitcherData } from "../../model/widgets/materialSwitcherData";
import { ObjectSwitcherData } from "../../model/widgets/objectSwitcherData";
import type { WebComp } from "../../panels/webComp";
import type { WebCompPopup } from "../../panels/webCompPopup";
import { CUSTOMIZER_MODE } from "../customizerMode";
import { findCustomizerItem, getUuidPart } from "./customizerItems";
import { HoverPainter } from "./hoverPainter";
import { getSwitchedObjects, type SwitcherOption } from "./switcherChoices";
import { getBoundVariable, getVariableInput, showsText } from "./variableValues";

/**
 * Called anew for each entry, so the logger may appear or go away after the binder is created.
 */
export type LoggerGetter = () => AnalyticsLogger | null | undefined;

/**
 * Switchers, variants, objects and materials are all named in this form in a configuration state.
 */
const refer = (item: SwitcherOption) => ({ name: item.getName(), databaseId: item.getDatabaseId() });

/** Applies what the user does with widgets to the scene: variables, variants and materials. */
export class CustomizerEventBinder {
  /** The size of a popup's content may have changed. */
  readonly sigRequestPositionUpdate = new Signal<{ customizer: Customizer; floatingUi: WebCompPopup }>();
  /**
   * One painter serves all popups that are bound here, so its record of hovered widgets spans
   * them.
   */
  readonly painter = new HoverPainter();

  constructor(
    private readonly library: SceneLibrary,
    private readonly getOperationMode: () => CUSTOMIZER_MODE,
    private readonly getLogger?: LoggerGetter,
  ) {}

  /** Lasts until the popup is disposed. */
  bind(customizer: Customizer, popup: WebCompPopup): void {
    // A material switcher's widget id such as `a1_b2` is cut down to `a1`, the id of its element.
    // The customizer itself is searched too, because events may come from the popup.
    const findElement = (self = "") => {
      const id = getUuidPart(self, 0);
      return customizer.findChildAndThis((each) => each.getDatabaseId() === id);
    };
    // The element is found by the first part of the id, but the widget by the whole id. An event
    // of an unknown element is dropped. An `UPDATE` is still reported when the widget isn't found,
    // and always after the event has been handled.
    popup.connectTo<WebCompChange>((event) => {
      const element = findElement(event.self);
      if (!element) return;
      const widget = findCustomizerItem(popup, event.self ?? "");
      if (widget) this.onWidgetEvent(widget, element, event);
      if (event.type === "UPDATE") this.sigRequestPositionUpdate.emit({ customizer, floatingUi: popup });
    }, "change");
    this.painter.followFocus(popup, findElement);
  }

  onBackgroundHover(widget: WebComp, settings: WidgetSettings, event: WebCompChange): void {
    this.painter.onBackgroundHover(widget, settings, event);
  }

  onFontHover(widget: WebComp, settings: WidgetSettings, event: WebCompChange): void {
    this.painter.onFontHover(widget, settings, event);
  }

  /**
   * Writes to the variable when the event is a `VALUE`, the input can be used and it says
   * something new. Other events, such as hovering, arrive here as well and end at the first check.
   */
  onInput(element: UserInterface, { type, data }: WebCompChange): void {
    const variable = getBoundVariable(element);
    if (!variable || type !== "VALUE" || this.getOperationMode() === CUSTOMIZER_MODE.EDIT) return;
    const input = getVariableInput(element, data);
    // A number field echoes every value that it is given, and any field its text when it is left. Writing that back would
    // rebuild the panel for ever, or replace a formula.
    const isEcho =
      input === variable.input ||
      (typeof variable.value === "number" && input === sanitizeNumericExpressionInput(variable.value)) ||
      (element instanceof InputFieldData && showsText(element, variable, data));
    // A variable with the formula 2 + 3 has the value 5. When the field echoes 5, that equals the
    // sanitised value, so the formula stays; an entry of 6 replaces it.
    if (input !== null && !isEcho) variable.input = input;
  }

  /**
   * The event's data is the id of the chosen variant. Without a switcher, or with an id that isn't
   * found in it, neither the scene nor the log changes.
   */
  onObjectSwitcherChange(element: ObjectSwitcherData, { type, data }: WebCompChange): void {
    const switcher = element.getReferenceObject() as ObjectSwitcher | null;
    // False for other events and empty when nothing is found; the next line handles both.
    const child = type === "SELECT" && switcher?.findChildAndThis(({ databaseId }) => databaseId === data);
    if (!switcher || !child) return;
    this.library.setCurrentConfigurationState({
      osChanges: [{ object: refer(switcher), active: refer(child) }],
      msChanges: [],
    });
    this.logChoice(element, { variant: switcher.getName(), active_object: child.getName() });
  }

  /**
   * One choice may change many objects, and they all go into a single state change. If two of
   * three switched objects have the chosen material in their lists, the state gets two entries and
   * the third object keeps its material.
   */
  onMaterialSwitcherChange(element: MaterialSwitcherData, { type, data }: WebCompChange): void {
    const reference = element.getReferenceObject() as ObjectOrSelection | null;
    if (!reference || type !== "SELECT") return;
    const msChanges = getSwitchedObjects(element).flatMap((object) => {
      // Both lists may hold the chosen material, and a list may have empty entries, hence the
      // `each?.` below.
      const materials = [...object.getMaterialList(), ...object.getTemporaryMaterialList()];
      const material = materials.find((each) => each?.databaseId === data);
      return material ? [{ object: refer(object), active: refer(material) }] : [];
    });
    // Also makes sure that the first entry, which is read for the log, exists.
    if (msChanges.length === 0) return;
    this.library.setCurrentConfigurationState({ osChanges: [], msChanges });
    // All entries were matched by the same material id, so the first one can name the material for
    // all of them.
    this.logChoice(element, { object: reference.getName(), active_material: msChanges[0].active.name });
  }

  /**
   * Switchers are handled first, then every event that gets this far goes to the painter and to
   * `onInput`, which sort out by themselves what concerns them.
   */
  private onWidgetEvent(widget: WebComp, element: UserInterface, event: WebCompChange): void {
    if (element instanceof ObjectSwitcherData) this.onObjectSwitcherChange(element, event);
    else if (element instanceof MaterialSwitcherData) {
      // Here the event names the swatch widget itself rather than one of its options. Returning
      // also skips the painting and the input.
      if (element.settings.isSwatch() && event.data === event.self) return;
      this.onMaterialSwitcherChange(element, event);
    }
    this.painter.onWidgetEvent(widget, element, event);
    this.onInput(element, event);
  }

  private logChoice(element: UserInterface, data: Record<string, string>): void {
    this.getLogger?.()?.logEvent([
      "ui_element_click",
      { element_name: element.getName(), type: element.type, data },
    ]);
  }
}
