import type { SessionUser } from "../../shared/auth/session";

/** What a signed-in user has to settle before the app opens. */
export type Gate = "consent" | "profile" | "verify";

/** The first gate that still holds the session. */
export function pendingGate({ consent, profile, emailVerified }: SessionUser): Gate | null {
  if (consent.status !== "current") return "consent";
  if (!profile.complete) return "profile";
  return emailVerified ? null : "verify";
}
