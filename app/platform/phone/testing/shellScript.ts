import nativeBridge from "@capacitor/ios/Sources/Capacitor/assets/native-bridge.js?raw";

export type System = "ios" | "android";

/** The origin of the app's page. */
export const PAGE_ORIGINS = { ios: "capacitor://localhost", android: "https://localhost" };

/** Each system's way to the native side: a message as an object, or as text. */
const TRANSPORTS = {
  ios: "window.webkit = { messageHandlers: { bridge: { postMessage: window.postToPhone } } };",
  android: "window.androidBridge = { postMessage: (text) => window.postToPhone(JSON.parse(text)) };",
};

/**
 * What a phone's shell runs in its page before the page's own scripts: the runtime's published bridge, and an object
 * for each plugin of the shell. The page's calls arrive at `window.postToPhone`.
 */
export const shellScript = (system: System, plugins: Readonly<Record<string, readonly string[]>>) => `
window.Capacitor = { DEBUG: false, isLoggingEnabled: false, Plugins: {} };
window.WEBVIEW_SERVER_URL = "${PAGE_ORIGINS[system]}";
${TRANSPORTS[system]}
${nativeBridge}
for (const [plugin, methods] of Object.entries(${JSON.stringify(plugins)})) {
  const { addListener, nativePromise, Plugins } = window.Capacitor;
  Plugins[plugin] = { addListener: (event, callback) => addListener(plugin, event, callback) };
  for (const method of methods) Plugins[plugin][method] = (options) => nativePromise(plugin, method, options);
}`;
