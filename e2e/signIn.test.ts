import { afterAll, beforeAll, expect, it } from "vitest";
import { SAMPLE_PASSWORD, Stage, shot, signIn } from "./stage";

let stage: Stage;
beforeAll(async () => {
  stage = await Stage.open();
});
afterAll(() => stage.close());

it("signs in by e-mail", async () => {
  const app = await stage.startApp();
  await shot(app.page, "sign-in");
  await signIn(app.page, "ada");
  await app.page.getByText("Northlight").first().waitFor();
  await shot(app.page, "workspaces");
  expect(app.errors).toEqual([]);
});
