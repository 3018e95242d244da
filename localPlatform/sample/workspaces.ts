/*
 * Describes the sample workspaces with their folders and projects as plain data. Two small helpers
 * fill in defaults and derive ids from names, so the data reads as a list of what is special about
 * each project. Other modules turn these records into stored projects and snapshots, and tests
 * look them up by name or position. Renaming an entry therefore changes its id, and moving one can
 * change which entry a test finds.
 */
import { namedId } from "./namedId";

export interface Project {
  /**
   * Derived from the name by the helper below, unless the entry brings its own, as the project of
   * the shared library does.
   */
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly keywords: readonly string[];
  /** A file of the folder `images/`. */
  readonly picture?: string;
  /** The version of the editor that saved it. */
  readonly kavrelVersion: string;
  /**
   * An ISO time in UTC. The stored form uses it for the creation and for the one entry of the
   * history as well.
   */
  readonly updatedAt: string;
  /** Names an archive of the folder `projects/`. */
  readonly scene: string;
  /** How often it was published; 0 for a draft. */
  readonly publications: number;
  /** Only members get its archive: the public URLs refuse it. */
  readonly isPrivate?: true;
  /**
   * Left out rather than set to false. A deleted project keeps its publications: the first study
   * of the chair still has the default of 1.
   */
  readonly deleted?: true;
  /**
   * Leads to the AR settings and the file of the AR button when the project is stored.
   */
  readonly hasAr?: true;
}

/**
 * A group of projects within one workspace. A folder has no reference to its workspace; the
 * nesting alone tells where it belongs.
 */
export interface Folder {
  readonly id: string;
  readonly name: string;
  /**
   * The position among the folders of the workspace. Null means that none was given: the upload
   * list shows "Watches", which has null, ahead of the folders numbered 1 and 2.
   */
  readonly ordering: number | null;
  /**
   * May be empty, as in "Spring fair", so code that takes the first project of a folder has to
   * expect none.
   */
  readonly projects: readonly Project[];
}

export interface Workspace {
  readonly id: string;
  readonly name: string;
  /** A file of the folder `images/`. */
  readonly picture: string;
  /**
   * The shared library has 0 and the two workspaces below have 1 and 2.
   */
  readonly ordering: number;
  readonly folders: readonly Folder[];
}

/**
 * What each entry has to state itself. Everything else is optional here, because the helper has a
 * default for it or the field may be missing.
 */
type Words = Pick<Project, "name" | "description" | "keywords" | "scene"> & Partial<Project>;

/**
 * The entry's own words are spread last and so win over the defaults: "Trio pendants" keeps its
 * version 4.7.0 instead of 4.6.2, and the draft its 0 publications instead of 1. Names have to be
 * unique among all workspaces, since two equal ones would get the same id. Scenes may repeat:
 * three of the chairs share one archive.
 */
const project = (words: Words): Project => ({
  id: namedId(`project ${words.name}`),
  kavrelVersion: "4.6.2",
  updatedAt: "2026-05-11T08:30:00.000Z",
  publications: 1,
  ...words,
});

/**
 * The first argument is a short label that only goes into the id. It keeps folders of the same
 * name in two workspaces apart, and needn't be the workspace's full name.
 */
const folder = (workspace: string, name: string, ordering: number | null, projects: Project[]): Folder => ({
  id: namedId(`folder ${workspace}/${name}`),
  name,
  ordering,
  projects,
});

/**
 * The order matters to the tests: they take the first workspace, its first folder and that
 * folder's first project, and search names by their beginning. "Halden lounge chair" is the start
 * of three names, so the published chair has to stay ahead of its draft.
 */
export const WORKSPACES: readonly Workspace[] = [
  {
    id: namedId("workspace Northlight Studio"),
    name: "Northlight Studio",
    picture: "northlight.svg",
    ordering: 1,
    folders: [
      folder("Northlight", "Seating", 1, [
        project({
          name: "Halden lounge chair",
          description: "Low lounge chair in oiled walnut with two loose cushions in woven wool.",
          keywords: ["chair", "walnut", "wool", "living room"],
          picture: "loungeChair.jpg",
          scene: "loungeChair",
          hasAr: true,
        }),
        project({
          name: "Halden lounge chair, next season",
          description: "The chair as it is prepared for next season. Not yet shared.",
          keywords: ["chair", "draft"],
          picture: "loungeChair.jpg",
          scene: "loungeChair",
          publications: 0,
        }),
        project({
          name: "Halden lounge chair, first study",
          description: "Replaced by the current chair.",
          keywords: ["chair"],
          scene: "loungeChair",
          deleted: true,
        }),
      ]),
      folder("Northlight", "Lighting", 2, [
        project({
          name: "Solveig table lamp",
          description: "Opal glass shade on a turned, lacquered stand. Dims by touch.",
          keywords: ["lamp", "glass", "lighting"],
          picture: "tableLamp.jpg",
          scene: "tableLamp",
          publications: 3,
        }),
        project({
          name: "Trio pendants",
          description: "Spun aluminium pendants in three sizes, for tables and counters.",
          keywords: ["pendant", "aluminium", "lighting", "kitchen"],
          picture: "pendants.jpg",
          kavrelVersion: "4.7.0",
          scene: "pendants",
        }),
      ]),
      folder("Northlight", "Sound", 3, [
        project({
          name: "Sonde speaker",
          description: "Portable speaker with a woven body, a machined dial and a leather loop.",
          keywords: ["speaker", "audio", "portable", "textile"],
          picture: "speaker.jpg",
          scene: "speaker",
          publications: 2,
        }),
        project({
          name: "Aria headphones",
          description: "Closed headphones with leather cushions that can be replaced without tools.",
          keywords: ["headphones", "audio", "leather"],
          picture: "headphones.jpg",
          scene: "headphones",
        }),
      ]),
      folder("Northlight", "Spring fair", 4, []),
    ],
  },
  {
    id: namedId("workspace Fjell Goods"),
    name: "Fjell Goods",
    picture: "fjell.svg",
    ordering: 2,
    folders: [
      folder("Fjell", "Kitchen and table", 1, [
        project({
          name: "Tuva vessels",
          description: "Three stoneware vessels drawn from one family of curves.",
          keywords: ["vase", "ceramic", "stoneware"],
          picture: "vessels.jpg",
          scene: "vessels",
        }),
        project({
          name: "Kelda kettle",
          description: "Gooseneck kettle in brushed steel with walnut grips, for pouring slowly.",
          keywords: ["kettle", "coffee", "steel", "walnut"],
          picture: "kettle.jpg",
          scene: "kettle",
        }),
      ]),
      folder("Fjell", "On the move", 2, [
        project({
          name: "Rondane bottles",
          description: "Insulated bottles with a powder-coated body, in two sizes and four colours.",
          keywords: ["bottle", "steel", "outdoor"],
          picture: "bottles.jpg",
          scene: "bottles",
          isPrivate: true,
        }),
        project({
          name: "Bris helmet",
          description: "City helmet with long vents and a leather peak. Three shell sizes.",
          keywords: ["helmet", "bicycle", "outdoor", "safety"],
          picture: "helmet.jpg",
          scene: "helmet",
        }),
      ]),
      folder("Fjell", "Watches", null, [
        project({
          name: "Meridian watch",
          description: "Three-hand watch with a deep blue dial on a saddle-stitched strap.",
          keywords: ["watch", "leather", "steel"],
          picture: "watch.jpg",
          scene: "watch",
        }),
      ]),
    ],
  },
];
