const PROBLEMATIC_CHARACTERS = /[<>#%{}|\\^[\]`;/?:@&=+$,.*'"~()]/g;

/** The last dot and what follows it, when that is an extension. */
const EXTENSION = /\.([^./]+)$/;

export function getFileNameFromPath(path: string): string {
  return path.slice(Math.max(path.lastIndexOf("\\"), path.lastIndexOf("/"), path.lastIndexOf(":")) + 1);
}

/** In lower case and without its dot; the empty string when there is none. */
export function getExtensionFromFileName(name: string): string {
  return EXTENSION.exec(name)?.[1].toLowerCase() ?? "";
}

export function removeExtension(name: string): string {
  return name.replace(EXTENSION, "");
}

export function removeProblematicCharsForUrlsAndUris(name: string): string {
  return name.replace(PROBLEMATIC_CHARACTERS, "");
}

/** For derived names such as "Chair - baked", which are not derived twice. */
export function ensureSuffix(text: string, suffix: string): string {
  return text.endsWith(suffix) ? text : text + suffix;
}
