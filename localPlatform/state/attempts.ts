const WINDOW_MS = 60_000;
const MAX_FAILURES = 5;

/** Rate-limits sign-ins: after several wrong passwords an e-mail address is blocked for a while. */
export class Attempts {
  private readonly failures = new Map<string, number[]>();

  private recent(email: string): number[] {
    const since = Date.now() - WINDOW_MS;
    return (this.failures.get(email.toLowerCase()) ?? []).filter((time) => time > since);
  }

  isExhausted(email: string): boolean {
    return this.recent(email).length >= MAX_FAILURES;
  }

  fail(email: string): void {
    this.failures.set(email.toLowerCase(), [...this.recent(email), Date.now()]);
  }

  succeed(email: string): void {
    this.failures.delete(email.toLowerCase());
  }

  reset(): void {
    this.failures.clear();
  }
}
