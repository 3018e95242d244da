import { createElement } from "../framework/markup";
import { styles_4, template_4 } from "./templates";
import type { WebCompType } from "./vocabulary";

export const TEMPLATE_VERSION = 4;

type Version = number | string;

/** The markup and style of each element type, and the custom CSS of each customizer. Every version selects 4. */
export class TemplateBuilder {
  static readonly cashedCustomizerData = new Map<
    string | undefined,
    { version: Version; readonly customCss: string }
  >();

  static getTemplateMarkup(type: WebCompType, customizerId?: string): { innerHTML: string; style: string } {
    return { innerHTML: template_4(type), style: TemplateBuilder.getStyle(type, customizerId) };
  }

  static getStyle(type: WebCompType, customizerId?: string): string {
    return styles_4(type, TemplateBuilder.cashedCustomizerData.get(customizerId)?.customCss);
  }

  /** The style goes in as a text node: parsed as markup, a project's CSS could close the tag and run script. */
  static getTemplate(type: WebCompType, customizerId?: string): DocumentFragment {
    const { innerHTML, style } = TemplateBuilder.getTemplateMarkup(type, customizerId);
    const { content } = Object.assign(createElement("template"), { innerHTML });
    content.prepend(createElement("style", "", style));
    return content;
  }

  static setCashedData(customizerId: string, customCss: string, version: Version = TEMPLATE_VERSION): void {
    const entry = TemplateBuilder.cashedCustomizerData.get(customizerId);
    if (entry?.customCss === customCss && entry.version === version) return;
    TemplateBuilder.cashedCustomizerData.set(customizerId, { version, customCss });
  }

  static modifyCashedVersion(customizerId: string | undefined, version: Version): void {
    const entry = TemplateBuilder.cashedCustomizerData.get(customizerId);
    if (entry) entry.version = version;
  }
}
