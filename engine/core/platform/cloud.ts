import { deployment } from "./deployment";

/** The platform's environments, by the first label of their hosts. */
export const Env = {
  Test: "test",
  Staging: "staging",
  Alpha: "alpha",
  Beta: "beta",
  Delta: "delta",
  Gamma: "gamma",
  Render: "render",
  Animations: "animations",
  WebXR: "webxr",
  Playground: "playground",
  Preprod: "preprod",
  ComW: "comw",
  Prod: "www",
  PrfmTest: "prfm-test",
  Developer: deployment.developerEnvironment,
} as const;
export type Env = (typeof Env)[keyof typeof Env];

/** An `Env` value or a base URL. Without one, the page's location decides where a request goes. */
export type Cloud = string | undefined;

export const PROD_LIKE_ENVS: readonly string[] = [
  Env.Prod,
  Env.Beta,
  Env.Delta,
  Env.Preprod,
  Env.Render,
  Env.Alpha,
  Env.Gamma,
  Env.Developer,
  Env.WebXR,
  Env.Playground,
];

export const LOCALHOST_ENV = "localhost";

const ENVIRONMENTS: readonly string[] = Object.values(Env);

/** The base URL of GraphQL requests; empty for a development server, whose requests stay relative. */
export function createCloudUrl(cloud: string): string {
  if (cloud.includes("http://localhost:")) return "";
  return ENVIRONMENTS.includes(cloud) ? `https://${cloud}.${deployment.platformDomain}` : cloud;
}

export function getWwwPrefix(cloud: string): string {
  return cloud === Env.Prod ? "" : "www.";
}

/** The base URL of REST requests. */
export function createCloudUrlWithWww(cloud: string): string {
  if (!ENVIRONMENTS.includes(cloud)) return cloud;
  return `https://${getWwwPrefix(cloud)}${cloud}.${deployment.platformDomain}`;
}

/** The host name of an environment, which has no "www." prefix except in production. */
export function createCloudHostnameWithWww(cloud: string): string {
  return ENVIRONMENTS.includes(cloud) ? `${cloud}.${deployment.platformDomain}` : cloud;
}

/** Undefined outside a page. */
export function getPageHostname(): string | undefined {
  return globalThis.location?.hostname;
}

export function isLocalOrPlatformHost(): boolean {
  const hostname = getPageHostname();
  return hostname === LOCALHOST_ENV || (hostname?.includes(deployment.platformDomain) ?? false);
}

/** The environment that serves the page. */
export function getCurrentEnvironment(): string | undefined {
  const hostname = getPageHostname() ?? "";
  const environment = ENVIRONMENTS.find((name) =>
    `.${hostname}`.includes(`.${createCloudHostnameWithWww(name)}`),
  );
  if (environment) return environment;
  if (hostname.includes(deployment.applicationHost)) return Env.Prod;
  return hostname.includes(LOCALHOST_ENV) ? LOCALHOST_ENV : undefined;
}

export function isProductionLikeEnvironment(environment: string | undefined): boolean {
  return environment === "prod" || PROD_LIKE_ENVS.includes(environment ?? "");
}
