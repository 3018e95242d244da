let lock: WakeLockSentinel | null = null;
let wanted = false;

async function acquire(): Promise<void> {
  if (!wanted || lock !== null || !("wakeLock" in navigator)) return;
  try {
    const acquired = await navigator.wakeLock.request("screen");
    if (!wanted || lock !== null) return await acquired.release();
    lock = acquired;
    acquired.addEventListener("release", () => {
      if (lock === acquired) lock = null;
    });
  } catch {
    // The browser may deny the lock, for instance on low battery: the screen then sleeps as usual.
  }
}

/** The browser drops the lock of a hidden page, so it is taken again when the page shows. */
function onVisibilityChange(): void {
  if (document.visibilityState === "visible") void acquire();
}

export async function setScreenWakeLock(enabled: boolean): Promise<void> {
  wanted = enabled;
  if (enabled) {
    document.addEventListener("visibilitychange", onVisibilityChange);
    return acquire();
  }
  document.removeEventListener("visibilitychange", onVisibilityChange);
  const held = lock;
  lock = null;
  await held?.release().catch(() => {});
}
