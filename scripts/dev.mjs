import { request as forward } from "node:http";
import { join, posix } from "node:path";
import { installPackages, root } from "./setup.mjs";

/** Starts the app with its pages on a development server, which applies edits of them and the engine as they are saved. */
installPackages();
process.chdir(root);
const { createServer, normalizePath } = await import("vite");

/**
 * Makes the development server stand in front of the sample platform, so that one URL has both. The scripts that
 * the platform's pages name are the sources here.
 * @type {import("vite").Plugin}
 */
const platformBehind = {
  name: "platform-behind",
  configureServer(server) {
    const entries = /** @type {Record<string, string>} */ (server.config.build.rollupOptions.input);
    server.middlewares.use((request, response, next) => {
      // The page's font is preloaded by its place beside the served folder.
      if (request.url?.startsWith("/node_modules/"))
        request.url = posix.join("/@fs/", normalizePath(root), request.url);
      const source = entries[/^\/(\w+)\.js$/.exec(request.url ?? "")?.[1] ?? ""];
      if (!source) return next();
      response.writeHead(200, { "content-type": "text/javascript" });
      response.end(
        `import "/@id/@vitejs/plugin-react/preamble";\nexport * from "${posix.join("/@fs/", normalizePath(source))}";`,
      );
    });
    // Runs after the middlewares that serve sources.
    return () =>
      server.middlewares.use((request, response, next) => {
        if (request.originalUrl === "/") return next();
        const { method, headers } = request;
        const forwarded = forward(process.env.LOCAL_PLATFORM + (request.originalUrl ?? ""), {
          method,
          headers,
        });
        forwarded.on("response", (answer) => {
          response.writeHead(answer.statusCode ?? 502, answer.headers);
          answer.pipe(response);
        });
        forwarded.on("error", next);
        request.pipe(forwarded);
      });
  },
};

const server = await createServer({
  configFile: join(root, "vite.config.ts"),
  logLevel: "warn",
  plugins: [platformBehind],
});
await server.listen();
process.env.DEV_SERVER_URL = server.resolvedUrls?.local[0];
await import("./start.mjs");
console.log(
  "Edits show as they are saved, but for those of the host and the platform, which want a restart.",
);
