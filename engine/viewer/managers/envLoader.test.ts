/*
 * Checks EnvLoader against a faked resources API: the listing with its retry and its lookup by
 * name, then the race between two overlapping loads. The answers and the moments of arrival are
 * set by hand, so the order of events is fixed.
 */
import { afterEach, expect, it, vi } from "vitest";
import { ResourcesSDK } from "../../api/graphql/resourcesSdk";
import { TestProject } from "../../loading/testing/testProject";
import { BGOptions } from "../../materials/environment/bgOptions";
import { EnvLoader } from "./envLoader";

afterEach(() => vi.restoreAllMocks());

it("lists the stock environments once, again after a failure, and takes the last of a name", async () => {
  const node = (id: string, name: string) => ({
    id,
    name,
    description: "",
    category: "environment",
    data: {},
  });
  // Two queries go to each listing, one per folder. The first listing fails on "offline", and its
  // second answer, "Lost", must not reach the set.
  const query = vi
    .fn()
    .mockRejectedValueOnce(new Error("offline"))
    .mockResolvedValueOnce({ allNodes: [node("lost", "Lost")] })
    .mockResolvedValueOnce({ allNodes: [node("a", "0001_Sky"), node("b", "0002Studio ")] })
    .mockResolvedValueOnce({ allNodes: [node("c", "Old_Sky_2")] });
  const resourcesApi = Object.assign(new ResourcesSDK(), { query: async () => query });
  const envLoader = new EnvLoader({ ...new TestProject(), resourcesApi });
  await expect(envLoader.loadEnvs()).rejects.toThrow("offline");
  await envLoader.loadEnvs();
  await envLoader.loadEnvs();
  // "0002Studio " sorts before "0001_Sky" within its folder, and "Old_Sky_2" gives a second "Sky"
  // from the next one.
  expect([...envLoader.envs].map(({ name }) => name)).toEqual(["Studio", "Sky", "Sky"]);

  const load = vi.spyOn(envLoader, "loadEnvironment").mockResolvedValue(null);
  await envLoader.searchEnvs("Sky");
  expect(load).toHaveBeenCalledWith("c");
  await expect(envLoader.searchEnvs("Lost")).rejects.toThrow("Environment not found");
});

it("shows the environment that was asked for last, whichever arrives last", async () => {
  const project = new TestProject();
  // Holds one resolver per load that has reached the loader, in the order of the requests, so the
  // test decides which finishes first.
  const arrivals: ((intensity: number) => void)[] = [];
  vi.spyOn(project.loader, "progressiveLoadNode").mockImplementation(async () => {
    const environment = new BGOptions();
    environment.hdrOptions.intensity = await new Promise((resolve) => arrivals.push(resolve));
    return environment;
  });
  const query = async () => ({ node: { id: "n", name: "N", category: "environment", data: {} } });
  const resourcesApi = Object.assign(new ResourcesSDK(), { query: async () => query });
  // The spread passes on the project's own loader and library, so the spy above and the last
  // assertion see the objects that are used.
  const envLoader = new EnvLoader({ ...project, resourcesApi });
  const loads = ["a", "b"].map((id) => envLoader.loadEnvironment(id));
  await expect.poll(() => arrivals.length).toBe(2);
  // The later request finishes first with intensity 2; the earlier one then brings 1, which must
  // not replace it.
  arrivals[1](2);
  await loads[1];
  arrivals[0](1);
  await loads[0];
  expect(project.library.rendererSettings.background.hdrOptions.intensity).toBe(2);
});
