import { randomUUID } from "node:crypto";
import { join } from "node:path";
import { JsonFile } from "./jsonFile";

export interface ProjectState {
  readonly id: string;
  readonly projectId: string;
  readonly state: unknown;
}

/** The configurations that shared links name. */
export class ProjectStates {
  private readonly file: JsonFile<ProjectState[]>;

  constructor(dataFolder: string) {
    this.file = new JsonFile(join(dataFolder, "projectStates.json"), (): ProjectState[] => []);
  }

  create(projectId: string, state: unknown): ProjectState {
    const entry = { id: randomUUID(), projectId, state };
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
