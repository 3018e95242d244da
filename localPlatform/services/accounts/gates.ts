/*
 * Serves the dashboard and the country question of a signed-in account, and keeps the dashboard
 * closed until the account is complete. Each handler looks up the account of the request and
 * redirects to the sign-in page when there is none. The dashboard then goes through the open
 * steps, e-mail first and country second, and renders only when neither is left. The country form
 * posts to its own path, and the redirect after saving leads back to the same page, which now
 * either thanks the user or asks again. Nothing is remembered here between requests: the stored
 * account alone decides what is shown.
 */
import { LOGIN_PATH, USERCHECK_PATH, VERIFY_EMAIL_PATH } from "../../../shared/auth/urls";
import { type HostLabel, type PlatformRequest, type PlatformResponse, redirect } from "../../http";
import { type Html, html } from "../../pages/html";
import { page } from "../../pages/page";
import type { Platform } from "../../platform";
import type { Account } from "../../state/account";
import { isDraft, isShared, type StoredProject } from "../../state/storedProject";

const COUNTRY_PATH = `${USERCHECK_PATH}country/`;
/**
 * These names are both the choices in the form and the values that saveCountry accepts, so a name
 * added here is offered and accepted at once.
 */
const COUNTRIES = [
  "Denmark",
  "Finland",
  "Germany",
  "Iceland",
  "Netherlands",
  "Norway",
  "Sweden",
  "Another country",
];

/** The sign-in page, which returns to the requested page. */
export function signInUrl(request: PlatformRequest): string {
  // Path and query are both kept, and URLSearchParams escapes them, so a "?" or "&" of the
  // requested page can't split the outer query: "/preview/?project=7" travels as
  // "%2Fpreview%2F%3Fproject%3D7".
  const next = request.urlOf(request.label as HostLabel, request.url.pathname + request.url.search);
  return request.urlOf("www", `${LOGIN_PATH}?${new URLSearchParams({ next })}`);
}

export const toSignIn = (request: PlatformRequest): PlatformResponse => redirect(signInUrl(request));

/** The app may have sent somebody here who is signed in with another account in the browser. */
export const accountNote = (request: PlatformRequest, { email }: Account): Html =>
  html`<p class="aside">You are signed in here as <b>${email}</b>.<br><a href="${signInUrl(request)}">Use another account</a></p>`;

/** Leads to the page of the first step that the account has not finished; null if there is none. */
export function toOpenStep({ verificationToken, country }: Account): PlatformResponse | null {
  // The order matters when both steps are open: an account with a pending token and no country
  // goes to the e-mail page first. Callers may go on only when the result is null.
  if (verificationToken !== null) return redirect(`${VERIFY_EMAIL_PATH}/`);
  return country === null ? redirect(COUNTRY_PATH) : null;
}

/** Back may show the page from the browser's memory, as it was before projects were saved, renamed or shared. */
const REFRESH_SCRIPT = html`<script>addEventListener("pageshow", ({ persisted }) => persisted && location.reload())</script>`;

/** The page behind all account gates: the app requests it to detect a closed gate. */
export function showDashboard(platform: Platform, request: PlatformRequest): PlatformResponse {
  const account = platform.accountOf(request);
  if (account === null) return toSignIn(request);
  const step = toOpenStep(account);
  if (step !== null) return step;
  const listProjects = (title: string, isListed: (project: StoredProject) => boolean) => {
    // A project must pass two tests: the state that the section is for, and the right of this
    // request to list projects in the project's own workspace.
    const listed = platform.library.projects.filter(
      ({ item, workspace }) => isListed(item) && platform.may(request, workspace, "project_list"),
    );
    const links = listed.map(
      ({ item }) => html`<li><a href="/preview/?project=${item.id}">${item.name}</a></li>`,
    );
    // An empty section yields false instead of a heading above an empty list.
    return listed.length > 0 && html`<h2>${title}</h2><ul>${links}</ul>`;
  };
  return page(
    "Your account",
    html`<h1>Hello, ${account.firstName || account.username}</h1><p>You are signed in as <b>${account.email}</b>. Your projects are in Orbiden Manager.</p>
<div class="stack"><a class="button" href="/">Open in the browser</a><a class="button quiet" href="/preview/">Upload a model</a><form method="post"><button class="button quiet">Sign out</button></form></div>
${listProjects("Saved, not shared yet", isDraft)}
${listProjects("Shared", isShared)}
${REFRESH_SCRIPT}`,
  );
}

export function showCountry(platform: Platform, request: PlatformRequest): PlatformResponse {
  const account = platform.accountOf(request);
  if (account === null) return toSignIn(request);
  // An account with a country gets the closing page, which is also where saveCountry's redirect
  // ends after a valid choice.
  if (account.country !== null) {
    const text = html`<h1>All done</h1><p>Thank you. You can close this page and go on in Orbiden Manager.</p>
<div class="stack"><a class="button quiet" href="/dashboard/">Your account</a></div>
${accountNote(request, account)}`;
    return page("All done", text);
  }
  const options = COUNTRIES.map((name) => html`<option>${name}</option>`);
  return page(
    "Where do you work?",
    html`<h1>Where do you work?</h1><p>We need your country for the invoices of your workspaces. You can change it later.</p>
<form method="post"><label>Country<select class="field" name="country" required><option value="">Choose one</option>${options}</select></label><button class="button">Save and continue</button></form>
${accountNote(request, account)}`,
  );
}

export async function saveCountry(platform: Platform, request: PlatformRequest): Promise<PlatformResponse> {
  const account = platform.accountOf(request);
  if (account === null) return toSignIn(request);
  const chosen = (await request.form()).get("country");
  // Only an exact match counts. A missing field, the empty "Choose one" or an unlisted name
  // becomes null, and the redirect then shows the form again.
  const country = COUNTRIES.find((name) => name === chosen) ?? null;
  platform.accounts.update(account, { country });
  return redirect(COUNTRY_PATH);
}
