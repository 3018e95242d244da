import { Container } from "../framework/container";
import { Button } from "../kit/button";
import { TextRow } from "../kit/textRow";

/** Appends a message that the user can close, and returns the function that removes it. */
export function showNotice(parent: HTMLElement, message: string): () => void {
  const button = new Button({ label: "Ok" });
  button.setAsSingleButton();
  const notice = new Container({
    css: ["popup", "notice"],
    options: [new TextRow({ label: message }), button],
  });
  const remove = () => {
    notice.getElement()?.remove();
    notice.dispose();
  };
  button.sigClick.connect(remove);
  parent.append(notice.element());
  return remove;
}
