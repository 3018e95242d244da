/*
 * Builds a reusable dialog on top of a dropdown: its option list holds the message and a row with
 * two buttons. Owners set text, button name and action, then call showContent. Both buttons close
 * the dialog, and the action button then runs whatever action is set at that time.
 */
import { Container } from "../framework/container";
import { Label } from "../framework/label";
import { Button } from "../kit/button";
import { Dropdown } from "../kit/menus/dropdown";

/** A centred message with a cancel and an action button. Escape and a click outside close it too. */
export class InfoPopup extends Dropdown {
  private readonly message = new Label({ label: "General message" });
  private readonly actionButton = new Button({ label: "Open", css: "btn-action" });
  /**
   * While it is null, the action button just closes the dialog.
   */
  private action: (() => void) | null = null;

  constructor() {
    super({ css: "popup_wrapper", visible: false, allowClosing: true, changeable: false });
    const cancelButton = new Button({ label: "Cancel" });
    const buttons = new Container({ css: "buttons", options: [cancelButton, this.actionButton] });
    this.optionList.addClass(["popup", "center_popup", "info_popup"]).setAttribute("role", "alertdialog");
    this.setOptions([this.message, buttons]);
    cancelButton.sigClick.connect(() => this.showContent(false));
    this.actionButton.sigClick.connect(() => {
      // Closes first, so a dialog that the action opens again stays open.
      this.showContent(false);
      this.action?.();
    });
  }

  setMessage(text: string): void {
    this.message.setValue(text);
  }

  setActionName(name: string): void {
    this.actionButton.setLabel(name);
  }

  setAction(action: () => void): void {
    this.action = action;
  }

  hideActionButton(): void {
    this.actionButton.setVisible(false);
  }

  override showContent(open: boolean): void {
    super.showContent(open);
    // Opening the list is not enough: the component starts out invisible, so its own visibility
    // has to follow.
    this.setVisible(open);
  }
}
