import { join } from "node:path";
import { SAMPLE_LETTERS } from "../sample/accounts";
import { JsonFile } from "./jsonFile";
import type { Letter } from "./letter";

/** The mail that the platform sends. It stays here, to be read on the page /letters/. */
export class Letters {
  private readonly file: JsonFile<Letter[]>;

  constructor(dataFolder: string) {
    this.file = new JsonFile(join(dataFolder, "letters.json"), () => [...SAMPLE_LETTERS]);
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
