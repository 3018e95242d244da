import { SettingsType } from "../../../core/enums";
import { unwrapTemplateExp, wrapTemplateExp } from "../../../expressions/expressionText";
import { TypedExpression } from "../../../expressions/typedExpression";
import type { SettingsClass } from "../fieldGroups";
import type { SettingsChange, SettingsRecord } from "../widgetSettings";

export interface LabelFields {
  readonly expression: TypedExpression<string>;
  expressionInput: string;
}

function createExpression(onChange: () => void): TypedExpression<string> {
  const expression = new TypedExpression<string>({ type: "string" });
  expression.sigChange.connect(onChange);
  return expression;
}

/** A label that can hold expressions, and so show values of the scene. Its settings have fonts. */
export function LabelMixin<Base extends SettingsClass>(base: Base) {
  return class LabelSettings extends base implements LabelFields {
    readonly expression = createExpression(() => {
      this.sigChange.emit({ s: this, data: "EXPRESSION_VALUE" });
    });

    /** The text as its author types it. */
    get expressionInput(): string {
      return unwrapTemplateExp(this.expression.input);
    }

    set expressionInput(text: string) {
      const input = wrapTemplateExp(text);
      if (input === this.expression.input) return;
      this.expression.input = input;
      this.sigChange.emit(this);
    }

    /** The text as it is shown. */
    get text(): string {
      return this.expression.value ?? "# Invalid Expression #";
    }

    /** Settings that merely carry values need no live expression. */
    override setType(type: SettingsType): this {
      if (type === SettingsType.SET__DATA_TRANSFER) this.expression.dispose();
      return super.setType(type);
    }

    override ownCopy(other: LabelFields): void {
      this.expression.copy(other.expression);
    }

    override ownEquals(other: LabelFields): boolean {
      return this.expression.equals(other.expression);
    }

    protected override describeCopy(other: this): SettingsChange {
      return { ...(super.describeCopy(other) as SettingsRecord), isCopy: true };
    }
  };
}
