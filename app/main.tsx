import "./ui/base.css";
import { QueryClient, QueryClientProvider } from "@tanstack/react-query";
import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { HashRouter } from "react-router";
import { PlatformProvider } from "./platform/PlatformProvider";
import { isAndroidPhone, isPhoneShell } from "./platform/shellKind";
import { App } from "./screens/App";
import { ErrorBoundary } from "./screens/ErrorBoundary";
import { installPressFeedback } from "./screens/layout/pressFeedback";
import { patchConsoleForXcode } from "./screens/start/nativeLog";
import { SplashScreenRemover } from "./screens/start/SplashScreenRemover";

patchConsoleForXcode();
installPressFeedback();

const queryClient = new QueryClient({ defaultOptions: { queries: { retry: 1, staleTime: 30_000 } } });

if (isPhoneShell()) {
  document.documentElement.classList.add("is-phone-shell");
  if (isAndroidPhone()) document.documentElement.classList.add("is-android");
  // Scenes have fields too, whose text is as small as their authors like.
  const viewport = document.querySelector<HTMLMetaElement>("meta[name=viewport]");
  if (viewport) viewport.content += ", maximum-scale=1";
}

createRoot(document.getElementById("root") as HTMLElement).render(
  <StrictMode>
    <SplashScreenRemover />
    <ErrorBoundary>
      <QueryClientProvider client={queryClient}>
        {/* In a transition, the second click of a double click would still meet the old screen and go there twice. */}
        <HashRouter useTransitions={false}>
          <PlatformProvider>
            <App />
          </PlatformProvider>
        </HashRouter>
      </QueryClientProvider>
    </ErrorBoundary>
  </StrictMode>,
);
