/** Dispatches an {action, data} object to the first case that matches its action. */
export class StateSwitch<Action, Data> {
  private finished = false;

  constructor(private readonly state: { readonly action: Action; readonly data: Data }) {}

  case(action: Action | readonly Action[], callback: (data: Data, action: Action) => void): this {
    // An action that is itself an array would be read as a list of alternatives.
    const actions = Array.isArray(action) ? (action as readonly Action[]) : [action as Action];
    if (!this.finished && actions.includes(this.state.action)) {
      // Set before the callback runs, so the switch stays finished even if the callback throws or
      // adds further cases to it.
      this.finished = true;
      callback(this.state.data, this.state.action);
    }
    return this;
  }

  default(callback: (state: { readonly action: Action; readonly data: Data }) => void): void {
    if (this.finished) return;
    this.finished = true;
    callback(this.state);
  }
}
