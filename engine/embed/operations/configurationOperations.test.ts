/*
 * Checks that when two configurations are requested in a row, the later request decides what is
 * shown, even if its answer comes first. The fake fetch holds each answer back until the test
 * releases it, which lets the test reverse their order.
 */
import { expect, it } from "vitest";
import { fakeFetch } from "../../api/testing/fakeFetch";
import { group, TestScene } from "../../library/testing/testScene";
import type { ApiContext } from "../apiContext";
import { configurationOperations } from "./configurationOperations";

it("shows the configuration that was asked for last, whichever arrives last", async () => {
  const library = new TestScene();
  const [first, second] = [group("First"), group("Second")];
  for (const data of [first, second]) {
    library.add(data);
    library.onClick("VISIBILITY_HIDE", { type: "PLUGIN", data });
  }
  library.generateBaseStateMap();
  const replies: ((name: string) => void)[] = [];
  fakeFetch(async () => {
    // The request stays open until the test calls the stored resolver with the name of the object
    // to hide.
    const name = await new Promise<string>((resolve) => replies.push(resolve));
    return { data: { projectState: { state: { projectStates: [{ name, visible: false }] } } } };
  });
  const app = {
    ...{ library, domain: "www", parameters: { model: "p" }, renderer: { requestRender() {} } },
    // Hands the work back unchanged, since this app is never released.
    whileAlive: (work: unknown) => work,
  };
  const context = { app } as unknown as ApiContext;
  const loads = ["1", "2"].map((id) =>
    configurationOperations.loadProjectState(context, { stateIdOrState: id }),
  );
  // Both requests must be waiting before either is answered, or replies[1] might not exist yet.
  await expect.poll(() => replies.length).toBe(2);
  replies[1]("Second");
  await loads[1];
  replies[0]("First");
  await loads[0];
  // Only the second configuration has taken effect. Had the late first answer been applied, the
  // first object would be hidden.
  expect([first.isVisible(), second.isVisible()]).toEqual([true, false]);
});
