/** Settles with the work, or resolves when the time is up. Without `ms` there is no timeout. */
export async function waitAtMost(work: Promise<unknown>, ms: number | undefined): Promise<void> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeout = new Promise((resolve) => {
    if (ms !== undefined) timer = setTimeout(resolve, ms);
  });
  await Promise.race([work, timeout]).finally(() => clearTimeout(timer));
}
