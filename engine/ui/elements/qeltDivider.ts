import { QeltWebComponent } from "./qeltWebComponent";
import { WebCompType } from "./vocabulary";

/** A bar whose whole look comes from its styles. */
export class QeltDivider extends QeltWebComponent {
  constructor() {
    super(WebCompType.DIVIDER);
  }

  update(): void {}
}
