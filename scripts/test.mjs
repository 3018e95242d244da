import { spawn } from "node:child_process";
import { existsSync, mkdirSync, readFileSync, rmSync } from "node:fs";
import { join, relative } from "node:path";
import { stripVTControlCharacters } from "node:util";
import { build } from "./build.mjs";
import { installPackages, provideChromium, root } from "./setup.mjs";

/** Runs every check there is: types, lint, unit tests, browser tests and the whole app driven end to end. */
installPackages();
process.env.CHROMIUM_PATH = provideChromium();

if (!process.env.SAMPLE_FILES)
  console.log("SAMPLE_FILES names no folder: tests of files made by others are skipped.");

/** Taken before the build, which sets `NODE_ENV` to "production" in this process. */
const env = { ...process.env };

/** @param {string} name */
const bin = (name) => join(root, "node_modules/.bin", name);

/** What Vitest prints before the name of a test file that has ended. */
const FILE_ENDED = /^ [✓❯×↓] /gm;

/**
 * Runs a command quietly, but for how many test files have ended; its output is shown when it fails.
 * @param {string} title
 * @param {string} command
 * @param {string[]} args
 */
function check(title, command, args) {
  const started = Date.now();
  return new Promise((resolve) => {
    const child = spawn(command, args, { cwd: root, env, stdio: ["ignore", "pipe", "pipe"] });
    /** @type {Buffer[]} */
    const output = [];
    for (const stream of [child.stdout, child.stderr]) stream.on("data", (chunk) => output.push(chunk));
    const progress = setInterval(() => {
      const ended = stripVTControlCharacters(Buffer.concat(output).toString()).match(FILE_ENDED)?.length;
      if (ended) console.log(`     ${title}: ${ended} files so far`);
    }, 20_000);
    child.on("close", (code) => {
      clearInterval(progress);
      console.log(
        `${code === 0 ? "ok  " : "FAIL"} ${title} (${((Date.now() - started) / 1000).toFixed(1)} s)`,
      );
      if (code !== 0) console.log(Buffer.concat(output).toString());
      resolve(code === 0);
    });
  });
}

const reports = join(root, ".cache/tests");
rmSync(reports, { recursive: true, force: true });
mkdirSync(reports, { recursive: true });

/** @param {string} project */
function tests(project) {
  const report = join(reports, `${project}.json`);
  const args = [
    "run",
    "--project",
    project,
    "--reporter=default",
    "--reporter=json",
    `--outputFile.json=${report}`,
  ];
  return check(`${project} tests`, bin("vitest"), args);
}

const isBuilt = build().then(
  () => true,
  (error) => {
    console.log(`FAIL build\n${error.stack}`);
    return false;
  },
);
const results = await Promise.all([
  check("types", bin("tsc"), []),
  check("types of the page, without Node", bin("tsc"), ["-p", "tsconfig.page.json"]),
  check("lint", bin("biome"), ["check", "--error-on-warnings", "."]),
  check("layers", process.execPath, [join(root, "scripts/checkLayers.mjs")]),
  tests("engine"),
  isBuilt,
]);
// These start browsers, whose WebGL may run in software. Side by side they would starve one another.
results.push(await tests("node"), await tests("browser"), (await isBuilt) && (await tests("e2e")));

const counts = { passed: 0, failed: 0 };
/** @type {string[]} */
const failures = [];
for (const project of ["engine", "node", "browser", "e2e"]) {
  const report = join(reports, `${project}.json`);
  if (!existsSync(report)) continue;
  const { numPassedTests, numFailedTests, testResults } = JSON.parse(readFileSync(report, "utf8"));
  counts.passed += numPassedTests;
  counts.failed += numFailedTests;
  for (const { name, message, assertionResults } of testResults) {
    if (message) failures.push(`${relative(root, name)}\n${message}`);
    for (const { status, fullName, failureMessages } of assertionResults)
      if (status === "failed")
        failures.push(`${relative(root, name)}: ${fullName}\n${failureMessages.join("\n")}`);
  }
}
// Once more at the end, where a long log is read first.
for (const failure of failures) console.log(`FAIL ${failure.replaceAll(/\n.*node_modules.*/g, "")}`);
console.log(`\n${counts.passed} passed, ${counts.failed} failed`);
process.exit(results.every(Boolean) ? 0 : 1);
