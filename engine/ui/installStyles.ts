import { AppContext } from "../core/settings/appContext";
import { ICON } from "./framework/iconSet";
import { createElement } from "./framework/markup";
import spinner from "./framework/spinner.css?inline";
import theme from "./framework/theme.css?inline";
import controls from "./kit/controls.css?inline";
import lists from "./kit/lists.css?inline";
import panels from "./panels/panels.css?inline";

export interface StyleOptions {
  /** The URL of the icon sprite, when it isn't the engine's own. */
  readonly spriteUrl?: string;
  /** Style sheets that follow the toolkit's. */
  readonly sheets?: readonly string[];
}

function getIconRules(spriteUrl: string): string {
  const icons = Object.values(ICON);
  const cells = icons.map(
    (icon, index) =>
      `:where(.zintara) .${icon} { background-position-x: ${(index * 100) / (icons.length - 1)}%; }`,
  );
  return `:where(.zintara) i[class*="icon-"] { background-image: url(${JSON.stringify(spriteUrl)}); }\n${cells.join("\n")}`;
}

/**
 * Adds the engine's style sheet to the root that a viewer renders into, and returns the style element. The toolkit's
 * rules only reach into elements of the class "zintara", so the page around the viewer keeps its look.
 */
export function installStyles(root: Document | ShadowRoot, options: StyleOptions = {}): HTMLStyleElement {
  const { spriteUrl = `${AppContext.conf.assetsPath}/images/svg/sprite.svg`, sheets = [] } = options;
  const text = [theme, getIconRules(spriteUrl), spinner, controls, lists, panels, ...sheets].join("\n");
  const element = createElement("style", "", text);
  (root instanceof Document ? root.head : root).append(element);
  return element;
}
