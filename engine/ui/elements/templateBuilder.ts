import { createElement } from "../framework/markup";
import { styles_4, template_4 } from "./templates";
import type { WebCompType } from "./vocabulary";

export const TEMPLATE_VERSION = 4;

/** The markup and style of each element type. Every version selects 4. */
export class TemplateBuilder {
  static getTemplateMarkup(type: WebCompType): { innerHTML: string; style: string } {
    return { innerHTML: template_4(type), style: TemplateBuilder.getStyle(type) };
  }

  static getStyle(type: WebCompType): string {
    return styles_4(type);
  }

  /** The style goes in as a text node: parsed as markup, a project's CSS could close the tag and run script. */
  static getTemplate(type: WebCompType): DocumentFragment {
    const { innerHTML, style } = TemplateBuilder.getTemplateMarkup(type);
    const { content } = Object.assign(createElement("template"), { innerHTML });
    content.prepend(createElement("style", "", style));
    return content;
  }
}
