/*
 * Mounts useArMeta in a small component and feeds it a fake graphql whose answers the test settles
 * by hand. That allows answers in reverse order, a failed refresh and a switch to offline, with
 * the resulting settings checked along the way.
 */
import { createRoot } from "react-dom/client";
import { expect, it, onTestFinished, vi } from "vitest";
import { VIEW_QUERY } from "../../downloads/ar/arMeta";
import { type ArMetaSources, useArMeta } from "./useArMeta";

let meta: ReturnType<typeof useArMeta> | undefined;
function Probe(sources: ArMetaSources) {
  meta = useArMeta(sources);
  return null;
}

it("prefers the platform's settings, keeps them when a refresh fails, and drops a late response", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const pending: { resolve(response: unknown): void; reject(error: Error): void }[] = [];
  // Only view queries wait in the list. The hook's other request gets an empty answer at once, so
  // an index in pending counts view fetches alone.
  const graphql = (async (query: string) =>
    query === VIEW_QUERY
      ? new Promise((resolve, reject) => pending.push({ resolve, reject }))
      : {}) as ArMetaSources["graphql"];
  const respond = (index: number, ar: object) =>
    pending[index].resolve({ data: { project: { view: { ar } } } });
  const root = createRoot(document.createElement("div"));
  const render = (arSceneScale: number, isOnline = true) =>
    root.render(
      <Probe projectId="p" downloaded={undefined} navState={{ arSceneScale }} {...{ isOnline, graphql }} />,
    );
  onTestFinished(() => {
    root.unmount();
    warn.mockRestore();
  });

  // Each new scale changes the stored values, which makes the hook fetch again and outdates the
  // request before.
  for (const [i, arSceneScale] of [2, 3].entries()) {
    render(arSceneScale);
    await expect.poll(() => pending.length).toBe(i + 1);
  }
  // The newer request is answered first. The older answer would turn AR off if it weren't dropped.
  respond(1, { enabled: true, button: { width: 90 } });
  respond(0, { enabled: false });
  const fetched = { enabled: true, scaling: false, sceneScale: 1, buttonWidth: 90 };
  await expect.poll(() => meta).toMatchObject(fetched);
  expect(meta?.buttonImage).toMatch(/^\/p\/arButton\/p.svg\|PROBE\|.*p.gif$/);

  render(4);
  await expect.poll(() => pending.length).toBe(3);
  pending[2].reject(new Error("No route"));
  await expect.poll(() => warn.mock.calls.length).toBe(1);
  // The scale is still the fetched 1, not the stored 4.
  expect(meta).toMatchObject(fetched);

  // Offline the stored values win, but nothing stored gives a width, so the fetched 90 remains.
  render(4, false);
  await expect.poll(() => meta).toMatchObject({ enabled: false, sceneScale: 4, buttonWidth: 90 });
});
