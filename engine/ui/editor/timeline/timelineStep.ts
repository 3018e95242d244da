import { Component, type ComponentProps } from "../../framework/component";
import { createElement } from "../../framework/markup";

const SUB_STEPS = 5;

/** A labelled tick of the time ruler, with the small marks that lead to the next one. */
export class TimelineStep extends Component {
  private readonly _value: number;
  private readonly _steps = createElement("div", "steps");

  constructor(props: ComponentProps & { value: number }) {
    super(props);
    this._value = props.value;
  }

  /** In seconds. */
  getValue(): number {
    return this._value;
  }

  getSteps(): HTMLElement {
    return this._steps;
  }

  override content(): HTMLElement {
    this._steps.replaceChildren(
      ...Array.from({ length: SUB_STEPS }, () => createElement("span", "line-step")),
    );
    return createElement("span", "", `${this._value}s`, this._steps);
  }
}
