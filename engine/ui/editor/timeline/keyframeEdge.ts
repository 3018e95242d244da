import { Component } from "../../framework/component";
import { createElement } from "../../framework/markup";

/** The bar from a row's first key to its last. The row places it. */
export class KeyframeEdge extends Component {
  override content(): HTMLElement {
    return createElement("div", "timeline_edge");
  }
}
