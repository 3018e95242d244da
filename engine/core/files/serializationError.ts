/** Stored data that can't be read, or objects that can't be stored. */
export class SerializationError extends Error {
  override readonly name = "SerializationError";

  get error(): string {
    return this.message;
  }

  getMessage(): string {
    return this.message;
  }
}
