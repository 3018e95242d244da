import { randomUUID } from "node:crypto";
import { join } from "node:path";
import { JsonFile } from "./jsonFile";

export interface ProjectState {
  readonly id: string;
  readonly projectId: string;
  readonly state: unknown;
}

/** Of JSON text. Visitors add states without an account, so each project has only this much room. */
const MAX_LENGTH_PER_PROJECT = 8 * 1024 * 1024;

/** The configurations that shared links name. */
export class ProjectStates {
  private readonly file: JsonFile<ProjectState[]>;

  constructor(dataFolder: string) {
    this.file = new JsonFile(join(dataFolder, "projectStates.json"), (): ProjectState[] => []);
  }

  /** Returns null when the project has no room for it. */
  create(projectId: string, state: unknown): ProjectState | null {
    const entry = { id: randomUUID(), projectId, state };
    const stored = this.file.value.filter((other) => other.projectId === projectId);
    if (JSON.stringify([...stored, entry], null, 2).length > MAX_LENGTH_PER_PROJECT) return null;
    this.file.value.push(entry);
    this.file.save();
    return entry;
  }

  find(projectId: string, id: string): ProjectState | undefined {
    return this.file.value.find((entry) => entry.id === id && entry.projectId === projectId);
  }

  reset(): void {
    this.file.reset();
  }
}
