import { existsSync, readFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { type Browser, type BrowserContext, chromium, devices, type Page, type Route } from "playwright";
import type { FakePhone } from "../app/platform/phone/testing/fakePhone";
import type { HttpResponse } from "../host/shell/hostShell";
import { PlatformRoute } from "../host/shell/platformRoute";
import { SessionCookies } from "../host/shell/session/cookies";
import { SessionHttpClient } from "../host/shell/session/httpClient";
import { findChromium } from "../scripts/chromium.mjs";
import { PLATFORM_DOMAIN } from "../shared/platformDomain";
import type { TestEnvironment } from "./testEnvironment";

const PAGE_FOLDER = resolve("dist/page");
/** Chromium serves no page under an iPhone's own scheme, so both systems have Android's origin. */
const ORIGIN = "https://localhost";
/** Where an iPhone's camera and home indicator lie over the page. */
const IPHONE_INSETS = { top: 59, bottom: 34 };
const DEVICES = {
  ios: { ...devices["iPhone 15"], viewport: { width: 393, height: 852 } },
  android: { ...devices["Pixel 7"], viewport: { width: 412, height: 915 } },
};

const bytesOf = async ({ body }: HttpResponse) => new Uint8Array(await new Response(body).arrayBuffer());

/** Marks the requests that the page sends without cookies: those that are intercepted have none in any case. */
const ANONYMOUS = "x-anonymous";

function markAnonymousRequests(header: string): void {
  const { fetch } = window;
  window.fetch = (input, init) => {
    if (init?.credentials !== "omit") return fetch(input, init);
    return fetch(input, { ...init, headers: { ...init.headers, [header]: "yes" } });
  };
}

/** The built page in the shell of a phone, which reaches the local platform. */
export class PhoneApp {
  /** The page's console errors and uncaught exceptions. */
  readonly errors: string[] = [];
  page!: Page;
  private readonly cookies: SessionCookies;
  private readonly http: SessionHttpClient;

  private constructor(
    private readonly browser: Browser,
    private readonly context: BrowserContext,
    private readonly phone: FakePhone,
    { home, platform }: TestEnvironment,
  ) {
    this.cookies = new SessionCookies(join(home, `${phone.system}-cookies.json`));
    this.http = new SessionHttpClient(this.cookies, new PlatformRoute(platform.url));
    phone.respond = async ({ method, url, headers, data, disableRedirects }) => {
      const response = await this.http.fetch(url, {
        ...{ method, headers, credentials: "include" },
        body: data === undefined ? undefined : JSON.stringify(data),
        redirect: disableRedirects ? "manual" : "follow",
      });
      const isJson = response.headers.get("content-type")?.includes("application/json");
      return {
        status: response.status,
        headers: Object.fromEntries(response.headers),
        data: isJson ? await response.json() : await bytesOf(response),
      };
    };
    phone.native.AuthCookies.clearOrbiden = async () => {
      for (const { name, domain, path } of await this.cookies.get({ domain: PLATFORM_DOMAIN })) {
        await this.cookies.remove(`https://${domain}${path}`, name);
      }
    };
    phone.native.Browser.open = async ({ url }) => {
      phone.calls.push(`open ${url}`);
      setTimeout(() => phone.emit("browserPageLoaded"));
    };
  }

  static async start(phone: FakePhone, environment: TestEnvironment): Promise<PhoneApp> {
    const browser = await chromium.launch({
      executablePath: findChromium() ?? undefined,
      args: ["--enable-unsafe-swiftshader"],
    });
    const context = await browser.newContext({
      ...DEVICES[phone.system],
      deviceScaleFactor: Number(process.env.VITE_SHOT_SCALE ?? 1) / 2, // WebGL runs in software
    });
    const app = new PhoneApp(browser, context, phone, environment);
    await context.route(`${ORIGIN}/**`, (route) => app.serveFile(route));
    await context.route(
      ({ hostname }) => hostname.endsWith(PLATFORM_DOMAIN),
      (route) => app.serveRequest(route),
    );
    await app.restart();
    return app;
  }

  /** Starts the app again, as after the system has ended it. */
  async restart(): Promise<void> {
    await this.page?.close();
    const page = await this.context.newPage();
    this.page = page;
    page.setDefaultTimeout(60_000);
    page.on("console", (message) => {
      const { url } = message.location();
      // An AR button's image is looked for beside the page first.
      if (message.type() !== "error" || url.startsWith(`${ORIGIN}/ar/data/`)) return;
      this.errors.push(`${message.text()} (${url})`);
    });
    page.on("pageerror", (error) => this.errors.push(String(error)));
    if (this.phone.system === "ios") {
      const session = await this.context.newCDPSession(page);
      await session.send("Emulation.setSafeAreaInsetsOverride", { insets: IPHONE_INSETS });
    }
    await page.exposeFunction("postToPhone", (call: never) => void this.phone.receive(call));
    await page.addInitScript(this.phone.script);
    await page.addInitScript(markAnonymousRequests, ANONYMOUS);
    this.phone.connect((result) => {
      page.evaluate((data) => Object(window).Capacitor.fromNative(data), result).catch(() => {}); // the page is gone
    });
    await page.goto(`${ORIGIN}/index.html`);
  }

  /** Connects the phone to a network, or takes that away. */
  setOnline(connected: boolean): void {
    this.phone.native.Network.getStatus = async () => ({ connected });
    this.phone.emit("networkStatusChange", { connected });
  }

  /** Presses the system's back button. */
  async pressBack(): Promise<void> {
    if (this.phone.hasListeners("backButton")) this.phone.emit("backButton", { canGoBack: true });
    else await this.page.goBack();
  }

  async close(): Promise<void> {
    await this.browser.close();
  }

  /** The page's own files, and those of the phone. */
  private async serveFile(route: Route): Promise<void> {
    const { pathname } = new URL(route.request().url());
    const [, stored] = pathname.split("/_capacitor_file_/data/user/0/app/files/");
    const file = stored && this.phone.files.get(stored);
    if (file) return route.fulfill({ body: Buffer.from(file) });
    if (stored) return route.fulfill({ status: 404 });
    const path = join(PAGE_FOLDER, decodeURIComponent(pathname));
    if (!existsSync(path)) return route.fulfill({ status: 404 });
    if (this.phone.system === "android" || !path.endsWith(".js")) return route.fulfill({ path });
    // The page recognises an iPhone by its scheme.
    const body = readFileSync(path, "utf8").replace(
      "location.protocol===`capacitor:`",
      "location.protocol===`https:`",
    );
    return route.fulfill({ body, contentType: "text/javascript" });
  }

  /** What the web view itself requests from the platform. */
  private async serveRequest(route: Route): Promise<void> {
    const request = route.request();
    try {
      const credentials = ANONYMOUS in request.headers() ? "omit" : "include";
      const response = await this.http.fetch(request.url(), { credentials });
      const headers = { "Access-Control-Allow-Origin": ORIGIN, "Access-Control-Allow-Credentials": "true" };
      const body = Buffer.from(await bytesOf(response));
      const contentType = response.headers.get("content-type") ?? undefined;
      await route.fulfill({ status: response.status, headers, contentType, body });
    } catch {
      await route.abort();
    }
  }
}
