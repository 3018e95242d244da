/*
 * Compares an API call to the embedded viewer with a bare message round trip on the same host
 * page. The viewer gets a box to ask about, a second frame is made to echo messages, and then both
 * are timed in turns. The loop runs inside the page, so traffic between this process and the
 * browser isn't counted.
 */
import { FRAME, type HostGlobals, startHostSite } from "../e2e/embed/hostSite";

declare const viewer: HostGlobals["viewer"];

const CALLS = 2000;
const ROUNDS = 7;

export async function run(report: (name: string, value: string) => void): Promise<void> {
  const site = await startHostSite();
  try {
    // Both frames are of the platform's origin, so both kinds of message take the same way.
    const page = await site.open(`${FRAME}<iframe src="PLATFORM/terms-of-service/"></iframe>`);
    await page.evaluate(async () => {
      await viewer.init();
      await viewer.createBox({ name: "Box", position: { x: 0, y: 0, z: 1e5 } });
    });
    // `frames()` lists the page itself first, so index 2 here is the frame that the page calls
    // `frames[1]`.
    await page
      .frames()[2]
      .evaluate(() => addEventListener("message", ({ data }) => parent.postMessage(data, "*")));
    const [ours, bare] = await page.evaluate(
      async ([calls, rounds]) => {
        const echo = () =>
          new Promise((resolve) => {
            // Listens before sending, and only once, so that each reply settles just its own call.
            addEventListener("message", resolve, { once: true });
            frames[1].postMessage({ x: 0, y: 0, z: 0 }, "*");
          });
        const best = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
        for (let round = 0; round < rounds; round++) {
          for (const [i, call] of [() => viewer.getPosition("Box"), echo].entries()) {
            const start = performance.now();
            // Waits for each answer before the next call, so the result is the time of one round
            // trip. If 2000 calls take 500 ms, that is 1000 * 500 / 2000 = 250 µs.
            for (let n = 0; n < calls; n++) await call();
            best[i] = Math.min(best[i], (1000 * (performance.now() - start)) / calls);
          }
        }
        return best;
      },
      [CALLS, ROUNDS],
    );
    const times = `${ours.toFixed(0)} µs against ${bare.toFixed(0)} µs`;
    report("API call against a bare message round trip", `${(ours / bare).toFixed(2)} (${times})`);
  } finally {
    await site.close();
  }
}
