import type { ComponentProps } from "react";
import { useLocation, useNavigate } from "react-router";

interface RouteLinkProps extends Omit<ComponentProps<"button">, "onClick"> {
  readonly to: string;
  readonly onClick?: () => void;
}

/** A link to one of the app's screens. It has no `href`, which the browser would show in a bubble on hover. */
export function RouteLink({ to, onClick, ...props }: RouteLinkProps) {
  const navigate = useNavigate();
  const { pathname } = useLocation();
  function follow(): void {
    onClick?.();
    void navigate(to, { replace: to === pathname });
  }
  // biome-ignore lint/a11y/useSemanticElements: see above
  return <button {...props} type="button" role="link" onClick={follow} />;
}
