import { afterEach, expect, it, vi } from "vitest";
import { ResourcesSDK } from "../../api/graphql/resourcesSdk";
import { TestProject } from "../../loading/testing/testProject";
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
  expect([...envLoader.envs].map(({ name }) => name)).toEqual(["Studio", "Sky", "Sky"]);

  const load = vi.spyOn(envLoader, "loadEnvironment").mockResolvedValue(null);
  await envLoader.searchEnvs("Sky");
  expect(load).toHaveBeenCalledWith("c");
  await expect(envLoader.searchEnvs("Lost")).rejects.toThrow("Environment not found");
});
