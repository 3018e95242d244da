import type { Animation } from "../interactions/animation/animation";
import type { SplatData } from "../objects/splats/splatData";
import type { Plugin } from "../scene/plugin/plugin";

/** What an import has created. The content of a project isn't listed: the loader puts it into the library. */
export class ImportResult {
  constructor(
    /** The roots, in the order of the files. */
    readonly objects: Plugin[] = [],
    readonly animations: Animation[] = [],
    /** The clouds of the splat objects among the roots. */
    readonly gaussianSplats: SplatData[] = [],
  ) {}
}
