import type { PickedImage } from "../interactions/runtime/requests";
import type { App } from "../viewer/app";
import type { EventCallback } from "./eventManager";

/** What the operations of one API share. */
export interface ApiContext {
  readonly app: App;
  /** Marks every message of this API. */
  readonly apiId: string;
  /** The pixels of textures before anything was mapped onto them, by database id. */
  readonly baseTextures: Map<string, ImageData>;
  /** By event type, the listeners that post events to the framing page. */
  readonly forwarders: Map<string, EventCallback>;
  /** Resolves when the first scene has the meshes that are computed late, and is null after that. */
  lateMeshes?: Promise<void> | null;
  /** The latest request to load a configuration. */
  latestStateLoad?: object;
  /** Resolves the latest upload that waits for the host page. */
  resolveImageUpload?: (image: PickedImage) => void;
}

/** An operation takes the context and then the request's data. */
export type OperationTable = Readonly<Record<string, (context: ApiContext, ...request: never[]) => unknown>>;

/** The data of a request for one object. */
export type ObjectRequest<Fields = unknown> = Readonly<{ objectNameOrId: string } & Fields>;
