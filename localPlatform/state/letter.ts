export interface Letter {
  readonly to: string;
  readonly subject: string;
  readonly text: string;
  /** The website path that its button opens. */
  readonly action: { readonly label: string; readonly path: string };
  readonly sentAt: string;
}

/** Asks a user to verify their e-mail address. */
export const verificationLetter = (email: string, token: string): Omit<Letter, "sentAt"> => ({
  to: email,
  subject: "Confirm your address",
  text: "One click, and your Orbiden account is ready.",
  action: { label: "Confirm address", path: `/api/auth/email-verification/${token}` },
});
