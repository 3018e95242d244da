import type { Expression } from "../../../expressions/expression";
import type { LabelFields } from "../mixins/labelMixin";
import { UserInterface } from "../userInterface";
import type { SettingsChange, WidgetSettings } from "../widgetSettings";

/** A widget whose text can hold expressions. */
export abstract class LabelWidget<
  Settings extends WidgetSettings & LabelFields,
> extends UserInterface<Settings> {
  /** The initial text replaces a missing one. A given one may be a copy, which isn't evaluated yet. */
  constructor(
    settings: Settings,
    initialString: string,
    name: string,
    databaseId?: string | null,
    instanceId?: string | null,
  ) {
    super(databaseId, name, settings, instanceId);
    if (settings.expressionInput === "") settings.expressionInput = initialString;
    else settings.expression.interpret();
    settings.sigChange.connect(this.interpretCopy, this);
  }

  override getExpressions(): Expression[] {
    return [this.settings.expression];
  }

  private interpretCopy(change: SettingsChange): void {
    if ("isCopy" in change) this.settings.expression.interpret();
  }
}
