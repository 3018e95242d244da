/*
 * Pins down which URLs a project's download tries, in what order, and when a failure moves on to
 * the next one. The first tests build lists from a share id, a project's file entries and a page
 * address, and compare them whole, since the order matters as much as the content. The later ones
 * run downloadFirstSuccessfulCandidate with a mocked attempt. Its errors carry the HTTP status
 * only in their message, which is why the parsing of that text is tested as well.
 */
import { expect, it, vi } from "vitest";
import { parseArchiveDownloadHttpStatus } from "../../shared/downloadErrors";
import {
  getDownloadCandidates,
  getSharedProjectSnapshotCandidates,
  publicCdnSharedProjectUrl,
} from "./candidates";
import { downloadFirstSuccessfulCandidate } from "./tryCandidates";

const www = "https://www.orbiden.example/api/qelt-resources/v1";
const app = "https://app.orbiden.example/api/qelt-resources/v1";
const cdn = "https://public.orbiden.example/shared_project/s1";

it("tries the public hosts first, then the download endpoints", () => {
  // For each path the www host comes before the app host, and the addresses made from the page
  // come last: one with "/download" appended, one with it in place of the last segment.
  expect(getDownloadCandidates("s1", null, "https://app.orbiden.example/p/abc")).toEqual([
    cdn,
    `${www}/public/shared_project/s1`,
    `${app}/public/shared_project/s1`,
    `${www}/public/shared_project/s1/download`,
    `${app}/public/shared_project/s1/download`,
    `${www}/sharedProject/s1`,
    `${app}/sharedProject/s1`,
    `${www}/sharedProject/s1/download`,
    `${app}/sharedProject/s1/download`,
    "https://app.orbiden.example/p/abc/download",
    "https://app.orbiden.example/p/download",
  ]);
  // An address that cannot be parsed still gets the suffix, but no second variant with its last
  // segment replaced.
  expect(getDownloadCandidates(null, null, "not a URL")).toEqual(["not a URL/download"]);
  expect(getDownloadCandidates()).toEqual([]);
  expect(getSharedProjectSnapshotCandidates("s1")).toEqual([
    cdn,
    `${www}/public/shared_project/s1`,
    `${app}/public/shared_project/s1`,
  ]);
});

/**
 * Has no archive extension, so it counts only with a signature: "?SIG=1" passes whatever its case,
 * "?sv=1" does not. With ".qelt3" the extension is enough.
 */
const storage = "https://x.blob.core.windows.net/f";
it.each<[string, unknown, string[]]>([
  [
    "nothing but archives",
    ["https://a.example/p.png", "https://a.example/P.ZIP", "ftp://a.example/p.zip", 7, null],
    ["https://a.example/P.ZIP"],
  ],
  [
    "signed storage only",
    [storage, `${storage}?sv=1`, `${storage}?SIG=1`, `${storage}.qelt3?x`],
    [`${storage}?SIG=1`, `${storage}.qelt3?x`],
  ],
  [
    "JSON in a text",
    JSON.stringify([{ urls: ["https://a.example/1.qelt3"] }]),
    ["https://a.example/1.qelt3"],
  ],
  [
    "the likeliest members first, each once",
    {
      preview: "https://a.example/1.zip",
      original: { url: "https://a.example/2.zip" },
      qelt3: "https://a.example/3.zip",
      copy: "https://a.example/3.zip",
    },
    ["https://a.example/3.zip", "https://a.example/2.zip", "https://a.example/1.zip"],
  ],
])("collects candidates from a project's files: %s", (_, fileUrls, candidates) => {
  // Without a share id or a page address, the list holds nothing but what the files yield.
  expect(getDownloadCandidates(null, fileUrls)).toEqual(candidates);
});

it.each([
  ["https://orbiden.example", cdn],
  ["https://www.Staging-2.orbiden.example", "https://public.staging-2.orbiden.example/shared_project/s1"],
  ["https://www.a.b.orbiden.example", null],
  ["https://www.elsewhere.example", null],
  ["nowhere", null],
])("finds the public copy of projects of %s", (origin, url) => {
  expect(publicCdnSharedProjectUrl(origin, "s1")).toBe(url);
});

it.each([
  [new Error("Error invoking the host: Download failed: 503 www.orbiden.example/x"), 503],
  ["failed to fetch binary:404", 404],
  [new Error("Download failed: incomplete customizer archive"), null],
  [new Error("Download failed: 5033"), null],
  [undefined, null],
])("parses the status of %s", (error, status) => {
  // The number must end after three digits: 5033 is not read as 503, and a message without a
  // number has no status.
  expect(parseArchiveDownloadHttpStatus(error)).toBe(status);
});

/**
 * The first two are the same path on two hosts, and the third is a different path.
 */
const [origin, share, next] = [`${www}/a`, `${app}/a`, `${www}/b`];
it.each([
  [503, [origin, next]],
  [404, [origin, share, next]],
])("after a %i tries %j", async (status, tried) => {
  // Fails for all but the last URL, so the recorded calls show which ones were skipped: after a
  // 503 the same path on the other host, after a 404 none.
  const attempt = vi.fn(async (url: string) => {
    if (url === next) return "projects/p1.qelt3";
    throw new Error(`Download failed: ${status} host/path`);
  });
  expect(await downloadFirstSuccessfulCandidate([origin, share, next], attempt)).toEqual({
    localPath: "projects/p1.qelt3",
    candidate: next,
  });
  // Has to be checked before the calls below, which add to the same record.
  expect(attempt.mock.calls.flat()).toEqual(tried);
  // With no candidate left, the error of a failed attempt comes through, whereas an empty list has
  // a message of its own.
  await expect(downloadFirstSuccessfulCandidate([origin, share], attempt)).rejects.toThrow(
    `Download failed: ${status}`,
  );
  await expect(downloadFirstSuccessfulCandidate([], attempt)).rejects.toThrow(
    "No download candidates succeeded",
  );
});

it("reports why a URL failed, not that the project isn't at the next one", async () => {
  const attempt = vi.fn().mockRejectedValue(new Error("Download failed: 404 host/path"));
  // Applies to the first call only; later ones get the 404. The lost connection must be what
  // surfaces, though it was not the last failure.
  attempt.mockRejectedValueOnce(new Error("The connection was lost."));
  await expect(downloadFirstSuccessfulCandidate([origin, next], attempt)).rejects.toThrow("connection");
});

it.each([
  "The project is too large to download",
  "The project archive is damaged: one of its files was replaced",
])("tries no other URL after “%s”", async (message) => {
  // Both messages are about the project itself and not about one address, so the search has to
  // stop after a single attempt.
  const attempt = vi.fn().mockRejectedValue(new Error(message));
  await expect(downloadFirstSuccessfulCandidate([origin, next], attempt)).rejects.toThrow(message);
  expect(attempt).toHaveBeenCalledOnce();
});
