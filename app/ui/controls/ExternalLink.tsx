import type { ComponentProps } from "react";

interface ExternalLinkProps extends Omit<ComponentProps<"button">, "onClick"> {
  readonly url: string;
}

/** Opens a page in the user's browser. It has no `href`, which the window would show in a bubble on hover. */
export function ExternalLink({ url, ...props }: ExternalLinkProps) {
  const open = () => window.open(url, "_blank", "noopener,noreferrer");
  // biome-ignore lint/a11y/useSemanticElements: see above
  return <button type="button" role="link" {...props} onClick={open} />;
}
