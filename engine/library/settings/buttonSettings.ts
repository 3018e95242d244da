import { Alignment } from "../../core/enums";
import { copyFields, withFields } from "../../core/settings/fields";
import { TypedSettings } from "../../core/settings/typedSettings";

/** An image file of a project. An extension that contains "json" marks a vector animation. */
export interface ImageRecord {
  readonly file: Blob;
  readonly name: string;
  readonly extension: string;
}

export class ARButtonSettings extends withFields(TypedSettings, {
  alignment: Alignment.TOP_RIGHT as Alignment,
  width: 32,
  /** The distance from both edges of the button's corner. */
  padding: 20,
  visible: true,
  image: null as ImageRecord | null,
}) {
  override copy(other: this | null | undefined): void {
    if (other) super.copy(other);
  }

  override equals(other: this | null | undefined): boolean {
    return !!other && super.equals(other);
  }

  /** Emits even when nothing changes. */
  reset(): void {
    copyFields(this, this.getDefault());
    this.sigChange.emit();
  }
}

export class XRButtonSettings extends withFields(ARButtonSettings, {
  width: 80,
  /** Shown while a session runs. */
  exitImage: null as ImageRecord | null,
}) {}
