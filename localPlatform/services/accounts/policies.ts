/*
 * Builds the terms of service and the privacy policy as plain pages. Both hand their title,
 * version, effective time and sections to one shared layout. Versions and times come from
 * POLICIES, the same source from which sign-up copies the accepted version into an account, so the
 * number on the page and the recorded one agree.
 */
import type { PlatformResponse } from "../../http";
import { type Html, html } from "../../pages/html";
import { page } from "../../pages/page";
import { POLICIES } from "../../state/policies";

/**
 * The fixed zone keeps the day the same on every machine. In local time, midnight UTC on 1 March
 * would read as the last day of February anywhere west of Greenwich.
 */
const date = (time: string): string =>
  new Date(time).toLocaleDateString("en-GB", { dateStyle: "long", timeZone: "UTC" });

/**
 * Sections appear in the order given, each a pair of heading and one paragraph.
 */
function policy(
  title: string,
  version: number,
  effectiveAt: string,
  sections: readonly (readonly [string, string])[],
): PlatformResponse {
  const parts: Html[] = sections.map(([heading, text]) => html`<h2>${heading}</h2><p>${text}</p>`);
  return page(
    title,
    html`<h1>${title}</h1><p>Version ${version}, effective ${date(effectiveAt)}.</p>${parts}`,
    { wide: true },
  );
}

/**
 * Shows touVersion, the number that new accounts store as "tou".
 */
export const termsOfService = (): PlatformResponse =>
  policy("Terms of Service", POLICIES.touVersion, POLICIES.touEffectiveAt, [
    [
      "Your work stays yours",
      "You keep every right to the projects, materials and pictures that you bring to Orbiden. We store and show them only so that you and the people you invite can work with them.",
    ],
    [
      "Workspaces",
      "Whoever owns a workspace decides who may see and change what is in it. When a workspace is deleted, its projects are deleted with it.",
    ],
    [
      "Shared projects",
      "A project that you publish can be opened and downloaded by everyone who has its link, until you take it back.",
    ],
    [
      "Fair use",
      "Don't use Orbiden to share what you have no right to, or to disturb the work of others. We may pause an account that does.",
    ],
    ["Ending", "You can delete your account at any time, from your profile."],
  ]);

/**
 * Shows gdprVersion, the number that new accounts store as "gdpr".
 */
export const privacyPolicy = (): PlatformResponse =>
  policy("Privacy Policy", POLICIES.gdprVersion, POLICIES.gdprEffectiveAt, [
    [
      "What we keep",
      "Your name, your e-mail address, the kind of work you do, and the policies you accepted. Passwords are kept only in a form from which they can't be read back.",
    ],
    [
      "What it is for",
      "To let you sign in, to show your team who changed what, and to write to you about your account. News about the product comes only if you ask for it.",
    ],
    ["Who sees it", "The members of your workspaces see your name. Nobody else does."],
    ["Cookies", "One cookie keeps you signed in. There are no others."],
    ["Your rights", "You can delete your account, and with it what we keep about you, from your profile."],
  ]);
