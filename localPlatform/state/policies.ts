/** The policies in force. Accounts that accepted older ones are asked again. */
export const POLICIES = {
  gdprVersion: 3,
  touVersion: 4,
  gdprEffectiveAt: "2026-01-15T00:00:00.000Z",
  touEffectiveAt: "2026-03-01T00:00:00.000Z",
} as const;
