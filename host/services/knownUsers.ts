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
    const stored = this.read();
    const text = JSON.stringify(readKnownUsers(users));
    if (text === JSON.stringify(stored)) return;
    try {
      replaceFileSync(this.path, text);
    } catch (error) {
      console.warn("[session] the signed-in user could not be stored", error);
      // Better no owner than a wrong one, whose successor would lose the downloads.
      const { downloadsOwner } = users;
      if (!downloadsOwner || stored?.downloadsOwner !== downloadsOwner) rmSync(this.path, { force: true });
    }
  }
}
