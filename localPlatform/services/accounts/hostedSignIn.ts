/*
 * Signs people in through web forms, for this website and for the app, with one password form for
 * e-mail, the providers and single sign-on. The form posts to its own address, so showing and
 * submitting it derive the same method and the same return target from path and query. Signing in
 * checks the attempt limit, finds or creates the account, compares its method, then its password,
 * and finally opens a session. The app gets its outcome through a redirect to its deep link, with
 * a code or an error; a website visitor is redirected to a page or sees the form again with a
 * notice.
 */
import {
  AUTH_CALLBACK_URL,
  type CallbackError,
  GATE_PROBE_PATH,
  LOGIN_EMAIL_PATH,
  LOGIN_ONLY_PARAM,
  LOGIN_PATH,
  LOGIN_SSO_PATH,
} from "../../../shared/auth/urls";
import { type PlatformRequest, type PlatformResponse, redirect } from "../../http";
import { type Html, html } from "../../pages/html";
import { page } from "../../pages/page";
import type { Platform } from "../../platform";
import { SAMPLE_PASSWORD } from "../../sample/accounts";
import { newAccount, type SignInMethod } from "../../state/account";
import { hashPassword } from "../../state/passwords";
import { POLICIES } from "../../state/policies";

/**
 * The first item is the id used in the "/auth/…/login/" links and matched against the route's
 * provider parameter; the second is the name shown to people.
 */
const PROVIDERS: readonly (readonly [SignInMethod, string])[] = [
  ["google", "Google"],
  ["apple", "Apple"],
  ["github", "GitHub"],
  ["slack", "Slack"],
];

/**
 * Without "unknown", signIn can't refuse with a code that has no text, and ERROR_TEXT must have an
 * entry for each remaining code.
 */
type HostedError = Exclude<CallbackError, "unknown">;

const ERROR_TEXT: Readonly<Record<HostedError, string>> = {
  account_not_found: "There is no account with that address.",
  email_registered_elsewhere:
    "That address signs in another way. Go back and choose the method you used before.",
  email_already_exists: "That address already has an account with a password. Sign in with that.",
  consent_required: "Accept the terms of service and the privacy policy to create your account.",
  auth_failed: "Too many wrong passwords. Wait a minute and try again.",
};

/** The redirect target after signing in: the app's deep link, or a page of this website. */
function readNext(request: PlatformRequest): { readonly isApp: boolean; readonly url: string } {
  const next = request.url.searchParams.get("next");
  // Only an exact match counts as the app. The same link with anything added is treated as a web
  // address below.
  if (next === AUTH_CALLBACK_URL) return { isApp: true, url: next };
  const home = request.urlOf("www", GATE_PROBE_PATH);
  // A relative target is resolved against the home page, so "/preview/" becomes a full address on
  // the www host. A missing target means home, and canParse keeps new URL from throwing on a
  // malformed one.
  const url = URL.canParse(next ?? home, home) ? new URL(next ?? home, home).href : home;
  // The check runs on the resolved address, because a relative value shows its host only then.
  // Whatever lies outside the www and app hosts is replaced by home.
  const isOwn = (["www", "app"] as const).some((label) => url.startsWith(request.urlOf(label, "/")));
  return { isApp: false, url: isOwn ? url : home };
}

/**
 * Single sign-on is recognised by its path and a provider by the route parameter. Everything else,
 * an unknown provider included, falls back to "email".
 */
function methodOf(request: PlatformRequest): SignInMethod {
  if (request.url.pathname === LOGIN_SSO_PATH) return "sso";
  const provider = PROVIDERS.find(([id]) => id === request.params.provider);
  return provider?.[0] ?? "email";
}

function heading(method: SignInMethod): readonly [title: string, text: string] {
  if (method === "email") return ["Sign in to Orbiden", "Use the address and password of your account."];
  if (method === "sso") return ["Single sign-on", "Use the address and password that you have at work."];
  // A method that isn't listed in PROVIDERS would appear under its bare id.
  const name = PROVIDERS.find(([id]) => id === method)?.[1] ?? method;
  return [`Continue with ${name}`, `Use the address and password of your ${name} account.`];
}

/** The other sign-in methods, offered on the first page only. */
function otherMethods(query: string): Html {
  // The query goes along to each method, so the return target and the login-only flag survive the
  // switch.
  const buttons = PROVIDERS.map(
    ([id, name]) => html`<a class="button quiet" href="/auth/${id}/login/${query}">Continue with ${name}</a>`,
  );
  return html`<div class="rule">or</div><div class="stack">${buttons}<a class="button quiet" href="${LOGIN_SSO_PATH}${query}">Use single sign-on</a></div>`;
}

/** After the browser handed the result to the app it stays on this page, so the page says what to do now. */
const RETURN_SCRIPT = html`<script>
const main = document.querySelector("main");
addEventListener("submit", () => setTimeout(() => main.classList.add("is-sent"), 1200));
addEventListener("pageshow", () => main.classList.remove("is-sent"));
</script>`;

/**
 * Renders the form for the first visit and again after a refusal. With an address already filled
 * in, the focus moves to the password field.
 */
function signInPage(
  request: PlatformRequest,
  notice: string | null = null,
  email = "",
  status = 200,
): PlatformResponse {
  const method = methodOf(request);
  const [title, text] = heading(method);
  // The mere presence of the parameter counts, even with an empty value. It hides the consent box
  // and the link for creating an account, and signIn applies the same test.
  const isOpenToNew = !request.url.searchParams.has(LOGIN_ONLY_PARAM);
  const returned = html`<div class="returned"><h1>Back to Orbiden Manager</h1><p>Your browser has asked to open the app. You can close this page.</p><p class="aside"><a href="">Sign in again</a></p></div>`;
  return page(
    title,
    html`<h1>${title}</h1><p>${text}</p>
${notice === null ? null : html`<p class="notice error" role="alert">${notice}</p>`}
<form method="post">
<label>Email<input class="field" name="email" type="email" autocomplete="username" required value="${email}" ${email === "" ? "autofocus" : ""}></label>
<label>Password<input class="field" name="password" type="password" autocomplete="current-password" required ${email === "" ? "" : "autofocus"}></label>
${method !== "email" && isOpenToNew ? html`<label class="check"><input type="checkbox" name="consent" value="1"><span>I'm new here and accept the <a href="/terms-of-service/">Terms of Service</a> and the <a href="/privacy-policy/">Privacy Policy</a>.</span></label>` : null}
<button class="button">Sign in</button>
</form>
${method === "email" && isOpenToNew ? html`<p class="aside">New to Orbiden? <a href="/">Create an account</a></p>` : null}
${request.url.pathname === LOGIN_EMAIL_PATH ? html`<p class="aside">Forgot your password? The samples' is <b>${SAMPLE_PASSWORD}</b>. To start over, close the app and delete <b>.cache/platform</b>.</p>` : null}
${request.url.pathname === LOGIN_PATH ? otherMethods(request.url.search) : null}
${readNext(request).isApp ? html`${returned}${RETURN_SCRIPT}` : null}`,
    { status },
  );
}

export const showSignIn = (_: Platform, request: PlatformRequest): PlatformResponse => signInPage(request);

export async function signIn(platform: Platform, request: PlatformRequest): Promise<PlatformResponse> {
  const form = await request.form();
  // The address is trimmed but the password is not, since spaces may belong to it.
  const email = (form.get("email") ?? "").trim();
  const password = form.get("password") ?? "";
  const method = methodOf(request);
  const next = readNext(request);

  // The app learns the reason from the error code in its deep link and gets the address back with
  // it; a website visitor reads the text from ERROR_TEXT above the form.
  const refuse = (error: HostedError): PlatformResponse =>
    next.isApp
      ? redirect(`${next.url}?${new URLSearchParams({ error, email })}`)
      : signInPage(request, ERROR_TEXT[error], email, 403);

  // This comes before the lookup and the password check, so an exhausted address is refused even
  // with the right password.
  if (platform.attempts.isExhausted(email)) return refuse("auth_failed");
  let account = platform.accounts.byEmail(email);
  if (account === null) {
    // A new account can start here only through a provider or single sign-on, without the
    // login-only flag and with consent given. The e-mail method never creates one on this page.
    if (request.url.searchParams.has(LOGIN_ONLY_PARAM) || method === "email")
      return refuse("account_not_found");
    if (!form.has("consent")) return refuse("consent_required");
    account = newAccount({
      email,
      method,
      password: hashPassword(password),
      firstName: "",
      lastName: "",
      username: email.split("@")[0],
      gdpr: POLICIES.gdprVersion,
      tou: POLICIES.touVersion,
    });
    platform.accounts.add(account);
  }
  // The method is compared before the password, so choosing the wrong button doesn't count as a
  // failed attempt.
  if (account.method !== method) {
    return refuse(account.method === "email" ? "email_already_exists" : "email_registered_elsewhere");
  }
  if (!platform.accounts.isPasswordOf(account, password)) {
    // Unlike the other refusals, a wrong password shows the form again even when the app started
    // the sign-in, so the user can retry without leaving the browser.
    platform.attempts.fail(email);
    return signInPage(request, "That password isn't right. Try again.", email, 403);
  }
  platform.attempts.succeed(email);
  const session = platform.signIn(request, account);
  // Both redirects carry the session, so the browser is signed in too; the app additionally gets a
  // code for the account in its link.
  if (!next.isApp) return redirect(next.url, session);
  const code = platform.sessions.issueCode(account);
  return redirect(`${next.url}?${new URLSearchParams({ code })}`, session);
}
