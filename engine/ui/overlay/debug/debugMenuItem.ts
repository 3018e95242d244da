/*
 * Lays out the AR controls of the debug menu and turns their various events into one kind of
 * report, an action name with optional data. Labels and values come from two tables: the keys are
 * shown to the user, the values travel in the report. The component changes nothing in the AR
 * interface; its owner passes the reports on.
 */
import { Alignment } from "../../../core/enums";
import { FILE_FORMATS_IMAGE } from "../../../core/files/fileTypes";
import { Language } from "../../../core/messages/languages";
import { Component } from "../../framework/component";
import { createElement } from "../../framework/markup";
import { ActionTab } from "../../kit/actionTab";
import { Button } from "../../kit/button";
import { NumberInput } from "../../kit/inputs/numberInput";
import { createUpload } from "../../kit/inputs/upload";
import { Select, type SelectChoice } from "../../kit/menus/select";
import { TextRow } from "../../kit/textRow";

/**
 * The value becomes the name of the tab's button, and that name is what the "selected" event
 * delivers: a click on "Top Right" reports Alignment.TOP_RIGHT.
 */
const POSITIONS = {
  "Top Left": Alignment.TOP_LEFT,
  "Top Right": Alignment.TOP_RIGHT,
  "Bottom Right": Alignment.BOTTOM_RIGHT,
};

/**
 * Listed in the order in which the options appear. The values are the engine's language constants;
 * the conversion to an ISO code happens where the report is handled.
 */
const LANGUAGES = {
  Auto: Language.AUTO,
  English: Language.ENGLISH,
  French: Language.FRENCH,
  German: Language.GERMAN,
  Hebrew: Language.HEBREW,
  Italian: Language.ITALIAN,
  Japanese: Language.JAPANESE,
  Lithuanian: Language.LITHUANIAN,
  Portugese: Language.PORTUGUESE,
  Russian: Language.RUSSIAN,
  Spanish: Language.SPANISH,
};

const createButton = (label: string) => new Button({ label }).setAsSingleButton();

/** The AR section of the debug menu. */
export class DebugMenuItem extends Component {
  private readonly position = new ActionTab({
    options: Object.entries(POSITIONS).map(([label, name]) => new Button({ label, name })),
    allowInactiveList: true,
  });
  /**
   * The range is 0 to 250 and the field starts at 20. This start value is not reported until the
   * field is updated.
   */
  private readonly padding = new NumberInput({ label: "padding", min: 0, max: 250, value: 20 });
  private readonly uploadButton = createButton("Upload AR Button");
  private readonly copyButton = createButton("Copy AR link");
  private readonly unsupportedButton = createButton("Trigger Unsupported AR");
  private readonly language = new Select({
    label: "Language",
    fixedWidth: 112,
    disableDynamicWidth: true,
    options: Object.entries(LANGUAGES).map(([label, name]) => new TextRow({ label, name })),
  });
  private readonly upload = createUpload(FILE_FORMATS_IMAGE);

  constructor() {
    super({ css: "debugMenu-item" });
    // The browser's own file input stays out of sight. The styled upload button stands in for it
    // and forwards its click.
    this.upload.uploadInput.hidden = true;
  }

  override content(): HTMLElement {
    const row = [this.uploadButton, this.copyButton, this.unsupportedButton, this.language];
    const { position, padding, upload } = this;
    return createElement(
      "div",
      "",
      position,
      padding,
      createElement("div", "justify-between", ...row),
      upload.uploadInput,
    );
  }

  /**
   * Connects the controls to the reports. Tabs, number input and select are heard through their
   * named events, the buttons and the upload through signals.
   */
  override setConnections(): void {
    const { connections, padding, upload } = this;
    const report = (action: string, data?: unknown) => this.emit({ action, data });
    this.listenToPart(this.position, "selected", (alignment) => report("position", alignment));
    // The value is read from the input at that moment and not taken from the event.
    this.listenToPart(padding, "updated", () => report("padding", padding.getValue()));
    // The select delivers the whole choice, of which just the name, a language constant, is
    // reported.
    this.listenToPart<SelectChoice>(this.language, "selected", ({ name }) => report("language", name));
    // A script may open a file picker while the user's click is being handled, so this must stay a
    // direct call.
    connections.connect(this.uploadButton.sigClick, () => upload.uploadInput.click());
    // The button's look takes its image as a string, so the chosen file is turned into an object
    // URL first.
    connections.connect(upload.sigChange, ({ file }) => report("customImage", URL.createObjectURL(file)));
    connections.connect(this.copyButton.sigClick, () => report("copyArLink"));
    connections.connect(this.unsupportedButton.sigClick, () => report("triggerUnsupportedAr"));
  }

  override onDispose(): void {
    // Only the upload's input element is placed in the content, so the upload itself is disposed
    // of by hand.
    this.upload.dispose();
  }
}
