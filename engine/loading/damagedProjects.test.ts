/*
 * Feeds damaged project archives to the importer and checks for one of two outcomes: what is left
 * gets loaded and the rest reported, or the import rejects and the scene stays as it was. Most
 * tests build a scene, change its nodes and binaries in the callback given to pack, and import the
 * archive into a second project. Scenes are compared by outline and losses by the project's
 * problems. Several tests also pack the result and open it again, because a scene with losses must
 * still be fit to save.
 */
import { deflateRawSync } from "node:zlib";
import { strToU8, zipSync } from "fflate";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { NamedBlob } from "../core/files/files";
import { MersenneTwister } from "../core/math/mersenneTwister";
import { makeSquare } from "../geometry/testing/testGeometries";
import { EmptyObject } from "../scene/groups/emptyObject";
import { BufferObject } from "../scene/meshes/bufferObject";
import { packProjectArchive } from "./archive/packProjectArchive";
import type { RepoNode } from "./archive/repoNode";
import type { ProjectPayload } from "./projectPayload";
import { describeScene } from "./testing/describeScene";
import { buildEveryKind, makeMaterial, makeMesh } from "./testing/everyKind";
import { TestProject } from "./testing/testProject";

type Bytes = Uint8Array<ArrayBuffer>;

const find = ({ nodes }: ProjectPayload, name: string) =>
  nodes.find((node) => node.name === name) as RepoNode;
/**
 * Takes out the node alone. Its id stays in the dependencies of other nodes, which is what makes
 * it missing. The name must exist, since an index of -1 would remove the last node.
 */
const drop = (payload: ProjectPayload, name: string) =>
  payload.nodes.splice(payload.nodes.indexOf(find(payload, name)), 1);

function adopt(parent: RepoNode, child: RepoNode): void {
  // push returns the new length, so one less is the index of the added id: with two dependencies
  // before, it returns 3 and the children get index 2. A former parent keeps the child too.
  (parent.data.childrenDependencyIndices as number[]).push(parent.nodeDependencies.push(child.id) - 1);
}

/** "Group(Left, Right), Other"; Right has the materials A and B, and shows B. */
function buildSmall(): TestProject {
  const project = new TestProject();
  project.library.projectInfo.setName("Project");
  const group = project.add(new EmptyObject(), "Group");
  project.add(new EmptyObject(), "Left", group);
  project.add(makeMesh(makeMaterial("A"), makeMaterial("B")), "Right", group);
  project.add(new EmptyObject(), "Other");
  return project;
}

async function importDamaged(
  source: TestProject,
  damage: (payload: ProjectPayload) => void,
): Promise<TestProject> {
  const archive = await source.pack(damage);
  const project = new TestProject();
  await project.import(archive);
  return project;
}

beforeEach(() => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => vi.restoreAllMocks());

describe("loads what is left and reports the rest", () => {
  // A row has a title, the damage, the outline that must remain, and the list in the problem's
  // data that must name the loss. In "a cycle", Group leads to Left and Left back to Group, which
  // is still on the walk's path: that inner Group counts as missing, while the outer one loads.
  it.each<[string, (payload: ProjectPayload) => void, string, string]>([
    ["a missing child", (p) => drop(p, "Left"), "Group(Right), Other", "missingNodeIds"],
    ["a missing material", (p) => drop(p, "A"), "Group(Left, Right), Other", "missingNodeIds"],
    ["a missing geometry", (p) => p.binaries.splice(0), "Group(Left, Right), Other", "missingBinaries"],
    [
      "an unknown type",
      (p) => Object.assign(find(p, "Left").data, { type: "WHEELS" }),
      "Group(Right), Other",
      "failedNodeIds",
    ],
    [
      "a node without data",
      (p) => Object.assign(find(p, "Other"), { data: null }),
      "Group(Left, Right)",
      "failedNodeIds",
    ],
    [
      "a broken node",
      (p) => Object.assign(find(p, "Left").data, { scale: null }),
      "Group(Right), Other",
      "failedNodeIds",
    ],
    [
      "a group inside itself",
      (p) => adopt(find(p, "Group"), find(p, "Group")),
      "Group(Left, Right), Other",
      "missingNodeIds",
    ],
    [
      "broken settings",
      (p) => Object.assign(find(p, "Project").data, { settings: { gamepadBindings: { axis: 1 } } }),
      "Group(Left, Right), Other",
      "failedNodeIds",
    ],
    [
      "a cycle",
      (p) => adopt(find(p, "Left"), find(p, "Group")),
      "Group(Left, Right), Other",
      "missingNodeIds",
    ],
    [
      "a cycle through the project",
      (p) => adopt(find(p, "Left"), find(p, "Project")),
      "Group(Left, Right), Other",
      "missingNodeIds",
    ],
  ])("%s", async (_, damage, outline, list) => {
    const project = await importDamaged(buildSmall(), damage);
    expect(project.outline()).toBe(outline);
    expect(project.get("Right").getActiveMaterial()?.getName()).toBe("B");
    // Arrays in toMatchObject must agree in length, so this asks for exactly one entry in the
    // list.
    expect(project.problems.at(-1)).toMatchObject({ data: { [list]: [expect.any(String)] } });
    expect((await TestProject.open(await project.pack())).outline()).toBe(outline);
  });

  it("a geometry that declares more than its file holds", async () => {
    const project = await importDamaged(buildSmall(), (payload) => {
      const primitive = (find(payload, "Right").data.primitives as { geometry: object }[])[0];
      Object.assign(primitive.geometry, {
        version: 3,
        offset: 0,
        numOfVertices: 2 ** 31,
        numOfIndices: 2 ** 31,
      });
      // The name stays, so the binary is found and only its content is wrong: 64 zero bytes
      // against 2,147,483,648 declared vertices.
      payload.binaries[0] = new NamedBlob(
        new Blob([deflateRawSync(new Uint8Array(64))]),
        payload.binaries[0].name,
      );
    });
    expect(project.get<BufferObject>("Right").isEmpty()).toBe(true);
    expect(project.problems[0].message).toContain('Geometry for object "Right" failed to load.');
  });

  it("geometries that are bombs only together", async () => {
    const source = buildSmall();
    source.add(new BufferObject(makeSquare()), "Second");
    const project = await importDamaged(source, (payload) => {
      // Each declares 100 MiB of morph targets; its padding makes that plausible, and is nothing in the archive.
      payload.binaries = payload.binaries.map(({ name }, i) => {
        // 28 entries of 4 bytes make 112 bytes. Entry 24 is set to that number and entry 25 to
        // 104,857,600, the 100 MiB.
        const table = new Uint32Array(28);
        table.set([112, 100 * 2 ** 20], 24);
        const start = deflateRawSync(
          Buffer.concat([Buffer.from("QELT09", "utf16le"), Buffer.from(table.buffer)]),
        );
        // The zeros come after the end of the deflated data, so they enlarge the binary without
        // being part of its stream. Adding i gives the binaries different lengths, so no two hold
        // the same bytes.
        return new NamedBlob(new Blob([start, new Uint8Array(2 ** 20 + i)]), name);
      });
    });
    // The first geometry fails for its own missing bytes. The second declares no more than the
    // first, but is refused for its size.
    expect(project.problems.map(({ message }) => message)).toEqual([
      expect.stringContaining("shorter than"),
      expect.stringContaining("too large unpacked"),
    ]);
  });

  it("children that are no objects, don't exist or have another parent", async () => {
    const project = await importDamaged(buildSmall(), (payload) => {
      adopt(find(payload, "Other"), find(payload, "A"));
      // Group is read before Other and has claimed Left by then, so claimChildren refuses it here.
      adopt(find(payload, "Other"), find(payload, "Left"));
      // pickAt reads entries 1 and 0, drops the repeated 0 through a Set, and filters out the rest
      // because 99, -1, "length" and null lead to no Plugin. Right therefore comes before Left.
      find(payload, "Group").data.childrenDependencyIndices = [1, 0, 0, 99, -1, "length", null];
    });
    expect(project.outline()).toBe("Group(Right, Left), Other");
  });

  it.each([
    ["a chain of 4,000 groups", 4000, 1],
    ["100 levels in which every group lists both of the next", 200, 2],
  ])("%s", async (_, count, width) => {
    const project = await importDamaged(buildSmall(), (payload) => {
      const template = structuredClone(find(payload, "Left"));
      const groups = Array.from({ length: count }, (_, i) => ({
        ...structuredClone(template),
        id: `group ${i}`,
      }));
      for (const [i, group] of groups.entries()) {
        const level = Math.floor(i / width);
        // A group adopts the whole next level: with width 2, group 5 is on level 2 and adopts
        // groups 6 and 7. The last level gets an empty slice.
        for (const child of groups.slice((level + 1) * width, (level + 2) * width)) adopt(group, child);
      }
      // With width 2 the number of paths from here doubles at each level, so the load can only end
      // in time if it reads each node once.
      adopt(find(payload, "Other"), groups[0]);
      payload.nodes = payload.nodes.concat(groups);
    });
    expect(project.library.getAllRecursive().length).toBeGreaterThan(150);
    expect(project.outline([project.get("Group")])).toBe("Group(Left, Right)");
  });
});

describe("a scene of every kind can be saved again after it has lost", () => {
  const expectSound = async (project: TestProject, stillMissing: string[] = []) => {
    const reopened = await TestProject.open(await project.pack());
    expect(reopened.outline()).toBe(project.outline());
    // With nothing still missing the expected array is empty, which asks for no problems at all.
    expect(reopened.problems).toMatchObject(
      stillMissing.map((hash) => ({ data: { missingBinaries: [hash] } })),
    );
  };

  /**
   * Groups the losses that can be tried in one load: no node loses two things at once, and no loss takes away a node that
   * another one is to test. What only the project or a panel lists is like any other child, and is left out.
   */
  function groupLosses(nodes: readonly RepoNode[]): string[][] {
    const getListed = (node: RepoNode) => [
      ...(/project|user_interface/.test(node.category) ? [] : node.nodeDependencies),
      ...(node.referenceDependencies ?? []),
      ...node.binaryDependencies,
    ];
    const getSubtree = (id: string): string[] => {
      const node = nodes.find((node) => node.id === id);
      return node ? [id, ...node.binaryDependencies, ...node.nodeDependencies.flatMap(getSubtree)] : [id];
    };
    const losses = [...new Set(nodes.flatMap(getListed))].map((id) => {
      const listers = nodes.filter((node) => getListed(node).includes(id)).map((node) => node.id);
      // A test needs the lost item and the nodes that list it. The loss spoils those nodes and
      // whatever hangs below the lost item.
      return { id, needs: [id, ...listers], spoils: [...listers, ...getSubtree(id)] };
    });
    type Loss = (typeof losses)[number];
    // This is not symmetric, so the search below asks in both directions. Losing a mesh's material
    // spoils the material's texture, and the test that loses the texture needs the material.
    const disturbs = (a: Loss, b: Loss) => b.needs.some((id) => a.spoils.includes(id));
    const groups: Loss[][] = [];
    for (const loss of losses) {
      const group = groups.find(
        (group) => !group.some((other) => disturbs(loss, other) || disturbs(other, loss)),
      );
      if (group) group.push(loss);
      else groups.push([loss]);
    }
    return groups.map((group) => group.map(({ id }) => id));
  }

  it("any one node or binary", async () => {
    const { nodes, binaries } = await buildEveryKind().save();
    // A CAD object keeps the name of its shape data, which may be back another time.
    const shape = nodes.find(({ name }) => name === "Bracket")?.binaryDependencies[0];
    for (const lost of groupLosses(nodes)) {
      const project = new TestProject();
      await project.import(
        await packProjectArchive({
          nodes: nodes.filter(({ id }) => !lost.includes(id)),
          binaries: binaries.filter(({ name }) => !lost.includes(name)),
        }),
      );
      // Only the lost shape data may be reported again. Any other lost binary must no longer be
      // named by the saved project.
      await expectSound(
        project,
        lost.filter((name) => name === shape),
      );
    }
  });

  it("the sense of its indices", async () => {
    const random = new MersenneTwister(1);
    const scramble = (key: string, value: unknown) =>
      /(Idx|Index)$/.test(key) && random.randomCoef() < 0.3 ? Math.floor(random.randomCoef() * 6) - 1 : value;
    for (let round = 0; round < 5; round++) {
      const project = await importDamaged(buildEveryKind(), (payload) => {
        // The reviver sees every key. One that ends in Idx or Index gets a new value in about
        // three of ten cases: a draw of 0.5 gives floor(3) - 1 = 2, and a draw of 0 gives -1.
        payload.nodes = JSON.parse(JSON.stringify(payload.nodes), scramble);
      });
      expect((await TestProject.open(await project.pack())).outline()).toBe(project.outline());
    }
  });
});

describe("rejects an archive and leaves the scene as it was", () => {
  const zip = (name: string, text: string) => zipSync({ [name]: strToU8(text) }) as Bytes;

  /** One entry of zeros that declares this size. */
  function bomb(declaredSize: number): Bytes {
    const archive = zipSync({ "binaries/bomb": new Uint8Array(1 << 20) }) as Bytes;
    const view = new DataView(archive.buffer);
    // Without an archive comment, the ZIP end record is the last 22 bytes, and the directory's
    // offset starts 6 bytes before the end. The unpacked size lies 24 bytes into the directory's
    // first entry.
    view.setUint32(view.getUint32(archive.length - 6, true) + 24, declaredSize, true);
    return archive;
  }

  // A row damages the packed small scene or replaces it. Filling -14 to -6 overwrites the entry
  // counts and directory size in the end record. Both bombs hold 1,048,576 zeros, but one declares
  // 4,294,967,295 bytes and the other 100.
  it.each<[string, (archive: Bytes) => Bytes, string]>([
    ["that is empty", () => new Uint8Array(), "The project archive is damaged"],
    [
      "that is no ZIP file",
      () => strToU8("<html>Sign in</html>".repeat(9)) as Bytes,
      "The project archive is damaged",
    ],
    ["that is cut off", (archive) => archive.slice(0, archive.length >> 1), "The project archive is damaged"],
    ["that lacks its start", (archive) => archive.slice(100), "The project archive is damaged"],
    ["with a broken entry", (archive) => archive.fill(0xff, 80, 120), "can't be unpacked"],
    [
      "whose directory is larger than the file",
      (archive) => archive.fill(0xff, -14, -6),
      "The project archive is damaged",
    ],
    [
      "with a node that is no JSON",
      () => zip("nodes/a", "{"),
      "The project archive is damaged: nodes/a: It is not valid JSON",
    ],
    ["without nodes", () => zip("readme.txt", "Hello"), "Loader could not find the scene node."],
    ["that is a bomb", () => bomb(2 ** 32 - 1), "The project archive expands to an implausible size"],
    ["that is a bomb and hides it", () => bomb(100), "binaries/bomb can't be unpacked"],
  ])("%s", async (_, damage, message) => {
    const project = buildSmall();
    const archive = damage(await project.pack());
    // Taken after packing, so that only the import can account for a difference.
    const before = describeScene(project.library);
    await expect(project.import(archive)).rejects.toThrow(message);
    expect(describeScene(project.library)).toEqual(before);
  });
});
