import { Listeners } from "../../../core/listeners";
import { WebCompChangeType } from "../events";
import { getUuid, QeltWebComponent } from "../qeltWebComponent";
import { CLASS_QELT_ACTIVE } from "../vocabulary";
import { takeArrowKey } from "./arrowKeys";

/** What the swatch and the select share: options in a slot, of which `selected` names the active one. */
export abstract class QeltChoice extends QeltWebComponent {
  protected abstract readonly optionClass: string;
  private readonly optionListeners = new Listeners();

  setActiveItem(option: HTMLElement | undefined): void {
    if (!option) return;
    this.data.selected = getUuid(option);
    for (const other of this.getOptions()) other.classList.toggle(CLASS_QELT_ACTIVE, other === option);
  }

  /** Only clicks on options are reported. */
  override onClick(): void {}

  override onSlotChange(): void {
    const selected = this.getSelectedOption();
    this.optionListeners.removeAll();
    for (const option of this.getOptions()) {
      option.classList.add(this.optionClass);
      option.classList.toggle(CLASS_QELT_ACTIVE, option === selected);
      this.optionListeners.on(option, "click", () => this.choose(option));
      this.reportHover(option, this.optionListeners);
    }
  }

  /** Options that were assigned while the element was out of the page are bound here. */
  override connectedCallback(): void {
    super.connectedCallback();
    this.connections.on(this, "keydown", (event) => this.chooseByKey(event));
    this.listenToSlotChanges();
    this.onSlotChange();
  }

  override disconnectedCallback(): void {
    super.disconnectedCallback();
    this.optionListeners.removeAll();
  }

  protected getSelectedOption(): HTMLElement | undefined {
    return this.getOptions().find((option) => option.getAttribute("uuid") === this.data.selected);
  }

  protected choose(option: HTMLElement): void {
    this.setActiveItem(option);
    this.report(WebCompChangeType.SELECT, getUuid(option));
  }

  private chooseByKey(event: KeyboardEvent): void {
    const arrow = takeArrowKey(event);
    if (!arrow) return;
    const options = this.getOptions();
    const index = options.indexOf(this.getSelectedOption() as HTMLElement);
    const option = options[index < 0 ? 0 : index + Math.sign(arrow.x - arrow.y)];
    if (option) this.choose(option);
  }

  protected reportHover(node: HTMLElement, listeners: Listeners): void {
    listeners.on(node, "mouseenter", (event) => this.onEnter(event));
    listeners.on(node, ["mouseleave", "mouseout"], (event) => this.onLeave(event));
  }
}
