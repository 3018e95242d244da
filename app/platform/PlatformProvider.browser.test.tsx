/*
 * Mounts the provider with its real adapters and reads the text that ends up on the page. A
 * stubbed Capacitor global selects the phone's adapter; without it the web adapter is loaded.
 * Setting tells them apart by networkStatus, which the phone's adapter has and the web's lacks.
 */
import { QueryClient, QueryClientProvider } from "@tanstack/react-query";
import { StrictMode } from "react";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { PlatformProvider } from "./PlatformProvider";
import { FakePhone } from "./phone/testing/fakePhone";
import { usePlatform } from "./usePlatform";

const page = document.createElement("div");
let root: Root;

const Setting = () => (usePlatform().networkStatus ? "the phone's app" : "the web app");

beforeEach(() => {
  // Requests that an adapter makes while it starts get an empty JSON object, so no server is
  // needed.
  vi.stubGlobal("fetch", async () => new Response("{}"));
  root = createRoot(page);
});
afterEach(() => {
  root.unmount();
  vi.unstubAllGlobals();
});

async function expectPage(text: string): Promise<void> {
  root.render(
    <StrictMode>
      <QueryClientProvider client={new QueryClient()}>
        <PlatformProvider>
          <Setting />
        </PlatformProvider>
      </QueryClientProvider>
    </StrictMode>,
  );
  // The adapter arrives through a dynamic import and an asynchronous init, so the loading message
  // may come first. The exact match also proves that a failure leaves nothing of the app on the
  // page.
  await expect.poll(() => page.textContent).toBe(text);
}

it("shows the app once the adapter of its environment is ready", async () => {
  await expectPage("the web app");
});

it("prepares the phone's adapter", async () => {
  vi.stubGlobal("Capacitor", new FakePhone().shell);
  await expectPage("the phone's app");
});

// An Error made without an argument has an empty message, which brings up the general text.
it.each([
  [new Error("no network state"), "Platform initialization failed: no network state"],
  [new Error(), "Platform initialization failed: Failed to initialize platform"],
])("shows only the error (%#)", async (error, text) => {
  const phone = new FakePhone();
  // Replaced before the render, since the provider starts to prepare its adapter on mount.
  phone.native.Network.getStatus = () => Promise.reject(error);
  vi.stubGlobal("Capacitor", phone.shell);
  await expectPage(text);
});
