const urls = new FinalizationRegistry<string>((url) => URL.revokeObjectURL(url));

/** An object URL of a file, valid for as long as its owner is in use. */
export function createOwnedObjectUrl(owner: object, file: Blob): string {
  const url = URL.createObjectURL(file);
  urls.register(owner, url);
  return url;
}
