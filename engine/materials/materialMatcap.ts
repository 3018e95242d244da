/*
 * Keeps a single nullable texture and reports its replacement as a TEXTURE change, with the setter
 * as the one path that emits, which the clearing of a disposed texture takes too.
 */
import type { QeltTexture } from "../textures/qeltTexture";
import { MaterialChangeType, MaterialType } from "./materialEnums";
import { type DisposedTexture, isDisposed, MaterialInterface } from "./materialInterface";

/** A material whose shading comes from the image of a lit sphere. */
export class MaterialMatcap extends MaterialInterface {
  readonly type = MaterialType.MATCAP;

  constructor(private pTexture: QeltTexture | null = null) {
    super();
  }

  get texture(): QeltTexture | null {
    return this.pTexture;
  }

  set texture(texture: QeltTexture | null) {
    if (texture === this.pTexture) return;
    this.pTexture = texture;
    this.emitChange(MaterialChangeType.TEXTURE);
  }

  override getTextures(): QeltTexture[] {
    return this.pTexture === null ? [] : [this.pTexture];
  }

  override clearDisposedTextures(disposed: DisposedTexture): boolean {
    if (!isDisposed(this.pTexture, disposed)) return false;
    this.texture = null;
    return true;
  }

  clone(): MaterialMatcap {
    const clone = new MaterialMatcap(this.pTexture);
    clone.copy(this);
    return clone;
  }

  /**
   * Writes the field past the setter, so no TEXTURE change comes from here. Both materials then
   * hold the same texture object.
   */
  copyProperSettings(other: MaterialMatcap): void {
    this.pTexture = other.pTexture;
  }
}
