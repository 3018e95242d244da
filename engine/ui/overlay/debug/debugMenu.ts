/*
 * Builds the staff panel from an AR section, a download button and one control for each gizmo
 * entry. User input leaves the panel as emitted actions, and whoever connects to them does the
 * work. The panel keeps the current share link for that listener, but does not use it itself.
 */
import type { ShareView } from "../../../api/records/shareView";
import type { Component } from "../../framework/component";
import { Button } from "../../kit/button";
import { NumberField } from "../../kit/inputs/numberField";
import { Dropdown } from "../../kit/menus/dropdown";
import { PanelDropdown } from "../../kit/menus/panelDropdown";
import { DebugMenuItem } from "./debugMenuItem";
import { GIZMO_ENTRIES, type GizmoEntry } from "./gizmoEntries";

/** A panel for the platform's staff, shown and hidden with F2. It only emits what its controls ask for. */
export class DebugMenu extends Dropdown {
  private link: ShareView | undefined;

  constructor() {
    super({ visible: false, css: "debugMenu", changeable: false });
    this.optionList.clearClassList();
    // The section's whole report becomes the data of one outer action. Choosing "Top Right" emits
    // "arDebugmenuState" with the data { action: "position", data: "top_right" }.
    const arSection = new DebugMenuItem().connect((data) => this.emit({ action: "arDebugmenuState", data }));
    const download = new Button({ label: "Download Qelt3 File" }).setAsSingleButton();
    download.sigClick.connect(() => this.emit({ action: "downloadQelt3" }));
    this.add(new PanelDropdown({ button: { label: "AR" }, options: [arSection] })).add(download);
    // The type of the initial value picks the control: a boolean becomes a switch, a number
    // becomes a field.
    for (const entry of GIZMO_ENTRIES)
      this.add(typeof entry.initial === "boolean" ? this.createSwitch(entry) : this.createField(entry));
  }

  updateLink(link: ShareView): void {
    // A shallow copy: replacing a property of the caller's link later has no effect here, but
    // nested objects stay shared.
    this.link = { ...link };
  }

  getLink(): ShareView | undefined {
    return this.link;
  }

  override setConnections(): void {
    super.setConnections();
    // Listens on the document, since a hidden panel could not receive the key that shows it.
    this.connections.on(document, "keydown", ({ key }) => key === "F2" && this.toggleVisible());
  }

  private createSwitch({ label, initial, action }: GizmoEntry): Component {
    // The switch keeps its own state and never reads the gizmo's, so a change made elsewhere does
    // not show in the label.
    let isOn = initial === true;
    const getLabel = () => `${label}: ${isOn ? "ON" : "OFF"}`;
    const button = new Button({ label: getLabel() }).setAsSingleButton();
    button.sigClick.connect(() => {
      // Flipped first, because both the label and the emitted value read it.
      isOn = !isOn;
      button.setLabel(getLabel());
      this.emit({ action, data: isOn });
    });
    return button;
  }

  private createField({ label, initial, action }: GizmoEntry): Component {
    const max = Number.POSITIVE_INFINITY;
    const field = new NumberField({ placeholder: label, value: initial, max, decimals: 3 });
    // Both events report the field's current value, so listeners must accept the same value twice.
    for (const event of ["change", "submit"])
      field.connectTo(() => this.emit({ action, data: field.getValue() }), event);
    return field;
  }
}
