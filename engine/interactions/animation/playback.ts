export const AnimationPlaybackType = {
  Single: "SINGLE",
  Repeat: "REPEAT",
  Reverse: "REVERSE",
  PingPong: "PINGPONG",
} as const;
export type AnimationPlaybackType = (typeof AnimationPlaybackType)[keyof typeof AnimationPlaybackType];

/** The state of one playing or paused animation. */
export interface Playback {
  /** In seconds. */
  time: number;
  /** May differ from the animation's own type. */
  playbackType: AnimationPlaybackType;
  /** The direction of time: 1 or -1. */
  speed: number;
  /** False leaves a finished animation paused at its end. */
  stopOnceFinished: boolean;
}

interface TimeRange {
  readonly start: number;
  readonly end: number;
}

export function getPlaybackDirection(speed: number, playbackType: AnimationPlaybackType): number {
  if (playbackType === AnimationPlaybackType.PingPong) return speed;
  return playbackType === AnimationPlaybackType.Reverse ? -1 : 1;
}

export function getStartTime({ start, end }: TimeRange, playbackType: AnimationPlaybackType): number {
  return playbackType === AnimationPlaybackType.Reverse ? end : start;
}

/** Looping types never finish. */
export function isAtFinish({ time, playbackType }: Playback, { start, end }: TimeRange): boolean {
  if (playbackType === AnimationPlaybackType.Single) return time >= end;
  return playbackType === AnimationPlaybackType.Reverse && time <= start;
}

/** Moves the time on and wraps it at the ends of the range. Returns false when the playback has finished. */
export function advancePlayback(playback: Playback, { start, end }: TimeRange, seconds: number): boolean {
  const previous = playback.time;
  const time = previous + playback.speed * seconds;
  const isAtEnd = time >= end;
  playback.time = time;
  if (!isAtEnd && time > start) return true;

  switch (playback.playbackType) {
    case AnimationPlaybackType.Repeat: {
      const length = Math.abs(end - start);
      const offset = length === 0 ? 0 : (time - start) % length;
      return continueAt(playback, start + (offset < 0 ? offset + length : offset), 1);
    }
    case AnimationPlaybackType.PingPong:
      return isAtEnd ? continueAt(playback, end, -1) : continueAt(playback, start, 1);
    // A play that begins where it would finish starts over.
    case AnimationPlaybackType.Reverse:
      if (isAtEnd || previous <= start) return continueAt(playback, end, -1);
      playback.time = start;
      return false;
    default:
      if (!isAtEnd || previous >= end) return continueAt(playback, start, 1);
      playback.time = end;
      return false;
  }
}

function continueAt(playback: Playback, time: number, speed: number): true {
  playback.time = time;
  playback.speed = speed;
  return true;
}
