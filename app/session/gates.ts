import type { SessionUser } from "../../shared/auth/session";

/** A requirement that a signed-in user must meet before the app opens. */
export type Gate = "consent" | "profile" | "verify";

/** The first gate that the session hasn't passed. */
export function pendingGate({ consent, profile, emailVerified }: SessionUser): Gate | null {
  if (consent.status !== "current") return "consent";
  if (!profile.complete) return "profile";
  return emailVerified ? null : "verify";
}
