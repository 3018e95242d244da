/*
 * Swaps everything below it for an error screen once rendering there has thrown. React first calls
 * getDerivedStateFromError, which sets the state that render goes by, then componentDidCatch,
 * which only logs. Errors in event handlers and promises don't arrive here.
 */
import { TriangleAlert } from "lucide-react";
import { Component, type ErrorInfo, type ReactNode } from "react";
import { normalizeError } from "../lib/normalizeError";
import { Button } from "../ui/controls/Button";
import { EmptyState } from "../ui/feedback/EmptyState";
import styles from "./ErrorBoundary.module.css";

interface ErrorBoundaryProps {
  readonly children: ReactNode;
}

/** Catches any render error below it and offers a reload. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, { readonly hasFailed: boolean }> {
  /**
   * Nothing sets this back to false, so reloading the page is the way out.
   */
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    // Any value can be thrown in JavaScript, hence the unknown type and the normalizing before it
    // is logged.
    console.error("[ErrorBoundary] Uncaught error", { error: normalizeError(error), componentStack });
  }

  override render(): ReactNode {
    if (!this.state.hasFailed) return this.props.children;
    return (
      <div className={styles.screen}>
        <EmptyState
          icon={<TriangleAlert />}
          title="Something went wrong"
          action={
            <Button look="primary" onClick={() => window.location.reload()}>
              Reload App
            </Button>
          }
        >
          The app ran into an unexpected error. Please try reloading.
        </EmptyState>
      </div>
    );
  }
}
