/*
 * Tests the stored record of who is signed in and who owns the downloads, on a real folder rather
 * than a mocked disk. Each test starts with an empty temporary folder, so the file doesn't exist
 * until a test writes it. Damage and failed writes are made on disk too, and the result is read
 * back through the same class.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { KnownUsersFile } from "./knownUsers";

let root: string;
let path: string;
let file: KnownUsersFile;

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), "orbiden-users-"));
  path = join(root, "users.json");
  file = new KnownUsersFile(path);
});
afterEach(() => rmSync(root, { recursive: true }));

it("keeps the signed-in user and the owner of the downloads", () => {
  expect(file.read()).toBeNull();
  const users = { downloadsOwner: "u1", signedIn: { id: "u1", username: "Ada" } };
  file.write(users);
  expect(new KnownUsersFile(path).read()).toEqual(users);
  file.write({ downloadsOwner: "u1" });
  expect(file.read()).toEqual({ downloadsOwner: "u1" });
  // Storing goes through a replacement file, and one left behind would show up in this listing.
  expect(readdirSync(root)).toEqual(["users.json"]);
});

it.each(["", "\0\0", "null", '{"downloadsOwner":"u1"', '{"downloadsOwner":1,"signedIn":{"id":""}}'])(
  "knows nobody from the damaged file %j",
  (damaged) => {
    writeFileSync(path, damaged);
    // Null is kept for a file that doesn't exist, so a damaged one has to give an empty record.
    expect(file.read()).toEqual({});
  },
);

it("forgets the last owner and an ended session when the next state can't be stored", () => {
  const warn = vi.spyOn(console, "warn").mockReturnValue();
  file.write({ downloadsOwner: "u1" });
  mkdirSync(`${path}.new`); // makes the write fail
  // The text equals the stored one, so write returns before it tries to replace the file, and
  // nothing is warned of.
  file.write({ downloadsOwner: "u1" });
  expect(warn).not.toHaveBeenCalled();
  // The owner is unchanged and somebody is signed in, so the old file stays as it is and only the
  // new session is lost.
  file.write({ downloadsOwner: "u1", signedIn: { id: "u1" } });
  expect(file.read()).toEqual({ downloadsOwner: "u1" });
  // The stored owner u1 isn't u2, so the failed write deletes the file.
  file.write({ downloadsOwner: "u2" });
  expect(existsSync(path)).toBe(false);
  expect(warn).toHaveBeenCalledTimes(2);

  // An ended session leaves the downloads to their owner.
  writeFileSync(path, '{"signedIn":{"id":"u1","username":"Ada"},"downloadsOwner":"u1"}');
  // The shorter text is written over the old one and padded with spaces to its size, which JSON
  // ignores.
  file.write({ downloadsOwner: "u1" });
  expect(file.read()).toEqual({ downloadsOwner: "u1" });

  // Signing out removes the owner first, and then who is signed in.
  writeFileSync(path, '{"signedIn":{"id":"u1"}}');
  file.write({});
  expect(existsSync(path)).toBe(false);
  warn.mockRestore();
});
