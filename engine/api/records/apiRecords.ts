/** The platform's records as its API sends them. Fields that a query didn't select are missing. */

import type { Alignment } from "../../core/enums";
import type { ProjectFile } from "../../core/settings/projectInfo";
import type { Access, Placement } from "../enums";

/**
 * The values are unknown, so a reader has to narrow them before use.
 */
export type JsonObject = Record<string, unknown>;

/** A date from the GraphQL client, ISO text from the public endpoints. */
export type Instant = Date | string;

/**
 * `system` decides which of these fields survive in resourcesCreditToCredits: for one system only
 * the two ids and the timestamp are kept, for the others the names, URLs and licence as well.
 */
export interface ApiCredit {
  readonly system: string;
  readonly author: { readonly id: string; readonly name: string; readonly url: string };
  readonly project: { readonly id: string; readonly name: string; readonly url: string };
  readonly licenseLabel: string;
  readonly timestamp: string;
}

/**
 * The camel-case form of the sharing options. A field added here must also be added to both
 * converters between this form and ShareView, or it is lost on the way.
 */
export interface ApiView {
  readonly access?: Access;
  readonly restricted?: boolean;
  readonly headerControls?: boolean;
  readonly directToArMode?: boolean;
  readonly whiteLabeledUrl?: boolean;
  readonly showWatermark?: boolean;
  readonly globalSettings?: Partial<
    Record<
      "pan" | "zoom" | "rotate" | "autoplay" | "interactionPrompt" | "gesturePrompt" | "coverImage",
      boolean
    >
  >;
  readonly ar?: {
    readonly enabled?: boolean;
    readonly enabledVisible?: boolean;
    readonly language?: string;
    readonly layout?: { readonly link?: string; readonly text?: string };
    readonly scaling?: boolean;
    readonly sceneScale?: number;
    readonly placement?: Placement;
    readonly button?: {
      readonly enableXr?: boolean;
      readonly alignment?: Alignment;
      readonly padding?: number;
      readonly width?: number;
      readonly image?: string;
    };
  };
}

/**
 * The part that projects and nodes have in common.
 */
interface ApiRecord {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly files?: readonly ProjectFile[];
  readonly forkedFromId?: string;
  readonly instanceId?: string;
  readonly createdAt?: Instant;
}

export interface ApiProject extends ApiRecord {
  readonly picture?: string;
  readonly keywords?: readonly string[];
  /**
   * A project's counterpart of a node's `data`: resourcesNodeToNodeInfo takes it when the record
   * has no `data`.
   */
  readonly scene?: JsonObject;
  readonly view?: ApiView | null;
  readonly credits?: readonly ApiCredit[] | null;
  readonly published?: readonly string[];
  readonly imports?: readonly string[];
  readonly settings?: JsonObject | null;
  /**
   * Passed on as `qeltVersion` by the converters.
   */
  readonly kavrelVersion?: string;
  readonly readonly?: boolean;
  readonly deleted?: boolean;
  readonly updatedAt?: Instant;
  /**
   * The workspace's id becomes the `ownerId` of a ModelBase, so a query must select this path for
   * the owner to be known.
   */
  readonly folder?: { readonly id: string; readonly workspace?: { readonly id: string } };
}

export interface ApiNode extends ApiRecord {
  readonly category: string;
  readonly data?: JsonObject;
  /** URLs. */
  readonly binaries?: readonly string[];
  readonly libraryItem?: boolean;
  readonly projectId?: string;
  /**
   * Supplies the owner, folder, deleted and read-only values of the node's catalogue entry, none
   * of which the node holds itself.
   */
  readonly project?: ApiProject;
}
