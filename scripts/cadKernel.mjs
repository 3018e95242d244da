import { readFileSync } from "node:fs";
import { join } from "node:path";
import { root } from "./setup.mjs";

/**
 * The CAD kernel's script builds two kinds of call adapters from source text, which the app's content policy forbids.
 * These do the same as closures. They take the place of the expression named first, and use the variables around it.
 */
const REPLACEMENTS = [
  [
    "newFunc(Function,args)(...closureArgs)",
    `function (...given) {
      if (isClassMethodFunc) throwBindingError("Methods are not supported");
      const types = argTypes.slice(2);
      const destructors = needsDestructorStack ? [] : null;
      const wired = types.map((type, i) => type.toWireType(destructors, given[i]));
      const result = cppInvokerFunc(cppTargetFunc, ...wired);
      if (destructors) runDestructors(destructors);
      else types.forEach((type, i) => type.destructorFunction?.(wired[i]));
      return returns ? argTypes[0].fromWireType(result) : undefined;
    }`,
  ],
  [
    "newFunc(Function,params)(...args)",
    `function (object, callee, destructorsRef, pointer) {
      const values = [];
      for (const type of types) {
        values.push(type.readValueFromPointer(pointer));
        pointer += type.argPackAdvance;
      }
      const result = kind === 1 ? new callee(...values) : kind === 0 ? callee.apply(object, values) : callee.call(...values);
      return retType.isVoid ? undefined : emval_returnValue(retType, destructorsRef, result);
    }`,
  ],
];

/** Returns the kernel's script as a module that generates no code. */
export async function createCadKernelScript() {
  let script = readFileSync(join(root, "node_modules/occt-import-js/dist/occt-import-js.js"), "utf8");
  for (const [generated, closure] of REPLACEMENTS) {
    if (!script.includes(generated))
      throw new Error(`The CAD kernel's script has changed: it has no ${generated}`);
    script = script.replace(generated, closure);
  }
  const notice =
    "// occt-import-js (LGPL-2.1, see cad_kernel.license.txt), changed by scripts/cadKernel.mjs.";
  return Buffer.from(`${notice}\n${script}\nexport default occtimportjs;\n`);
}
