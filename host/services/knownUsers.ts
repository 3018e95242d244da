import { readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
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
      const { downloadsOwner, signedIn } = users;
      if (!downloadsOwner || stored?.downloadsOwner !== downloadsOwner) {
        // Better no owner than a wrong one, whose successor would lose the downloads.
        rmSync(this.path, { force: true });
      } else if (!signedIn) {
        // An ended session must not come back. A full disk still lets a file be overwritten in place.
        writeFileSync(this.path, text.padEnd(statSync(this.path).size), { flag: "r+", flush: true });
      }
    }
  }
}
