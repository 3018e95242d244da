/*
 * Checks the small helpers that imported files pass through: splitting names, finding types, then
 * reading, hashing and comparing binaries. Two short tests at the end cover staff email domains
 * and the serialization error. The tests share no state, so they can run in any order. Node's
 * `createHash` and `Buffer` supply digests and Base64 text, which keeps those expected values
 * independent of the code under test.
 */
import { createHash } from "node:crypto";
import { expect, it } from "vitest";
import { isInternalAccountEmail } from "../settings/internalAccount";
import { base64ToBinaryConvert, base64ToBlob, blobsEqual, toBinaryBytes } from "./binary";
import {
  ensureSuffix,
  getExtensionFromFileName,
  getFileNameFromPath,
  removeExtension,
  removeProblematicCharsForUrlsAndUris,
} from "./fileNames";
import { fileDataFromBuffer, NamedBlob, processImportedData } from "./files";
import { getExtFromMimeType, getImageBlobMimeType, getMimeTypeFromExt } from "./fileTypes";
import { computeHash, computeSHA256Base64 } from "./hash";
import { SerializationError } from "./serializationError";

// An extension needs at least one character after the last dot and no slash there. So "name."
// keeps its dot, and the dot in "v1.2/model" belongs to a folder. A leading dot counts like any
// other, which leaves ".gitignore" with an empty name.
it.each([
  ["archive.tar.gz", "gz", "archive.tar"],
  ["Photo.JPEG", "jpeg", "Photo"],
  [".gitignore", "gitignore", ""],
  ["name.", "", "name."],
  ["v1.2/model", "", "v1.2/model"],
  ["", "", ""],
])("splits the file name %s", (name, extension, rest) => {
  expect([getExtensionFromFileName(name), removeExtension(name)]).toEqual([extension, rest]);
});

it("takes file names out of paths and awkward characters out of names", () => {
  // The cut comes after the last backslash, slash or colon. In "C:e.obj" the colon is at index 1,
  // so the name starts at 2; "f.obj" has none of them, and -1 + 1 keeps it whole.
  expect(["C:\\a\\b.obj", "https://c/d.obj", "C:e.obj", "f.obj"].map(getFileNameFromPath).join(" ")).toBe(
    "b.obj d.obj e.obj f.obj",
  );
  const awkward = "<>#%{}|\\^[]`;/?:@&=+$,.*'\"~()";
  // Guards the literal above: a wrong escape would drop a character from the test unnoticed.
  expect(awkward).toHaveLength(29);
  expect(removeProblematicCharsForUrlsAndUris(`ä -_! ${awkward}1`)).toBe("ä -_! 1");
  expect(ensureSuffix(ensureSuffix("Chair", " - baked"), " - baked")).toBe("Chair - baked");
});

// Only four bytes are read, so the fifth of the PNG is ignored. A JPEG is known by three, whatever
// the fourth is.
it.each([
  [[0x89, 0x50, 0x4e, 0x47, 0x0d], "image/png"],
  [[0xff, 0xd8, 0xff, 0xe1], "image/jpeg"],
  [[0x50, 0x4b, 3, 4], "application/zip"],
  [[0x50, 0x4b, 3], ""],
  [[1, 2, 3, 4], "application/json"],
])("detects the type of a file that begins with %o", async (bytes, type) => {
  expect(await getImageBlobMimeType(new Blob([new Uint8Array(bytes)]))).toBe(type);
});

it("types imported files", async () => {
  // The dot is part of the key, so "jpg" finds nothing. The way back fails too, because the table
  // of extensions knows only "image/jpeg".
  expect([getMimeTypeFromExt(".JPG"), getMimeTypeFromExt("jpg"), getExtFromMimeType("image/jpg")]).toEqual([
    "image/jpg",
    null,
    "",
  ]);
  const photo = await processImportedData(new Blob(["a"]), "a photo.JPG");
  expect([photo.file.type, photo.name, photo.extension]).toEqual(["image/jpg", "a photo", "jpg"]);
  // ".obj" isn't in the table of types, so this type can only come from the blob itself.
  const model = await processImportedData(new Blob(["a"], { type: "model/obj" }), "chair.obj");
  expect([model.file.type, await model.file.text()]).toEqual(["model/obj", "a"]);
  const node = fileDataFromBuffer("{}", "1f0c");
  expect([node.file.type, node.name, node.extension]).toEqual(["application/json", "1f0c", "json"]);
  expect(fileDataFromBuffer("", "a.png").file.type).toBe("image/png");
});

it("names blobs by their files", () => {
  const file = new File([], "a.png");
  expect([new NamedBlob(file).name, new NamedBlob(file, "b").name, new NamedBlob(new Blob()).name]).toEqual([
    "a.png",
    "b",
    "",
  ]);
});

it("hashes binaries in any form", async () => {
  const bytes = new TextEncoder().encode("..abc.");
  // A view of three bytes inside a longer buffer: hashing the whole buffer would give another
  // digest.
  const view = bytes.subarray(2, 5);
  expect(await computeHash(view)).toBe(createHash("sha1").update("abc").digest("hex"));
  expect(await computeHash(new Blob(["abc"]))).toBe("a9993e364706816aba3e25717850c26c9cd0d89d");
  expect(await computeSHA256Base64(view)).toBe(createHash("sha256").update("abc").digest("base64"));
  await expect(computeHash(null as never)).rejects.toThrow(
    new SerializationError("computeHash: binary data is missing"),
  );
  await expect(toBinaryBytes("abc", "Mesh")).rejects.toThrow(
    "Mesh: binary data is not a Blob or ArrayBuffer",
  );
});

it("compares blobs by content and reads Base64", async () => {
  const blob = new Blob(["a\u00ff"]);
  expect(await blobsEqual(blob, new Blob(["a", "\u00ff"]))).toBe(true);
  // Both blobs have three bytes, as U+00FF takes two in UTF-8, so comparing sizes wouldn't tell
  // them apart.
  expect(await blobsEqual(blob, new Blob(["b\u00ff"]))).toBe(false);
  expect(await blobsEqual(blob, null)).toBe(false);
  // The byte values above 0x7f matter: a decoded string put into a Blob would be encoded as UTF-8
  // again and grow.
  const decoded = base64ToBinaryConvert(`data:a/b;base64,${Buffer.from("a\u00ff").toString("base64")}`);
  expect(await blobsEqual(blob, new Blob([decoded]))).toBe(true);
  expect(await base64ToBlob("YWJj").text()).toBe("abc");
});

it("recognises staff by their email domain", () => {
  expect(
    ["a@orbiden.example", "a@orbiden.example.com", "a@my-orbiden.example", null].map(isInternalAccountEmail),
  ).toEqual([true, false, false, false]);
});

it("gives the message of a serialization error under all of its names", () => {
  const error = new SerializationError("cut short");
  expect([error.message, error.error, error.getMessage()]).toEqual(["cut short", "cut short", "cut short"]);
});
