import { Button, type ButtonProps } from "../../ui/controls/Button";

/** A card's main action, which gets the focus when no field needs it. */
export function PrimaryButton(props: Omit<ButtonProps, "look" | "wide">) {
  return <Button {...props} look="primary" wide data-main="" />;
}
