export const GamepadRequiredButtonState = {
  DontCare: 0,
  NotPressed: 1,
  Pressed: 2,
  Touched: 3,
  NotTouched: 4,
} as const;
export type GamepadRequiredButtonState =
  (typeof GamepadRequiredButtonState)[keyof typeof GamepadRequiredButtonState];

/** The state in which a button must be for an axis to act. */
export class GamepadButtonRequirement {
  constructor(
    readonly index: number,
    readonly state: GamepadRequiredButtonState,
  ) {}

  isMetBy({ pressed, touched }: Pick<GamepadButton, "pressed" | "touched">): boolean {
    switch (this.state) {
      case GamepadRequiredButtonState.NotPressed:
        return !pressed;
      case GamepadRequiredButtonState.Pressed:
        return pressed;
      case GamepadRequiredButtonState.Touched:
        return touched;
      case GamepadRequiredButtonState.NotTouched:
        return !touched;
      default:
        return true;
    }
  }
}

/** Two buttons that act as one axis; -1 stands for no button. */
export class GamepadVirtualAxis {
  /** The deflection, from -1 to 1. */
  value = 0;

  constructor(
    readonly axis: number,
    readonly buttonNegative: number,
    readonly buttonPositive: number,
    readonly timeToFull: number,
  ) {}
}

/** How an axis drives an action. An index beyond the gamepad's axes names a virtual axis, -1 none. */
export class GamepadAxisConfig {
  constructor(
    readonly axis: number,
    readonly sensitivity: number,
    /** The exponent of the response; the response is never flatter than a straight line. */
    readonly curve = 1,
    readonly deadzone = 0.08,
    readonly invert = false,
    readonly requiredButtons: readonly GamepadButtonRequirement[] = [],
  ) {}

  value(
    axes: readonly number[],
    virtualAxes: readonly GamepadVirtualAxis[],
    buttons: readonly Pick<GamepadButton, "pressed" | "touched">[],
  ): number {
    const raw = axes[this.axis] ?? virtualAxes.findLast(({ axis }) => axis === this.axis)?.value ?? 0;
    const magnitude = Math.abs(raw);
    if (magnitude < this.deadzone) return 0;
    // Requirements on buttons that the gamepad doesn't have count as met.
    for (const requirement of this.requiredButtons) {
      const button = buttons[requirement.index];
      if (button && !requirement.isMetBy(button)) return 0;
    }
    const sign = this.invert ? -Math.sign(raw) : Math.sign(raw);
    const deflection = (magnitude - this.deadzone) / (1 - this.deadzone);
    return sign * deflection ** Math.max(1, this.curve) * this.sensitivity;
  }
}
