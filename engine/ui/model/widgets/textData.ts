import { CssFontLayout } from "../compositions";
import { LabelMixin } from "../mixins/labelMixin";
import { userInterfaceObjects } from "../vocabulary";
import { LabelWidget } from "./labelWidget";

export class TextDataSettings extends LabelMixin(CssFontLayout) {
  /** The content of a new text widget. */
  static readonly initialString = "Text";
}

/** A line of text. An empty one isn't shown. */
export class TextData extends LabelWidget<TextDataSettings> {
  readonly type = userInterfaceObjects.TEXT;

  constructor(
    settings = new TextDataSettings(),
    name = "Text",
    databaseId?: string | null,
    instanceId?: string | null,
  ) {
    super(settings, TextDataSettings.initialString, name, databaseId, instanceId);
  }
}
