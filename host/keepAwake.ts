import type { HostShell } from "./shell/hostShell";

/** Keeps the display awake while the page asks for it. */
export class KeepAwake {
  private blockerId: number | null = null;

  constructor(private readonly shell: HostShell) {}

  set(enabled: boolean): void {
    if (enabled) {
      this.blockerId ??= this.shell.startDisplaySleepBlocker();
    } else if (this.blockerId !== null) {
      this.shell.stopDisplaySleepBlocker(this.blockerId);
      this.blockerId = null;
    }
  }
}
