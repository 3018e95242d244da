import {
  EXCHANGE_CODE_PATH,
  GATE_PROBE_PATH,
  GRAPHQL_PATH,
  LOGIN_EMAIL_PATH,
  LOGIN_PATH,
  LOGIN_SSO_PATH,
  LOGOUT_PATH,
  RESEND_VERIFICATION_PATH,
} from "../shared/auth/urls";
import type { HostLabel, PlatformRequest, PlatformResponse } from "./http";
import { pageFont, pageStyles } from "./pages/page";
import type { Platform } from "./platform";
import { saveCountry, showCountry, showDashboard } from "./services/accounts/gates";
import { showSignIn, signIn, signInFinished } from "./services/accounts/hostedSignIn";
import { showLetters } from "./services/accounts/letters";
import { emailLogin, emailSignup, providerSignIn } from "./services/accounts/nativeSignIn";
import { privacyPolicy, termsOfService } from "./services/accounts/policies";
import { uploadProfileImage } from "./services/accounts/profileImage";
import { deactivate, exchangeCode, logout, logoutInBrowser, openLogout } from "./services/accounts/session";
import { resendVerification, sendFromPage, showVerifyEmail, verify } from "./services/accounts/verification";
import { showArFiles } from "./services/arViewer";
import { receiveBinary, serveBinary } from "./services/binaries";
import { executeGraphql } from "./services/graphql/executeGraphql";
import { showPreview, showSharingHelp } from "./services/preview";
import * as shared from "./services/sharedProjects";
import * as statics from "./services/staticFiles";
import { locateVisitor, logUsage } from "./services/usageLog";
import { versionFile } from "./services/versionFile";

type Handler = (platform: Platform, request: PlatformRequest) => PlatformResponse | Promise<PlatformResponse>;
type Route = readonly [
  hosts: readonly HostLabel[],
  method: "GET" | "POST" | "PUT",
  path: string,
  handler: Handler,
];

const SITE = ["www", "app"] as const;
const STATIC = "/api/qelt-static/v2";
const RESOURCES = "/api/qelt-resources/v1";

/** All routes. A segment with a colon matches any string without a slash, one with a star all the rest. */
const ROUTES: readonly Route[] = [
  [SITE, "POST", GRAPHQL_PATH, executeGraphql],

  [SITE, "POST", "/api/auth/native/email/login", emailLogin],
  [SITE, "POST", "/api/auth/native/email/signup", emailSignup],
  [SITE, "POST", "/api/auth/native/:provider/:authType", providerSignIn],
  [SITE, "POST", EXCHANGE_CODE_PATH, exchangeCode],
  [SITE, "POST", LOGOUT_PATH, logout],
  [SITE, "GET", LOGOUT_PATH, openLogout],
  [SITE, "POST", RESEND_VERIFICATION_PATH, resendVerification],
  [SITE, "GET", "/api/auth/email-verification/:token", verify],
  [SITE, "POST", "/api/auth/user/:id/deactivate", deactivate],

  [SITE, "GET", LOGIN_PATH, showSignIn],
  [SITE, "POST", LOGIN_PATH, signIn],
  [SITE, "GET", LOGIN_EMAIL_PATH, showSignIn],
  [SITE, "POST", LOGIN_EMAIL_PATH, signIn],
  [SITE, "GET", LOGIN_SSO_PATH, showSignIn],
  [SITE, "POST", LOGIN_SSO_PATH, signIn],
  [SITE, "GET", "/auth/:provider/login/", showSignIn],
  [SITE, "POST", "/auth/:provider/login/", signIn],
  [SITE, "GET", "/login/finished/", signInFinished],

  [SITE, "GET", GATE_PROBE_PATH, showDashboard],
  [SITE, "POST", GATE_PROBE_PATH, logoutInBrowser],
  [SITE, "GET", "/usercheck/country/", showCountry],
  [SITE, "POST", "/usercheck/country/", saveCountry],
  [SITE, "GET", "/verify-email/", showVerifyEmail],
  [SITE, "POST", "/verify-email/", sendFromPage],
  [SITE, "GET", "/preview/", showPreview],
  [SITE, "GET", "/help/sharing/", showSharingHelp],
  [SITE, "GET", "/letters/", showLetters],
  [SITE, "GET", "/terms-of-service/", termsOfService],
  [SITE, "GET", "/privacy-policy/", privacyPolicy],
  [SITE, "GET", "/hosted/page.css", pageStyles],
  [SITE, "GET", "/hosted/inter.woff2", pageFont],

  [["public"], "GET", "/shared_project/:id", shared.publicSnapshot],
  [SITE, "GET", `${RESOURCES}/public/shared_project/:id`, shared.snapshot],
  [SITE, "GET", `${RESOURCES}/public/shared_project/:id/download`, shared.snapshotDownload],
  [SITE, "GET", `${RESOURCES}/sharedProject/:id`, shared.memberSnapshot],
  [SITE, "GET", `${RESOURCES}/sharedProject/:id/download`, shared.memberDownload],
  [SITE, "GET", "/p/:shortId", shared.sharePage],
  [SITE, "GET", "/p/:shortId/download", shared.shareDownload],

  [SITE, "POST", "/api/qelt-log/v1/log/:kind/:user/:source", logUsage],
  [SITE, "GET", "/geoip", locateVisitor],

  [["cloudfront"], "PUT", "/upload/:hash", receiveBinary],
  [["cloudfront"], "GET", "/:a/:b/:c/:name", serveBinary],
  [SITE, "GET", "/api/qelt-repo/v2/binary/:owner/:name", serveBinary],
  [SITE, "GET", "/viewer-ar/v1/", showArFiles],
  [SITE, "GET", "/ar/data/:name", serveBinary],
  [SITE, "GET", "/ar/data/*path", statics.serveArFile],
  [SITE, "POST", `${STATIC}/user/image`, uploadProfileImage],
  [SITE, "POST", `${STATIC}/:domain/upload`, statics.upload],
  [SITE, "POST", `${STATIC}/:domain/unzip`, statics.unzip],
  [SITE, "POST", `${STATIC}/:domain/sizes`, statics.sizes],
  [SITE, "POST", `${STATIC}/:domain/remove`, statics.remove],
  [SITE, "GET", `${STATIC}/:domain/meta`, statics.meta],
  [SITE, "GET", `${STATIC}/:domain/list`, statics.list],
  [SITE, "GET", "/zintara/version.json", versionFile],
];

const compiled = ROUTES.map(([hosts, method, path, handler]) => ({
  hosts: new Set<string>(hosts),
  method,
  pattern: new RegExp(
    `^${path
      .replaceAll(".", "\\.")
      .replace(/:(\w+)/g, "(?<$1>[^/]+)")
      .replace(/\*(\w+)$/, "(?<$1>.+)")}$`,
  ),
  handler,
}));

/** Finds a request's handler and sets the request's `params`. */
export function findRoute(request: PlatformRequest): Handler | null {
  const method = request.method === "HEAD" ? "GET" : request.method;
  for (const route of compiled) {
    if (route.method !== method || !route.hosts.has(request.label)) continue;
    const match = route.pattern.exec(request.url.pathname);
    if (match === null) continue;
    const segments = Object.entries(match.groups ?? {});
    request.params = Object.fromEntries(segments.map(([name, value]) => [name, decodeURIComponent(value)]));
    return route.handler;
  }
  return null;
}
