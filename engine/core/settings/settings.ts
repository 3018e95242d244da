import { Signal } from "../signal";
import { copyFields, equalFields, type FieldOwner } from "./fields";

/** The base of settings that are a table of fields (see `withFields`) and emit once for each edit or copy. */
export abstract class Settings<Change = void> implements FieldOwner {
  readonly sigChange = new Signal<Change>();

  onFieldChange(name: string): void {
    this.sigChange.emit(this.describeChange(name));
  }

  /** Returns settings of the same class with their default values. */
  getDefault(): this {
    return new (this.constructor as new () => this)();
  }

  clone(): this {
    const clone = this.getDefault();
    clone.copy(this);
    return clone;
  }

  copy(other: this): void {
    if (this.equals(other)) return;
    this.copyValues(other);
    this.sigChange.emit(this.describeChange(null));
  }

  equals(other: this): boolean {
    return equalFields(this, other);
  }

  /** Subclasses add what they hold besides their fields. */
  protected copyValues(other: this): void {
    copyFields(this, other);
  }

  /** The payload of `sigChange` after an edit of a field, or (null) after a copy. */
  protected describeChange(_field: string | null): Change {
    return undefined as Change;
  }
}
