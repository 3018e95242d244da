export interface Letter {
  readonly to: string;
  readonly subject: string;
  readonly text: string;
  /** What its button opens: a path of the website. */
  readonly action: { readonly label: string; readonly path: string };
  readonly sentAt: string;
}

/** Asks the owner of an address to confirm it. */
export const verificationLetter = (email: string, token: string): Omit<Letter, "sentAt"> => ({
  to: email,
  subject: "Confirm your address",
  text: "One click, and your Orbiden account is ready.",
  action: { label: "Confirm address", path: `/api/auth/email-verification/${token}` },
});
