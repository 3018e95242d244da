import { member } from "../../lib/member";
import type { GraphqlRequest } from "../../platform/platformBridge";
import {
  extractButtonImage,
  extractButtonImageDeep,
  parseBooleanish,
  parseNumberish,
  readNonEmptyString,
} from "./looseValues";

/** The AR settings of a project; unset ones are absent. */
export interface ArMeta {
  readonly enabled?: boolean;
  /** Whether the user may scale the model. */
  readonly scaling?: boolean;
  readonly sceneScale?: number;
  /** A data URL, a URL, or the name of a file among the platform's AR data. */
  readonly buttonImage?: string;
  readonly buttonWidth?: number;
  readonly buttonAlignment?: string;
  readonly buttonPadding?: number;
  readonly enableXr?: boolean;
}

/** The AR settings that a listed project already carries. */
export interface KnownArSettings {
  readonly arEnabled?: boolean;
  readonly arAllowScaling?: boolean;
  readonly arSceneScale?: number;
  readonly arButtonImage?: string;
  readonly arButtonWidth?: number;
}

export const VIEW_QUERY = "query ($id: UUID!) { project(id: $id) { view } }";

/** Reads the AR settings from a project's view settings. */
export function parseArMetaFromView(view: unknown): ArMeta {
  const ar = member(view, "ar");
  const button = member(ar, "button");
  return {
    enabled: parseBooleanish(member(ar, "enabled")),
    scaling: parseBooleanish(member(ar, "scaling")),
    sceneScale: parseNumberish(member(ar, "sceneScale")),
    buttonImage: extractButtonImage(member(button, "image")) ?? extractButtonImageDeep(button),
    buttonWidth: parseNumberish(member(button, "width")),
    buttonAlignment: readNonEmptyString(member(button, "alignment")),
    buttonPadding: parseNumberish(member(button, "padding")),
    enableXr: parseBooleanish(member(button, "enableXr")),
  };
}

/** Fetches a project's AR settings, falling back to those of the list item. */
export async function fetchArMeta(
  graphql: GraphqlRequest,
  projectId: string,
  known: KnownArSettings,
): Promise<ArMeta> {
  const response = await graphql(VIEW_QUERY, { id: projectId }).catch(() => null);
  const meta = parseArMetaFromView(member(response, "data", "project", "view"));
  return {
    ...meta,
    enabled: meta.enabled ?? known.arEnabled,
    scaling: meta.scaling ?? known.arAllowScaling ?? false,
    sceneScale: meta.sceneScale ?? known.arSceneScale,
    buttonImage: meta.buttonImage ?? known.arButtonImage,
    buttonWidth: meta.buttonWidth ?? known.arButtonWidth,
  };
}
