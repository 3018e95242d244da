import { Button, type ButtonProps } from "../../ui/Button";
import { ButtonSpinner } from "./ButtonSpinner";

interface PrimaryButtonProps extends Omit<ButtonProps, "look" | "icon" | "busy" | "wide"> {
  /** What the button says while its action runs. */
  readonly running?: string | false;
}

/** The main action of a card. */
export function PrimaryButton({ running, disabled, children, ...rest }: PrimaryButtonProps) {
  return (
    <Button
      {...rest}
      look="primary"
      wide
      data-main=""
      disabled={disabled || Boolean(running)}
      style={running ? { opacity: 1 } : undefined} // it works, so it doesn't fade like a disabled button
    >
      {running ? <ButtonSpinner>{running}</ButtonSpinner> : children}
    </Button>
  );
}
