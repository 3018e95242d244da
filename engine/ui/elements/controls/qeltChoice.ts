import { Listeners } from "../../../core/listeners";
import { WebCompChangeType } from "../events";
import { getUuid, QeltWebComponent } from "../qeltWebComponent";
import { CLASS_QELT_ACTIVE } from "../vocabulary";
import { takeArrowKey } from "./arrowKeys";

function markActive(option: HTMLElement, isActive: boolean): void {
  option.classList.toggle(CLASS_QELT_ACTIVE, isActive);
  option.ariaSelected = String(isActive);
}

/** What the swatch and the select share: options in a slot, of which `selected` names the active one. */
export abstract class QeltChoice extends QeltWebComponent {
  protected abstract readonly optionClass: string;
  private readonly optionListeners = new Listeners();

  /** Without an option nothing is marked. */
  setActiveItem(option: HTMLElement | undefined): void {
    if (option) this.data.selected = getUuid(option);
    for (const other of this.getOptions()) markActive(other, other === option);
    this.showActiveItem(option);
  }

  /** Only clicks on options are reported. */
  override onClick(): void {}

  override onSlotChange(): void {
    const selected = this.getSelectedOption();
    this.optionListeners.removeAll();
    for (const option of this.getOptions()) {
      option.classList.add(this.optionClass);
      option.role = "option";
      markActive(option, option === selected);
      this.optionListeners.on(option, "click", () => this.choose(option));
      this.reportHover(option, this.optionListeners);
    }
  }

  /** Options that were assigned while the element was out of the page are bound here. */
  override connectedCallback(): void {
    super.connectedCallback();
    this.connections.on(this, "keydown", (event) => this.onKeyDown(event));
    this.listenToSlotChanges();
    this.onSlotChange();
  }

  override disconnectedCallback(): void {
    super.disconnectedCallback();
    this.optionListeners.removeAll();
  }

  protected abstract showActiveItem(option: HTMLElement | undefined): void;

  protected getSelectedOption(): HTMLElement | undefined {
    return this.getOptions().find((option) => option.getAttribute("uuid") === this.data.selected);
  }

  protected choose(option: HTMLElement): void {
    this.setActiveItem(option);
    this.report(WebCompChangeType.SELECT, getUuid(option));
  }

  protected onKeyDown(event: KeyboardEvent): void {
    const option = this.takeStep(event, this.getSelectedOption());
    if (option) this.choose(option);
  }

  /** The option that an arrow key leads to from another one. */
  protected takeStep(event: KeyboardEvent, from: HTMLElement | undefined): HTMLElement | undefined {
    const arrow = takeArrowKey(event);
    if (!arrow) return undefined;
    const options = this.getOptions();
    return options[from ? options.indexOf(from) + Math.sign(arrow.x - arrow.y) : 0];
  }

  protected reportHover(node: HTMLElement, listeners: Listeners): void {
    listeners.on(node, "mouseenter", (event) => this.onEnter(event));
    listeners.on(node, ["mouseleave", "mouseout"], (event) => this.onLeave(event));
  }
}
