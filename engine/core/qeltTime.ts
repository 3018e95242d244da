/** The longest frame, in seconds, that the clock lets through: a stalled page must not make scenes jump. */
const MAX_FRAME_DELTA_S = 0.25;

/**
 * The engine's frame clock, which formulas read. Viewers can share it: each one advances it at the start of its frame, and
 * frames never overlap.
 */
export class QeltTime {
  private static frameLength = 0;
  private static total = 0;

  /** The length of the current frame, in seconds. */
  static get deltaTime(): number {
    return QeltTime.frameLength;
  }

  static set deltaTime(seconds: number) {
    QeltTime.frameLength = seconds;
    QeltTime.total += seconds;
  }

  static get elapsedTime(): number {
    return QeltTime.total;
  }

  static advanceFrame(milliseconds: number): void {
    QeltTime.deltaTime = Math.min(Math.max(milliseconds / 1000, 0), MAX_FRAME_DELTA_S);
  }

  static reset(): void {
    QeltTime.frameLength = 0;
    QeltTime.total = 0;
  }
}
