import { LibraryObject } from "../../core/model/libraryObject";
import { Signal } from "../../core/signal";
import { createOwnedObjectUrl } from "../../textures/ownedObjectUrl";
import { type ParsedFont, parseFont } from "./fontParser";

// The names of fonts that have none, neither given nor in their file.
const FAMILY_NAME = "My font";
const WEIGHT = "regular";

/** One weight of a font family: a font file or its URL. All that use a font share the one object. */
export class QeltFont extends LibraryObject {
  readonly derivationKeys: readonly string[] = [];
  readonly sigLoaded = new Signal<ParsedFont>();
  private weight: string;
  private parsing: Promise<ParsedFont> | null = null;
  private objectUrl: string | null = null;

  /** Without names, the font gets those of its file when that is parsed. */
  constructor(
    private readonly data: string | Blob,
    private familyName = "",
    weight = "",
    databaseId?: string | null,
  ) {
    super(databaseId);
    this.weight = weight.toLowerCase();
  }

  getFamilyName(): string {
    return this.familyName;
  }

  getName(): string {
    return this.familyName;
  }

  /** Fonts keep the name of their family. */
  setName(_name: string): void {}

  /** A weight or style, such as "regular", "700" or "italic". */
  getWeight(): string {
    return this.weight;
  }

  /** Whether both are the same weight of the same family; their files may differ. */
  equals(other: QeltFont): boolean {
    return this.familyName === other.familyName && this.weight === other.weight;
  }

  /** The parsed file. It is parsed once, unless that fails. */
  getPromiseFont(): Promise<ParsedFont> {
    this.parsing ??= this.parse().catch((error) => {
      this.parsing = null;
      throw error;
    });
    return this.parsing;
  }

  /** The font file. */
  async getBlob(): Promise<Blob> {
    if (typeof this.data !== "string") return this.data;
    const response = await fetch(this.data, { credentials: "omit" });
    if (!response.ok) throw new Error(`HTTP ${response.status} for ${this.data}`);
    return response.blob();
  }

  /** A URL of the font file. */
  getUrl(): string {
    if (typeof this.data === "string") return this.data;
    this.objectUrl ??= createOwnedObjectUrl(this, this.data);
    return this.objectUrl;
  }

  deriveValueForExpression(_key: string): never {
    throw new Error("Method not implemented.");
  }

  private async parse(): Promise<ParsedFont> {
    const font = await parseFont(await this.getBlob());
    this.familyName ||= font.getEnglishName("fontFamily") || FAMILY_NAME;
    this.weight ||= font.getEnglishName("fontSubfamily") || WEIGHT;
    this.sigLoaded.emit(font);
    return font;
  }
}

/** The default fonts of text elements, as far as the engine's host sets them. */
export const DEFAULT_FONTS: { openSans: QeltFont | null; inter: QeltFont | null } = {
  openSans: null,
  inter: null,
};

/** A font named by its file. */
export async function createQeltFontFromBlob(file: Blob): Promise<QeltFont> {
  const font = new QeltFont(file);
  await font.getPromiseFont();
  return font;
}
