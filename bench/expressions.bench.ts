/*
 * Measures what expressions cost: memory per object, time to build and to interpret, and the work
 * that one variable change causes. The joined expressions all know the single variable `speed`,
 * whose changes drive the last measurement. Times are the best of several runs and memory is an
 * average over many objects, both taken after `settle` so that earlier garbage disturbs them less.
 */
import { ExpressionVector3 } from "../engine/expressions/expressionVector3";
import { readVariables } from "../engine/expressions/testing/readVariables";
import { TypedExpression } from "../engine/expressions/typedExpression";
import { Variable, VariableChangeType } from "../engine/expressions/variable";
import { VariableChangePass } from "../engine/expressions/variableChangePass";

/** The inputs of a scene's settings: nearly all are plain numbers. */
const INPUTS = ["0", "1", "12.5", "-3.75", "0.001", "180", "100", "0", "1", "speed * 2 + 1"];
const RUNS = 10;

const speed = new Variable({ name: "speed", input: "3" });
const join = readVariables([speed]);

/**
 * Cycles through the inputs. With `INPUTS` every tenth expression reads `speed`, which makes
 * 10,000 of 100,000.
 */
function makeExpressions(count: number, inputs: readonly string[]): TypedExpression<number>[] {
  return Array.from({ length: count }, (_, i) =>
    join(new TypedExpression<number>({ type: "number", input: inputs[i % inputs.length], fallbackValue: 0 })),
  );
}

/** Ends the current job, without which weak references keep what they point to, and collects the garbage. */
async function settle(): Promise<void> {
  await new Promise((resolve) => setTimeout(resolve, 0));
  // Node offers `gc` only when started with `--expose-gc`. Without it nothing is forced, and
  // leftover garbage blurs the memory figures.
  globalThis.gc?.();
}

/** The shortest of several runs, in milliseconds: other work on the machine only ever adds to it. */
async function measure(action: () => void): Promise<number> {
  let shortest = Number.POSITIVE_INFINITY;
  for (let run = 0; run < RUNS; run++) {
    await settle();
    const start = performance.now();
    action();
    shortest = Math.min(shortest, performance.now() - start);
  }
  return shortest;
}

/** The memory that one of many things takes, in bytes. */
async function measureMemory(make: () => unknown): Promise<string> {
  // Filled before the first reading, so that the array's own storage isn't counted as part of the
  // things.
  const things: unknown[] = new Array(100_000).fill(null);
  // Allocations that happen only on first use fall before the first reading this way.
  make();
  await settle();
  const before = process.memoryUsage().heapUsed;
  for (let i = 0; i < things.length; i++) things[i] = make();
  await settle();
  // A heap that grew by 20,000,000 bytes for 100,000 things gives 200 bytes each.
  return `${((process.memoryUsage().heapUsed - before) / things.length).toFixed(0)} bytes`;
}

function makeNumber(): TypedExpression<number> {
  const [expression] = makeExpressions(1, ["12.5"]);
  expression.interpret();
  return expression;
}

export async function run(report: (name: string, value: string) => void): Promise<void> {
  report("expressions: memory of an idle one", await measureMemory(makeNumber));
  report("expressions: memory of a vector", await measureMemory(() => new ExpressionVector3()));
  const vectors: ExpressionVector3[] = new Array(100_000).fill(null);
  const buildTime = await measure(() => {
    for (let i = 0; i < vectors.length; i++) vectors[i] = new ExpressionVector3();
  });
  // Converts milliseconds for all into microseconds for one: 50 ms for 100,000 vectors is 0.50 µs.
  report("expressions: build a vector", `${((buildTime * 1000) / vectors.length).toFixed(2)} µs`);

  for (const expression of makeExpressions(50_000, INPUTS)) expression.interpret(); // gets the code compiled
  for (const count of [1_000, 10_000, 100_000]) {
    const expressions = makeExpressions(count, INPUTS);
    const time = await measure(() => {
      for (const expression of expressions) expression.interpret();
    });
    report(`expressions: interpret one of ${count}`, `${((time * 1000) / count).toFixed(2)} µs`);
  }

  const pass = new VariableChangePass(() => [speed]);
  speed.sigChange.connect(({ type }) => {
    // Runs the pass for value changes only; other kinds of change are passed over.
    if (type === VariableChangeType.VALUE_CHANGE) pass.run(speed);
  });
  const readers = makeExpressions(10_000, ["speed * 2 + 1"]);
  let evaluations = 0;
  // Interpreted before the listener is connected, so the first evaluation isn't counted.
  for (const reader of readers) {
    reader.interpret();
    reader.sigChange.connect(() => evaluations++);
  }
  const time = await measure(() => {
    // Each run needs a value that differs from the last, so it counts up: 3 becomes 4, and 13
    // after ten runs.
    speed.input = String((speed.value as number) + 1);
  });
  report(`expressions: change a variable that ${readers.length} read`, `${time.toFixed(1)} ms`);
  // Counts change signals, added up over all runs. 10,000 readers that each signal once in 10 runs
  // make 100,000, which is reported as 1.
  report("expressions: evaluations of each for one change", `${evaluations / readers.length / RUNS}`);
}
