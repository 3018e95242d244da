/*
 * Shows the active option in a button and lays the list of slotted options over it. Whether the
 * list is open is kept as a class of the wrapper, which setOpen() changes; the choice itself is
 * kept in `data.selected` by the base class. In the open list, keys and mouse only move the focus,
 * and nothing is reported until an option is chosen. Choosing closes the list, gives the focus
 * back to the button and then reports.
 */
import { isNullValue } from "../../../core/values/plainValues";
import { CONTENT_BOX_FRAME } from "../qeltWebComponent";
import { getObservedAttributes, WebCompType } from "../vocabulary";
import { QeltChoice } from "./qeltChoice";

/** A drop-down list that opens with its active option over the button. While it is open, the focus marks an option. */
export class QeltSelect extends QeltChoice {
  static override get observedAttributes(): string[] {
    return getObservedAttributes(["selected", "close", "canvasoffset", "canvasheight", "label"]);
  }

  /** The composed path, unlike the target, also finds the element inside a viewer's shadow root. */
  onWindowClick = (event: MouseEvent): void => {
    if (!event.composedPath().includes(this)) this.setOpen(false);
  };

  protected readonly optionClass = "qelt-select_list-item";
  private readonly wrapper = this.getPart(".qelt-select");
  private readonly button = this.getPart(".qelt-select_button");
  private readonly buttonText = this.getPart(".qelt-select_button-text");
  private readonly list = this.getPart(".qelt-select_list");

  constructor() {
    super(WebCompType.SELECT);
    this.initialData = {
      ...this.data,
      selected: "",
      close: "",
      canvasoffset: "",
      canvasheight: "",
      label: "",
    };
  }

  update(): void {
    const { close, uuid, label } = this.data;
    this.button.ariaLabel = this.list.ariaLabel = label || null;
    this.setActiveItem(this.getSelectedOption());
    this.setOpen(!!close);
    this.data.close = "";
    // The button takes over the identifier once; later values don't replace it.
    if (uuid && isNullValue(this.button.getAttribute("uuid"))) this.button.setAttribute("uuid", uuid);
  }

  setOpen(open: boolean): void {
    this.wrapper.classList.toggle("open", open);
    this.button.ariaExpanded = String(open);
    // Measured at each opening, since the button may have moved in the meantime.
    if (open) this.placeList(this.getSelectedOption());
  }

  override onSlotChange(): void {
    super.onSlotChange();
    // Scripts can focus an option, but Tab passes over it to the next control.
    for (const option of this.getOptions()) option.tabIndex = -1;
    // The base class has marked the options but not filled the button's text; this does.
    this.setActiveItem(this.getSelectedOption());
  }

  override connectedCallback(): void {
    super.connectedCallback();
    this.connections.on(this.button, "click", () => {
      // The list opens first, because a hidden option can't take the focus.
      this.setOpen(true);
      this.mark(this.getSelectedOption() ?? this.getOptions()[0]);
    });
    // The target may also be the list itself or a node inside an option; mark() ignores both.
    this.connections.on(this.list, "mousemove", ({ target }) => this.mark(target as HTMLElement));
    this.reportHover(this.button, this.connections);
    // The stored function is passed, so that disconnectedCallback() can remove the same one.
    window.addEventListener("click", this.onWindowClick);
  }

  override disconnectedCallback(): void {
    super.disconnectedCallback();
    window.removeEventListener("click", this.onWindowClick);
  }

  override getCustomStyles(): string {
    return super.getCustomStyles() + CONTENT_BOX_FRAME;
  }

  protected showActiveItem(option: HTMLElement | undefined): void {
    this.buttonText.textContent = option?.textContent ?? "";
    if (this.wrapper.classList.contains("open")) this.placeList(option);
  }

  protected override choose(option: HTMLElement): void {
    // Closed first, so that the list isn't placed again for the new option and the host hears of
    // the choice when all is done.
    this.close();
    super.choose(option);
  }

  /**
   * In a closed list an arrow key chooses at once. In an open one it moves the mark, and Enter or
   * Space chooses.
   */
  protected override onKeyDown(event: KeyboardEvent): void {
    const marked = this.getOptions().find((option) => option.matches(":focus"));
    if (!this.wrapper.classList.contains("open")) super.onKeyDown(event);
    else if (event.key === "Escape" || event.key === "Tab") {
      if (event.key === "Escape") event.preventDefault(); // tells that something has closed
      this.close();
    } else if (marked && (event.key === "Enter" || event.key === " ")) {
      event.preventDefault(); // this would open the list again
      this.choose(marked);
    } else this.mark(this.takeStep(event, marked ?? this.getSelectedOption()));
  }

  private mark(option: HTMLElement | undefined): void {
    // An option that has the focus already is left alone, so the many mouse moves over it don't
    // scroll the list.
    if (!option || !this.getOptions().includes(option) || option.matches(":focus")) return;
    option.focus({ preventScroll: true });
    option.scrollIntoView({ block: "nearest" });
  }

  /** Tab goes on from the button. */
  private close(): void {
    this.setOpen(false);
    this.button.focus({ preventScroll: true });
  }

  /** Lays the active option, else the first, over the button as far as the list stays inside the canvas area. */
  private placeList(active: HTMLElement | undefined): void {
    const options = this.getOptions();
    const areaHeight = Number(this.data.canvasheight) || window.innerHeight;
    const { y, height } = this.button.getBoundingClientRect();
    const buttonTop = y - (Number(this.data.canvasoffset) || 0);
    // Equal heights make index times height the position of an option. They must be set before the
    // list is measured.
    for (const option of options) option.style.height = `${height}px`;

    const listHeight = this.list.scrollHeight;
    const above = active ? options.indexOf(active) * height : 0;
    // With options of 24 px and the button at 100, the third option gives 48, so the list begins
    // at 52 and that option covers the button.
    let offset = above;
    // With a canvas offset of 40, the same button lies 60 below the top of the area. The fifth
    // option would need 96, so the list stops at the top edge.
    if (listHeight > areaHeight || above > buttonTop) offset = buttonTop;
    else if (listHeight - above > areaHeight - buttonTop) offset = listHeight - (areaHeight - buttonTop);
    this.list.style.top = `${-offset}px`;
    this.list.style.maxHeight = `${areaHeight}px`;
  }
}
