import { Button, type ButtonProps } from "../../ui/Button";

/** The main action of a card, where the keyboard goes when nothing else is left to do. */
export function PrimaryButton(props: Omit<ButtonProps, "look" | "wide">) {
  return <Button {...props} look="primary" wide data-main="" />;
}
