/*
 * Turns a tab list into a switch that can also be undecided. The undecided state has no field of
 * its own: it is the class "uncertain" on the component, which getValue checks before it asks the
 * base class. Choosing a tab or setting a different tab's name takes the class away again.
 */
import type { Component } from "../framework/component";
import { createElement } from "../framework/markup";
import { Tab, type TabProps } from "./tab";

export interface ActionTabProps extends TabProps {
  version?: "switch" | "binary-switch";
  addWideSpacing?: boolean;
}

const VERSION_CLASSES = { switch: "actionTab_switch", "binary-switch": "actionTab_switch-binary" };

/** A switch of tabs. With `allowInactiveList` it starts uncertain, which means that it has no value. */
export class ActionTab extends Tab {
  constructor(props: ActionTabProps = {}) {
    super(props);
    this.tabList.addClass("actionTab").addClass(props.version && VERSION_CLASSES[props.version]);
    this.tabList.toggleClass("wide_spacing", !!props.addWideSpacing).addCssToItems("actionTab-item");
    this.label?.addClass("actionTab_label");
    this.addClass(["actionTab_wrapper", "-row"]).toggleClass("align-center", !!this.label);
    this.setUncertain(!!props.allowInactiveList);
  }

  override getValue(): string | null | undefined {
    return this.containsClass("uncertain") ? null : super.getValue();
  }

  override setValue(name: string): this {
    if (this.getActiveItem()?.name === name) return this;
    super.setValue(name);
    return this.setUncertain(false);
  }

  setUncertain(uncertain: boolean): this {
    return this.toggleClass("uncertain", uncertain);
  }

  override content(): HTMLElement {
    return createElement("div", "", this.label, this.tabList, this.buttons);
  }

  protected override choose(tab: Component): void {
    // Cleared before the base class acts, so that code which runs during its call and reads
    // getValue no longer gets the null of the uncertain state.
    this.setUncertain(false);
    super.choose(tab);
  }
}
