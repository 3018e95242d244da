/*
 * Lets the owner of an e-mail account replace a forgotten password in two rounds through the same
 * address. Without a code in the query, the page asks for an address and the submit sends a letter
 * whose link carries a code. With a code, the page asks for the new password and the submit
 * redeems the code, stores the hash and closes the account's sessions. The forms post to their own
 * address, which is how the code reaches the second submit.
 */
import { RESTORE_PASSWORD_PATH as PATH } from "../../../shared/auth/urls";
import type { PlatformRequest, PlatformResponse } from "../../http";
import { html } from "../../pages/html";
import { page } from "../../pages/page";
import type { Platform } from "../../platform";
import { hashPassword, MIN_PASSWORD_LENGTH } from "../../state/passwords";

function showExpiredLink(): PlatformResponse {
  const text = html`<h1>This link no longer works</h1><p>Links work once, for five minutes.</p><div class="stack"><a class="button" href="${PATH}">Send a new one</a></div>`;
  return page("Link expired", text, { status: 403 });
}

/** Asks for the e-mail address or, with the code from the e-mail, for the new password. */
export function showRestorePassword(platform: Platform, request: PlatformRequest): PlatformResponse {
  const { searchParams } = request.url;
  const code = searchParams.get("code");
  if (code === null) {
    return page(
      "New password",
      html`<h1>Choose a new password</h1><p>We send a link to your address that lets you choose one.</p>
<form method="post"><label>Email<input class="field" name="email" type="email" autocomplete="username" required autofocus value="${searchParams.get("email") ?? ""}"></label><button class="button">Send the link</button></form>`,
    );
  }
  // The code is only read here and redeemed on submit; redeeming it now would leave the form with
  // a used link.
  const account = platform.accounts.byId(platform.sessions.readCode(code));
  if (account === null) return showExpiredLink();
  // A password manager saves the new password for the address in the form.
  return page(
    "New password",
    html`<h1>Choose a new password</h1><p>Use at least ${MIN_PASSWORD_LENGTH} characters.</p>
<form method="post"><label>Email<input class="field" type="email" autocomplete="username" readonly value="${account.email}"></label>
<label>New password<input class="field" name="password" type="password" autocomplete="new-password" minlength="${MIN_PASSWORD_LENGTH}" required autofocus></label><button class="button">Save password</button></form>`,
  );
}

export async function restorePassword(
  platform: Platform,
  request: PlatformRequest,
): Promise<PlatformResponse> {
  const form = await request.form();
  const code = request.url.searchParams.get("code");
  if (code === null) {
    const email = form.get("email") ?? "";
    const account = platform.accounts.byEmail(email);
    // Accounts of other sign-in methods get no letter, as this page changes only passwords of
    // e-mail accounts.
    if (account?.method === "email") {
      platform.letters.send({
        to: account.email,
        subject: "Choose a new password",
        text: "The link works for five minutes. If you didn't ask for it, do nothing.",
        action: { label: "Choose password", path: `${PATH}?code=${platform.sessions.issueCode(account)}` },
      });
    }
    // The answer is the same whether or not a letter went out, so it doesn't reveal who has an
    // account.
    const text = html`<h1>Check your inbox</h1><p>If <b>${email}</b> has an account with a password, the link is on its way.</p><p class="aside"><a href="/letters/">Read the mail of this sample platform</a></p>`;
    return page("Link sent", text);
  }
  const password = form.get("password") ?? "";
  // The length is checked first, so a password that is too short doesn't use up the code. The
  // account comes from the code alone: the address field of that form has no name and isn't sent.
  const account =
    password.length < MIN_PASSWORD_LENGTH ? null : platform.accounts.byId(platform.sessions.redeemCode(code));
  if (account === null) return showExpiredLink();
  platform.accounts.update(account, { password: hashPassword(password) });
  // Sessions opened with the old password end here. The response opens no new one, so the user
  // signs in again, as the page says.
  platform.sessions.closeAllOf(account);
  return page(
    "Password saved",
    html`<h1>Your password is saved</h1><p>Sign in with it in Orbiden Manager, or here.</p><div class="stack"><a class="button quiet" href="/dashboard/">Your account</a></div>`,
  );
}
