/** What file pickers accept, as extensions without a dot. */
export const FILE_FORMATS_3D = {
  array: ["fbx", "glb", "gltf", "obj", "stl", "dae"],
  label: "Upload 3D Model",
} as const;
export const FILE_FORMATS_IMAGE = {
  array: ["jpeg", "jpg", "jpe", "png", "tga", "webp", "avif"],
} as const;
export const FILE_FORMATS_IMAGE_SVG = { array: [...FILE_FORMATS_IMAGE.array, "svg"] } as const;

const ZIP_TYPES: ReadonlySet<string> = new Set([
  "application/zip",
  "application/x-zip",
  "application/x-zip-compressed",
  "application/x-compress",
  "application/x-compressed",
  "multipart/x-zip",
]);

/** Types by the first four bytes of the content. */
const TYPE_BY_SIGNATURE: ReadonlyMap<number, string> = new Map([
  [0x89504e47, "image/png"],
  [0x47494638, "image/gif"],
  [0x25504446, "application/pdf"],
  [0x3c3f786d, "image/svg+xml"], // "<?xm"
  [0x3c737667, "image/svg+xml"], // "<svg"
  [0x504b0304, "application/zip"],
]);

/** The types given to imported files. Stored projects hold them, so the odd ones stay. */
const TYPE_BY_EXTENSION: ReadonlyMap<string, string> = new Map([
  [".apng", "image/apng"],
  [".bmp", "image/bmp"],
  [".gif", "image/gif"],
  [".jpg", "image/jpg"],
  [".jpeg", "image/jpg"],
  [".jfif", "image/jpg"],
  [".pjpeg", "image/jpg"],
  [".pjp", "image/jpg"],
  [".png", "image/png"],
  [".svg", "image/svg+xml"],
  [".tif", "image/tiff"],
  [".tiff", "image/tiff"],
  [".webp", "image/webp"],
  [".zip", "image/zip"],
  [".pdf", "image/pdf"],
  [".otf", "font/otf"],
  [".ttf", "font/ttf"],
  [".woff", "font/woff"],
  [".json", "application/json"],
]);

const EXTENSION_BY_TYPE: ReadonlyMap<string, string> = new Map([
  ["image/png", ".png"],
  ["image/gif", ".gif"],
  ["image/jpeg", ".jpg"],
  ["image/svg+xml", ".svg"],
  ["application/zip", ".zip"],
  ["application/pdf", ".pdf"],
  ["application/json", ".json"],
  ["font/otf", ".otf"],
  ["font/ttf", ".ttf"],
  ["font/woff", ".woff"],
  ["image/vnd.radiance", ".hdr"],
]);

export function isZipFile(file: Blob): boolean {
  return ZIP_TYPES.has(file.type);
}

/** Detects the type from the first bytes. Unknown content counts as JSON; too few bytes give no type. */
export function getImageArraybufferMimeType(bytes: ArrayBuffer): string {
  if (bytes.byteLength < 4) return "";
  const signature = new DataView(bytes).getUint32(0);
  // The fourth byte of a JPEG names its first segment, which can be of any kind.
  if (signature >>> 8 === 0xffd8ff) return "image/jpeg";
  return TYPE_BY_SIGNATURE.get(signature) ?? "application/json";
}

/** As `getImageArraybufferMimeType`; a blob that can't be read has no type. */
export async function getImageBlobMimeType(blob: Blob): Promise<string> {
  try {
    return getImageArraybufferMimeType(await blob.slice(0, 4).arrayBuffer());
  } catch {
    return "";
  }
}

/** The extension includes its dot, in either case. */
export function getMimeTypeFromExt(ext: string): string | null {
  return TYPE_BY_EXTENSION.get(ext.toLowerCase()) ?? null;
}

/** The extension with its dot; the empty string for types without one. */
export function getExtFromMimeType(type: string): string {
  return EXTENSION_BY_TYPE.get(type) ?? "";
}
