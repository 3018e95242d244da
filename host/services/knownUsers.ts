import { readFileSync, rmSync } from "node:fs";
import { type KnownUsers, readKnownUsers } from "../../shared/auth/knownUsers";
import { parseJson } from "../../shared/parseJson";
import { replaceFileSync } from "../lib/replaceFile";

/** The file that says who is signed in and whose the downloads are. */
export class KnownUsersFile {
  constructor(private readonly path: string) {}

  /** Null if there is no file yet. */
  read(): KnownUsers | null {
    try {
      return readKnownUsers(parseJson(readFileSync(this.path, "utf8")));
    } catch (error) {
      return (error as NodeJS.ErrnoException).code === "ENOENT" ? null : {};
    }
  }

  write(users: KnownUsers): void {
    const text = JSON.stringify(readKnownUsers(users));
    if (text === JSON.stringify(this.read())) return;
    try {
      replaceFileSync(this.path, text);
    } catch (error) {
      rmSync(this.path, { force: true }); // better no owner than a wrong one, whose successor would lose the downloads
      console.warn("[session] the signed-in user could not be stored", error);
    }
  }
}
