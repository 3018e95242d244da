import { join } from "node:path";
import { JsonFile } from "./jsonFile";

export interface Letter {
  readonly to: string;
  readonly subject: string;
  readonly text: string;
  /** What its button opens: a path of the website. */
  readonly action: { readonly label: string; readonly path: string };
  readonly sentAt: string;
}

/** The mail that the platform sends. It stays here, to be read on the page /letters/. */
export class Letters {
  private readonly file: JsonFile<Letter[]>;

  constructor(dataFolder: string) {
    this.file = new JsonFile(join(dataFolder, "letters.json"), () => []);
  }

  /** The newest first. */
  get all(): readonly Letter[] {
    return this.file.value;
  }

  send(letter: Omit<Letter, "sentAt">): void {
    this.file.value.unshift({ ...letter, sentAt: new Date().toISOString() });
    this.file.save();
  }

  reset(): void {
    this.file.reset();
  }
}
