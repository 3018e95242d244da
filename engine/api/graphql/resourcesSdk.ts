/*
 * Joins endpoint search, document building, transport and decoding into one call that takes a
 * selection and resolves with data. A client is made in two steps: the URL is resolved first, then
 * a factory yields a runner for each kind of operation. The functions look the endpoint up again
 * for each client they make, whereas ResourcesSDK holds on to a single factory.
 */
import type { Cloud } from "../../core/platform/cloud";
import { EndpointResolver } from "./endpointResolver";
import { buildQuery, decodeResponse, type Selection } from "./queryBuilder";
import type { OperationKind } from "./schemaTables";
import { apiFetch, type FetchOptions, type Variables } from "./transport";

/** Sends one operation and resolves with its decoded data, whose shape the caller states. */
export type Runner = <Data>(
  selection: Selection,
  options?: { readonly variables?: Variables },
) => Promise<Data>;
export type RunnerFactory = (kind: OperationKind) => Runner;

export interface SdkOptions {
  readonly cloud?: Cloud;
  readonly extraHeaders?: Readonly<Record<string, string>>;
  /** Asks the platform to read from its primary database. */
  readonly forceSync?: boolean;
}

/**
 * Both resolvers are shared by the whole module, so clients benefit from answers found earlier.
 * This one has no pause for a repeated probe; the next may probe again after 30,000 ms.
 */
const singleProbe = new EndpointResolver();
const reprobing = new EndpointResolver(30_000);

export const getResourcesApiUrl = (cloud?: Cloud): Promise<string> => singleProbe.getResourcesApiUrl(cloud);

export function SDK(url: string, options: FetchOptions = {}): RunnerFactory {
  return (kind) => {
    const send = apiFetch(url, options, kind);
    return async <Data>(selection: Selection, { variables }: { readonly variables?: Variables } = {}) =>
      decodeResponse(kind, selection, await send(buildQuery(kind, selection), variables)) as Data;
  };
}

async function createSdk(resolver: EndpointResolver, { cloud, extraHeaders, forceSync }: SdkOptions) {
  // Anything but true adds no header. The extra headers come last, so one with the same name wins.
  const headers = { ...(forceSync === true && { "x-request-force-sync": "true" }), ...extraHeaders };
  return SDK(await resolver.getResourcesApiUrl(cloud), { headers });
}

export function getSDK(options: SdkOptions = {}): Promise<RunnerFactory> {
  return createSdk(singleProbe, options);
}

export function repoSdk(cloud?: Cloud, forceSync = false): Promise<RunnerFactory> {
  return getSDK({ cloud, forceSync });
}

export function workspaceSdk(cloud?: Cloud): Promise<RunnerFactory> {
  return getSDK({ cloud });
}

/** A viewer's long-lived client, which keeps the endpoint that it finds at its first operation. */
export class ResourcesSDK {
  private sdk: Promise<RunnerFactory> | undefined;

  constructor(
    readonly cloud?: Cloud,
    readonly extraHeaders?: SdkOptions["extraHeaders"],
    readonly forceSync?: boolean,
  ) {}

  initialize(): Promise<RunnerFactory> {
    // The promise is stored before it settles, so operations that start together share one
    // endpoint search.
    this.sdk ??= createSdk(reprobing, this);
    return this.sdk;
  }

  async query(): Promise<Runner> {
    return (await this.initialize())("query");
  }

  async mutation(): Promise<() => Runner> {
    const sdk = await this.initialize();
    // Mutations and subscriptions hand out a function that makes runners, so callers need one more
    // call than for query.
    return () => sdk("mutation");
  }

  async subscription(): Promise<() => Runner> {
    const sdk = await this.initialize();
    return () => sdk("subscription");
  }
}
