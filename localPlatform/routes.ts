/*
 * Maps a request to the function that answers it. The table lists hosts, method, path and handler,
 * and is compiled once, when the module loads, into sets of hosts and regular expressions. The
 * lookup goes through the compiled routes in the order of the table and returns the first that
 * fits, so a fixed path has to stand above a pattern that also matches it. It doesn't call the
 * handler: it leaves the path's named segments on the request and returns the function to the
 * caller.
 */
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
import { showSignIn, signIn } from "./services/accounts/hostedSignIn";
import { showLetters } from "./services/accounts/letters";
import { emailLogin, emailSignup, providerSignIn } from "./services/accounts/nativeSignIn";
import { privacyPolicy, termsOfService } from "./services/accounts/policies";
import { uploadProfileImage } from "./services/accounts/profileImage";
import { deactivate, exchangeCode, logout, logoutInBrowser, openLogout } from "./services/accounts/session";
import { resendVerification, sendFromPage, showVerifyEmail, verify } from "./services/accounts/verification";
import { showArFiles } from "./services/arViewer";
import { deliverBinary, receiveBinary, serveBinary } from "./services/binaries";
import { executeGraphql } from "./services/graphql/executeGraphql";
import { showPreview, showSharingHelp } from "./services/preview";
import * as shared from "./services/sharedProjects";
import * as statics from "./services/staticFiles";
import { locateVisitor, logUsage } from "./services/usageLog";
import { versionFile } from "./services/versionFile";

/**
 * The result may be a response or a promise of one, so a caller has to await it in either case.
 */
type Handler = (platform: Platform, request: PlatformRequest) => PlatformResponse | Promise<PlatformResponse>;
/**
 * Hosts are labels such as "www" or "app", not full names. HEAD is missing from the methods
 * because the lookup treats it as GET.
 */
type Route = readonly [
  hosts: readonly HostLabel[],
  method: "GET" | "POST" | "PUT",
  path: string,
  handler: Handler,
];

/** Where people have their accounts. */
const WEB = ["www"] as const;
/** Share pages are also on a host of their own, and ask it for all that they need. */
const SHARED = ["www", "app"] as const;
const STATIC = "/api/qelt-static/v2";
const RESOURCES = "/api/qelt-resources/v1";

/** All routes. A segment with a colon matches any string without a slash, one with a star all the rest. */
const ROUTES: readonly Route[] = [
  [SHARED, "POST", GRAPHQL_PATH, executeGraphql],

  [WEB, "POST", "/api/auth/native/email/login", emailLogin],
  [WEB, "POST", "/api/auth/native/email/signup", emailSignup],
  [WEB, "POST", "/api/auth/native/:provider/:authType", providerSignIn],
  [WEB, "POST", EXCHANGE_CODE_PATH, exchangeCode],
  [WEB, "POST", LOGOUT_PATH, logout],
  [WEB, "GET", LOGOUT_PATH, openLogout],
  [WEB, "POST", RESEND_VERIFICATION_PATH, resendVerification],
  [WEB, "GET", "/api/auth/email-verification/:token", verify],
  [WEB, "POST", "/api/auth/user/:id/deactivate", deactivate],

  [WEB, "GET", LOGIN_PATH, showSignIn],
  [WEB, "POST", LOGIN_PATH, signIn],
  [WEB, "GET", LOGIN_EMAIL_PATH, showSignIn],
  [WEB, "POST", LOGIN_EMAIL_PATH, signIn],
  [WEB, "GET", LOGIN_SSO_PATH, showSignIn],
  [WEB, "POST", LOGIN_SSO_PATH, signIn],
  [WEB, "GET", "/auth/:provider/login/", showSignIn],
  [WEB, "POST", "/auth/:provider/login/", signIn],

  [WEB, "GET", GATE_PROBE_PATH, showDashboard],
  [WEB, "POST", GATE_PROBE_PATH, logoutInBrowser],
  [WEB, "GET", "/usercheck/country/", showCountry],
  [WEB, "POST", "/usercheck/country/", saveCountry],
  [WEB, "GET", "/verify-email/", showVerifyEmail],
  [WEB, "POST", "/verify-email/", sendFromPage],
  [WEB, "GET", "/preview/", showPreview],
  [WEB, "GET", "/help/sharing/", showSharingHelp],
  [WEB, "GET", "/letters/", showLetters],
  [WEB, "GET", "/terms-of-service/", termsOfService],
  [WEB, "GET", "/privacy-policy/", privacyPolicy],
  [SHARED, "GET", "/hosted/page.css", pageStyles],
  [SHARED, "GET", "/hosted/inter.woff2", pageFont],

  [["public"], "GET", "/shared_project/:id", shared.publicSnapshot],
  [SHARED, "GET", `${RESOURCES}/public/shared_project/:id`, shared.snapshot],
  [SHARED, "GET", `${RESOURCES}/public/shared_project/:id/download`, shared.snapshotDownload],
  [SHARED, "GET", `${RESOURCES}/sharedProject/:id`, shared.memberSnapshot],
  [SHARED, "GET", `${RESOURCES}/sharedProject/:id/download`, shared.memberDownload],
  [SHARED, "GET", "/p/:shortId", shared.sharePage],
  [SHARED, "GET", "/p/:shortId/download", shared.shareDownload],

  [SHARED, "POST", "/api/qelt-log/v1/log/:kind/:user/:source", logUsage],
  [WEB, "GET", "/geoip", locateVisitor],

  [["cloudfront"], "PUT", "/upload/:hash", receiveBinary],
  [["cloudfront"], "GET", "/:a/:b/:c/:name", deliverBinary],
  [WEB, "GET", "/api/qelt-repo/v2/binary/:owner/:name", serveBinary],
  [SHARED, "GET", "/viewer-ar/v1/", showArFiles],
  [SHARED, "GET", "/ar/data/:name", serveBinary],
  [SHARED, "GET", "/ar/data/*path", statics.serveArFile],
  [WEB, "POST", `${STATIC}/user/image`, uploadProfileImage],
  [SHARED, "POST", `${STATIC}/:domain/upload`, statics.upload],
  [SHARED, "POST", `${STATIC}/:domain/unzip`, statics.unzip],
  [SHARED, "POST", `${STATIC}/:domain/sizes`, statics.sizes],
  [SHARED, "POST", `${STATIC}/:domain/remove`, statics.remove],
  [SHARED, "GET", `${STATIC}/:domain/meta`, statics.meta],
  [SHARED, "GET", `${STATIC}/:domain/list`, statics.list],
  [WEB, "GET", "/zintara/version.json", versionFile],
];

/**
 * Dots are escaped first, since the later replacements insert patterns that contain dots of their
 * own. So "/hosted/page.css" matches a literal dot, and "/p/:shortId/download" becomes
 * ^/p/(?<shortId>[^/]+)/download$. A star counts only at the end of a path. Segment names become
 * group names, so they have to be valid identifiers and differ within one path.
 */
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
  // A HEAD request runs the same handler as GET, which is how the gate probe reaches the
  // dashboard's handler.
  const method = request.method === "HEAD" ? "GET" : request.method;
  // Order decides here: "/api/auth/native/email/login" also fits the pattern with :provider and
  // :authType, and "/ar/data/x.svg" also fits the one with the star.
  for (const route of compiled) {
    // A path that exists on another host only is passed over, as if it were unknown.
    if (route.method !== method || !route.hosts.has(request.label)) continue;
    // The pathname has no query string. Slashes at the end count: "/letters" doesn't match
    // "/letters/". The expressions have no global flag, so sharing them between requests carries
    // no position over.
    const match = route.pattern.exec(request.url.pathname);
    if (match === null) continue;
    const segments = Object.entries(match.groups ?? {});
    // Values are decoded after the match, so "%2F" doesn't split a segment, but the handler then
    // finds a real slash in the value. A malformed escape such as "%" makes the decoding throw a
    // URIError.
    request.params = Object.fromEntries(segments.map(([name, value]) => [name, decodeURIComponent(value)]));
    return route.handler;
  }
  // A wrong host, a wrong method and an unknown path all end here, and the caller can't tell them
  // apart.
  return null;
}
