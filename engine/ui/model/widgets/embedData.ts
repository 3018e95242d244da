import DOMPurify from "dompurify";
import { peekField, storeFields } from "../../../core/settings/fields";
import { CssBorderLayout } from "../compositions";
import { acceptAll, withGroup } from "../fieldGroups";
import { UserInterface } from "../userInterface";
import { DIMENSION_TYPE, userInterfaceObjects } from "../vocabulary";

/** Whether an embed shows the page at its URL or its own markup. */
export const EMBED_TYPE = { LINK: "link", CODE: "code" } as const;
export type EMBED_TYPE = (typeof EMBED_TYPE)[keyof typeof EMBED_TYPE];

const EMBED = {
  type: EMBED_TYPE.LINK as EMBED_TYPE,
  url: "",
  code: "",
};

/** Sanitises markup. Needs a DOM, unless the markup is empty. */
export function sanitizeEmbedCode(code: string): string {
  return code ? DOMPurify.sanitize(code, { ALLOWED_TAGS: ["iframe", "embed", "div"] }) : "";
}

export class EmbedDataSettings extends withGroup(CssBorderLayout, "own", EMBED, acceptAll) {
  constructor() {
    super();
    storeFields<EmbedDataSettings>(this, { heightType: DIMENSION_TYPE.FIXED, height: 150 });
  }

  override get code(): string {
    return peekField(this, "code");
  }

  /** Only harmless markup is stored. */
  override set code(code: string) {
    super.code = sanitizeEmbedCode(code);
  }

  override ownCopy(other: EmbedDataSettings): void {
    super.ownCopy(other);
    storeFields<EmbedDataSettings>(this, { code: sanitizeEmbedCode(other.code) });
  }
}

/** A frame with an outside page or with markup of the scene's author. The URL is stored as it was typed. */
export class EmbedData extends UserInterface<EmbedDataSettings> {
  readonly type = userInterfaceObjects.EMBED;

  constructor(
    settings = new EmbedDataSettings(),
    name = "Embed",
    databaseId?: string | null,
    instanceId?: string | null,
  ) {
    super(databaseId, name, settings, instanceId);
  }
}
