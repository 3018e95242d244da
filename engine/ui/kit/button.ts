/*
 * Builds a button whose content depends on its type: a swatch, an icon, an image, text, an icon
 * with text or a copied canvas. The current content node is kept, so that setIcon and setEditable
 * can alter it in place, while updateButton changes the fields and swaps in a newly built element.
 * For editing, a separate input works beside the label; each change of the input is copied to the
 * label first and then reported. Ordinary clicks are reported only while the label isn't being
 * edited.
 */
import { Component, type ComponentProps } from "../framework/component";
import { Icon } from "../framework/icon";
import { ICON } from "../framework/iconSet";
import { Label } from "../framework/label";
import { createElement } from "../framework/markup";
import { TooltipWrapper } from "../framework/tooltip";
import { BUTTON_STYLE } from "../model/widgets/buttonData";
import { CheckerboardImage } from "./checkerboardImage";
import { Input } from "./inputs/input";

export const BUTTON_TYPES = {
  COLOR: "color",
  ICON: "icon",
  IMAGE: "image",
  TEXT: "text",
  ICON_AND_TEXT: "icon_and_text",
  CANVAS: "canvas",
} as const;
export type BUTTON_TYPES = (typeof BUTTON_TYPES)[keyof typeof BUTTON_TYPES];

export interface ButtonUpdate {
  name?: string;
  buttonType?: BUTTON_TYPES;
  /** Hex digits without "#", an image URL or a canvas, as the type requires. */
  source?: string | HTMLCanvasElement;
  alt?: string;
  icon?: string;
  label?: string;
  /** Whether the label is being edited. */
  editable?: boolean;
}

export interface ButtonProps extends ComponentProps, ButtonUpdate {
  labelIcon?: string;
  /** Adds a drop-down arrow. */
  expandable?: boolean;
  textureButton?: boolean;
}

/**
 * A node can have only one parent, so the button shows a copy and the source stays where it is.
 * The copy is a snapshot: later drawing on the source doesn't appear in the button.
 */
function copyCanvas(source: unknown): HTMLCanvasElement {
  if (!(source instanceof HTMLCanvasElement)) {
    throw new Error("Button with type of 'canvas' must have a HTMLCanvasElement as its source.");
  }
  // The size is set before drawing, because setting the width or height of a canvas clears it.
  const copy = Object.assign(createElement("canvas"), { width: source.width, height: source.height });
  copy.getContext("2d")?.drawImage(source, 0, 0);
  return copy;
}

/**
 * An undefined text is ignored by setValue, so such an input starts without a value.
 */
function createEditInput(text: string | undefined): Input<string> {
  return new Input<string>({ stopPropagation: true }).setValue(text);
}

/** Reports "click_button", "arrow_button", "mouse_over_button", "dblclick", "edit_change" and "edit_submit". */
export class Button extends Component {
  private type: BUTTON_TYPES = BUTTON_TYPES.TEXT;
  private source: ButtonUpdate["source"];
  private alt: string | undefined;
  private icon: string | undefined;
  private label: Label;
  private editInput: Input<string>;
  private editable = false;
  /**
   * The node that content() made last, or null before that and for a type that has no content.
   */
  private contentElement: HTMLElement | null = null;
  private readonly arrow: Icon | undefined;

  constructor(props: ButtonProps = {}) {
    super(props);
    this.source = props.source;
    this.alt = props.alt;
    this.icon = props.icon;
    this.label = new Label({ label: props.label, icon: props.labelIcon });
    this.editInput = createEditInput(props.label);
    if (props.expandable) {
      this.arrow = new Icon({
        icon: ICON.ARROW_DOWN,
        frameless: true,
        hoverable: true,
        css: "button-arrow_icon",
      });
    }
    // An icon without an explicit type gives an icon button, even if a label is passed too;
    // showing both takes ICON_AND_TEXT.
    this.setType(props.buttonType ?? (props.icon ? BUTTON_TYPES.ICON : BUTTON_TYPES.TEXT));
    // No content exists yet, so this sets the state and the classes but doesn't focus;
    // createContent inserts the input later for a text button.
    if (props.editable) this.setEditable(true);
    if (props.textureButton) this.setTextureButton();
  }

  setType(type: BUTTON_TYPES): this {
    // Removing the former class first leaves one "type-" class at a time.
    this.removeClass(`type-${this.type}`);
    this.type = type;
    return this.addClass(`type-${type}`);
  }

  setTextureButton(): this {
    return this.updateButton({ buttonType: BUTTON_TYPES.IMAGE, source: CheckerboardImage });
  }

  /** Gives the button the look of one that stands alone. */
  setAsSingleButton(on = true, style: BUTTON_STYLE = BUTTON_STYLE.LIGHT): this {
    return this.toggleClass("btn-single", on).toggleClass(
      style === BUTTON_STYLE.LIGHT ? "btn-secondary" : "btn-dark",
      on,
    );
  }

  getSource(): ButtonUpdate["source"] {
    return this.source;
  }

  getAlt(): string | undefined {
    return this.alt;
  }

  getIcon(): string | undefined {
    return this.icon;
  }

  setIcon(icon: string): this {
    this.icon = icon;
    // Replaces the whole class attribute of the icon element. With the other types the name is
    // only stored, and a later rebuild uses it if the type shows an icon.
    if (this.type === BUTTON_TYPES.ICON && this.contentElement) this.contentElement.className = icon;
    return this;
  }

  getLabel(): string {
    return this.label.getValue();
  }

  /** Acts only on a text button. */
  setLabel(text: string): this {
    if (this.type === BUTTON_TYPES.TEXT) this.label.setValue(text);
    return this;
  }

  setFocus(focus: boolean): this {
    if (focus) this._element?.focus();
    else this._element?.blur();
    return this;
  }

  /** Applies the entries that aren't empty, and rebuilds the element. */
  updateButton(data: ButtonUpdate): this {
    // An empty string counts as missing here, so { alt: "" } keeps the former text instead of
    // clearing it.
    this.name = data.name || this.name;
    this.source = data.source || this.source;
    this.alt = data.alt || this.alt;
    this.icon = data.icon || this.icon;
    if (data.buttonType) this.setType(data.buttonType);
    if (data.label) {
      // Label and input are replaced together, so that both start from the new text.
      this.editInput.dispose();
      this.label = new Label({ label: data.label });
      this.editInput = createEditInput(data.label);
      // The new input has none of the editing state, so the mode is applied again; without an
      // entry for it, the current mode stays.
      this.setEditable(data.editable ?? this.editable);
    }
    const former = this._element;
    former?.replaceChildren();
    // Before the first element exists, the optional call skips its argument too, so nothing is
    // built and only the fields change.
    former?.replaceWith(this.element(true));
    return this;
  }

  // Editing the label

  isEditable(): boolean {
    return this.editable;
  }

  /**
   * The input takes the given text, or else the label's, before it gains or loses focus. A given
   * text doesn't reach the label here; that happens when the input reports a change.
   */
  setEditable(editable: boolean, text?: string): this {
    this.editable = editable;
    this.editInput.toggleClass("editing_input", editable).setValue(text ?? this.getLabel());
    this.arrow?.toggleClass("button-arrow_editable", editable);
    this.toggleClass("btn-new_editable", editable);
    if (!editable) {
      this.editInput.blur(); // removing a focused input would call its listeners in the middle of the removal
      this.editInput.getElement()?.remove();
    } else if (this.contentElement) {
      // An element can take focus only when it is in the document, so it is appended before the
      // calls to focus and select.
      this.contentElement.append(this.editInput.element());
      this.editInput.focus();
      this.editInput.select();
    }
    return this;
  }

  /**
   * Reads the edit input, not the label. The two can differ after setLabel, which changes only the
   * label.
   */
  getValue(): string | undefined {
    return this.editInput.getValue();
  }

  /**
   * Keeps label and input in step. Setting the input's value this way reports nothing, so the
   * "change" listener that calls this isn't started again.
   */
  setValueAtomic(text: string): void {
    this.label.setValue(text);
    this.editInput.setValue(text);
  }

  selectEditInput(): void {
    this.editInput.select();
  }

  setInvalid(invalid: boolean): this {
    this.editInput.setInvalid(invalid);
    return this;
  }

  // Element

  override content(): HTMLElement {
    this.contentElement = this.createContent();
    return Object.assign(createElement("button", "btn-new", this.contentElement, this.arrow), {
      type: "button",
    });
  }

  override setConnections(): void {
    const { connections, arrow, editInput } = this;
    connections.connect(this.sigClick, () => {
      // Clicks that place the caret in the edit input land on the button as well and must not
      // count as presses.
      if (this.editable) return;
      TooltipWrapper.hideTooltip();
      this.emit({ action: "click_button" });
    });
    connections.connect(this.sigMouseOver, (data) => this.emit({ action: "mouse_over_button", data }));
    // Without `expandable` there is no arrow, and connect receives undefined. Unlike
    // "click_button", this report isn't held back during editing.
    connections.connect(arrow?.sigClick, () => this.isDisabled() || this.emit({ action: "arrow_button" }));
    connections.connect(arrow?.sigMouseOver, (isOver) => this.toggleClass("arrow-button_hover", isOver));
    connections.on(this.element(), "dblclick", (data) => this.emit({ action: "dblclick", data }));
    // The label is updated before the report, so a listener that calls getLabel sees the new text.
    this.listenToPart<string>(editInput, "change", (text) => {
      this.setValueAtomic(text);
      this.emit({ action: "edit_change", data: text });
    });
    this.listenToPart<string>(editInput, "submit", (text) => this.setValueAtomic(text));
    // The end of editing is taken from the blur. Enter and Escape both blur the input, so both
    // lead here, and Escape doesn't bring back the earlier text.
    this.listenToPart(editInput, "blur", () => this.emit({ action: "edit_submit", data: this.getValue() }));
  }

  override disconnectSignals(): void {
    super.disconnectSignals();
    // The input is a component of its own, and outside of editing its element isn't part of the
    // button.
    this.editInput.disconnectSignals();
  }

  override dispose(withListeners = true): void {
    // Read before disposal, which may clear the field.
    const content = this.contentElement;
    super.dispose(withListeners);
    if (this.isDisposed()) content?.remove();
  }

  private createContent(): HTMLElement | null {
    switch (this.type) {
      case BUTTON_TYPES.COLOR: {
        const swatch = createElement("div");
        // A source of "ff0000" gives "#ff0000".
        swatch.style.backgroundColor = `#${this.source}`;
        return swatch;
      }
      case BUTTON_TYPES.ICON:
        return createElement("i", this.icon);
      case BUTTON_TYPES.TEXT:
        // A rebuild has emptied the former element, so the input has to be put back while editing
        // goes on.
        if (this.editable) this.label.element().append(this.editInput.element());
        return this.label.element();
      case BUTTON_TYPES.IMAGE:
        // Properties are assigned in the order written, so the cross-origin mode is in place when
        // the source starts the load.
        return Object.assign(createElement("img"), {
          crossOrigin: "anonymous",
          alt: this.alt ?? "",
          src: this.source ?? "",
        });
      case BUTTON_TYPES.ICON_AND_TEXT:
        return createElement("div", "", createElement("i", this.icon), this.label);
      case BUTTON_TYPES.CANVAS:
        return copyCanvas(this.source);
      default:
        return null;
    }
  }
}
