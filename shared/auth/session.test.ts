/*
 * Checks how a platform response becomes a session user, and when a shorter query is tried. A fake
 * `post` hands out prepared responses in order and logs the queries in a shared array, which has
 * to be emptied before a test counts them.
 */
import { expect, it } from "vitest";
import { fetchSessionUser, parseSessionUser, readConsent, readProfile } from "./session";

const respondingWith =
  (...responses: unknown[]) =>
  async (query: string) => {
    queries.push(query);
    return responses.shift() ?? null;
  };
/**
 * The fake above touches this only when called, by which time the module has been evaluated.
 */
let queries: string[] = [];

const user = {
  id: "u1",
  tou: 3,
  gdpr: 2,
  isTouCurrent: true,
  isGdprCurrent: true,
  firstName: "Ada",
  lastName: "Berg",
  questionnaire: { occupation: { value: "Designer" } },
  isCiamUser: false,
  emailDetails: { email: "ada@example.org", verificationToken: null },
};
/**
 * Without a code, `extensions` is left out, which reads as a refusal of the query.
 */
const refusal = (code?: string) => ({ errors: [{ message: "no", ...(code && { extensions: { code } }) }] });

it("reads the signed-in user", async () => {
  expect(await fetchSessionUser(respondingWith({ data: { user } }))).toEqual({
    id: "u1",
    email: "ada@example.org",
    consent: { status: "current", terms: true, privacy: true },
    profile: { complete: true, exempt: false, firstName: "Ada", lastName: "Berg", occupation: "Designer" },
    emailVerified: true,
  });
});

it("retries with fewer fields only when the query was refused, not the session", async () => {
  queries = [];
  expect(await fetchSessionUser(respondingWith(refusal("FORBIDDEN")))).toBeNull();
  expect(queries).toHaveLength(1);
  queries = [];
  // PARTIAL is no signed-out code, so the user beside the error is still read.
  const minimal = { data: { user: { id: "u2" } }, ...refusal("PARTIAL") };
  const found = await fetchSessionUser(respondingWith({ data: { user }, ...refusal() }, minimal));
  // Fields absent from the record count in the user's favour: accepted, complete and verified.
  expect(found).toEqual({
    id: "u2",
    consent: { status: "current", terms: true, privacy: true },
    profile: { complete: true, exempt: false },
    emailVerified: true,
  });
  expect(queries).toHaveLength(2);
});

// "never" needs both versions at 0; with tou 0 and gdpr 2, something was accepted once, hence
// "outdated".
it.each([
  [{ tou: 0, gdpr: 0, isTouCurrent: false, isGdprCurrent: false }, "never", false, false],
  [{ tou: 3, gdpr: 2, isTouCurrent: false, isGdprCurrent: true }, "outdated", false, true],
  [{ tou: 0, gdpr: 2, isTouCurrent: false, isGdprCurrent: false }, "outdated", false, false],
  [{ tou: null, isTouCurrent: null }, "current", true, true],
])("reads the consent of %j as %s", (record, status, terms, privacy) => {
  expect(readConsent(record)).toEqual({ status, terms, privacy });
});

// Null under a present key is incomplete unless the user is exempt, but the last record lacks
// whole keys and so passes.
it.each([
  [{ firstName: "  ", lastName: "B", questionnaire: { occupation: { value: "x" } } }, false],
  [{ firstName: null, lastName: null, questionnaire: null }, false],
  [{ firstName: null, lastName: null, questionnaire: null, isCiamUser: true }, true],
  [{ firstName: null }, true],
])("finds the profile %j complete: %s", (record, complete) => {
  expect(readProfile(record).complete).toBe(complete);
});

it("returns null for anything but a user with a string id", () => {
  const payloads = [null, "x", {}, { data: { user: { id: 7 } } }, { data: null }];
  expect(payloads.map(parseSessionUser)).toEqual([null, null, null, null, null]);
  const unverified = { data: { user: { ...user, emailDetails: { verificationToken: "t" } } } };
  expect(parseSessionUser(unverified)?.emailVerified).toBe(false);
});
