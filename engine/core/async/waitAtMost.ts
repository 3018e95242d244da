/** Settles with the work, or resolves when the time is up. Without `ms` there is no timeout. */
export async function waitAtMost(work: Promise<unknown>, ms: number | undefined): Promise<void> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeout = new Promise((resolve) => {
    // A busy page finds the end of the time and that of the work at once, and must see the work first.
    const giveUp = () => {
      timer = setTimeout(resolve);
    };
    if (ms !== undefined) timer = setTimeout(giveUp, ms);
  });
  await Promise.race([work, timeout]).finally(() => clearTimeout(timer));
}
