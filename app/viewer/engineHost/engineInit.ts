/** Settles when every start-up begun so far has ended. */
let lastInit: Promise<unknown> = Promise.resolve();

/**
 * Queues an engine start-up: engines share process-wide state, so only one may start at a time. It may run once
 * `turn` resolves, and must call `release` in any case.
 */
export function beginEngineInit(): { readonly turn: Promise<unknown>; release(): void } {
  const turn = lastInit;
  let release = (): void => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  lastInit = turn.then(() => released);
  return { turn, release };
}

/** Resolves when no start-up is running or queued. */
export async function waitForEngineIdle(): Promise<void> {
  let awaited: Promise<unknown>;
  do {
    awaited = lastInit;
    await awaited;
  } while (awaited !== lastInit);
}
