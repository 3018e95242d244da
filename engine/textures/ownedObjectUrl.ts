const addresses = new FinalizationRegistry<string>((url) => URL.revokeObjectURL(url));

/** An address of a file that the page can load, for as long as its owner is in use. */
export function createOwnedObjectUrl(owner: object, file: Blob): string {
  const url = URL.createObjectURL(file);
  addresses.register(owner, url);
  return url;
}
