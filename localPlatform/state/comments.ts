/*
 * Stores comments by id in one JSON file for all projects, and saves after each change. `find`
 * also asks for the project, whereas `has` tells whether an id is taken in any of them.
 */
import { join } from "node:path";
import { JsonFile } from "./jsonFile";

export interface Comment {
  readonly id: string;
  readonly projectId: string;
  readonly authorId: string;
  readonly createdAt: string;
}

/** The comment messages of all projects. */
export class Comments {
  private readonly file: JsonFile<Record<string, Comment>>;

  constructor(dataFolder: string) {
    this.file = new JsonFile(join(dataFolder, "comments.json"), () => ({}));
  }

  has(id: string): boolean {
    return id in this.file.value;
  }

  find(projectId: string, id: string): Comment | undefined {
    const comment = this.file.value[id];
    // An id that belongs to another project is treated as unknown.
    return comment?.projectId === projectId ? comment : undefined;
  }

  /**
   * A comment with the same id is replaced.
   */
  store(comment: Comment): Comment {
    this.file.value[comment.id] = comment;
    this.file.save();
    return comment;
  }

  remove({ id }: Comment): void {
    delete this.file.value[id];
    this.file.save();
  }

  reset(): void {
    this.file.reset();
  }
}
