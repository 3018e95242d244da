/*
 * Confirms e-mail addresses by letters with a link. The state is the account's verificationToken:
 * a string while the address is unconfirmed, null afterwards. Sending a letter sets a new token,
 * opening its link clears it and may sign the user in, and the waiting page reads it to decide
 * where the user belongs.
 */
import { randomUUID } from "node:crypto";
import { VERIFY_EMAIL_PATH } from "../../../shared/auth/urls";
import { json, type PlatformRequest, type PlatformResponse, redirect } from "../../http";
import { html } from "../../pages/html";
import { page } from "../../pages/page";
import type { Platform } from "../../platform";
import type { Account } from "../../state/account";
import { verificationLetter } from "../../state/letter";
import { accountNote, toSignIn } from "./gates";

export function sendVerification(platform: Platform, account: Account): void {
  const verificationToken = randomUUID();
  // An account holds one token, so this replaces the one in any earlier letter. It is stored
  // before the letter goes out, so the link works as soon as somebody can read it.
  platform.accounts.update(account, { verificationToken });
  platform.letters.send(verificationLetter(account.email, verificationToken));
}

export function resendVerification(platform: Platform, request: PlatformRequest): PlatformResponse {
  const account = platform.accountOf(request);
  if (account === null) return json({ error: "unauthenticated" }, 401);
  // A confirmed account gets the same empty answer but no letter. A new token would make its
  // address count as unconfirmed again.
  if (account.verificationToken !== null) sendVerification(platform, account);
  return json({});
}

/** Whether the user has opened a link in a letter. Pages and projects can lead to the same URL. */
function isFromLetter(request: PlatformRequest): boolean {
  // Browsers send "document" for a page opened in a tab, but "image" or "iframe" when another page
  // embeds the URL. Embedded requests therefore never sign anybody in.
  if ((request.header("sec-fetch-dest") ?? "document") !== "document") return false;
  const isInbox = /^https?:\/\/[^/]+\/letters\/$/.test(request.header("referer") ?? "");
  return isInbox || (request.header("sec-fetch-site") ?? "none") === "none";
}

/** The target of the verification link, which signs the user in once, but never out of another account. */
export function verify(platform: Platform, request: PlatformRequest): PlatformResponse {
  const account = platform.accounts.byVerificationToken(request.params.token);
  if (account === null) {
    const text = html`<h1>This link no longer works</h1><p>It has been used, or a newer letter has replaced it. If your address isn't confirmed yet, open the newest letter, or send yourself another one from the app.</p>`;
    return page("Link out of date", text, { status: 404 });
  }
  // If nobody is signed in, current is the link's own account, so the comparison of ids below
  // passes. If B is signed in and opens A's link, A's address is confirmed but B stays signed in.
  const current = platform.accountOf(request) ?? account;
  // Clearing the token uses up the link: opening it a second time finds no account and gets the
  // 404 page.
  platform.accounts.update(account, { verificationToken: null });
  const text = html`<h1>Your address is confirmed</h1><p><b>${account.email}</b> is ready. You can close this page and go on in Orbiden Manager.</p><div class="stack"><a class="button quiet" href="/dashboard/">Your account</a></div>`;
  const response = page("Address confirmed", text);
  // The address is confirmed by now in either case; these conditions decide only about signing in.
  if (!isFromLetter(request) || current.id !== account.id) return response;
  return { ...response, headers: { ...response.headers, ...platform.signIn(request, account) } };
}

export function showVerifyEmail(platform: Platform, request: PlatformRequest): PlatformResponse {
  const account = platform.accountOf(request);
  if (account === null) return toSignIn(request);
  if (account.verificationToken === null) return redirect("/dashboard/");
  return page(
    "Confirm your address",
    html`<h1>Check your inbox</h1><p>We sent a letter to <b>${account.email}</b>. Open the link in it to activate your account.</p>
<form method="post" action="${VERIFY_EMAIL_PATH}/"><button class="button">Send it again</button></form>
<p class="aside"><a href="/letters/">Read the mail of this sample platform</a></p>
${accountNote(request, account)}`,
  );
}

export function sendFromPage(platform: Platform, request: PlatformRequest): PlatformResponse {
  // The result is dropped, even a 401. The page that the redirect leads to checks the account
  // again, and sends signed-out users to sign in and confirmed ones to the dashboard.
  resendVerification(platform, request);
  return redirect(`${VERIFY_EMAIL_PATH}/`);
}
