/*
 * Holds the shadow settings of a light and emits the object itself when a value really changes.
 * Setters compare before they write; copy runs equals, then copyValues, then at most one emit. The
 * directional kind adds an extent by overriding those two steps, so the inherited copy covers it
 * too.
 */
import { Vector3 } from "../core/math";
import { Signal } from "../core/signal";

/** Whether a light casts shadows. */
export class Shadow {
  readonly sigChange = new Signal<Shadow>();

  constructor(private pCasting = false) {}

  get casting(): boolean {
    return this.pCasting;
  }

  set casting(casting: boolean) {
    if (casting === this.pCasting) return;
    this.pCasting = casting;
    this.sigChange.emit(this);
  }

  clone(): Shadow {
    const clone = new Shadow();
    clone.copy(this);
    return clone;
  }

  /** Announces all that changes at once. */
  copy(other: this, emitChange = true): void {
    if (this.equals(other)) return;
    this.copyValues(other);
    if (emitChange) this.sigChange.emit(this);
  }

  equals(other: this): boolean {
    return this.pCasting === other.pCasting;
  }

  protected copyValues(other: this): void {
    this.pCasting = other.pCasting;
  }
}

/** The shadow of a light from far away, which falls on a region of the scene. */
export class DirectionalShadow extends Shadow {
  constructor(
    casting = false,
    private readonly pExtent = new Vector3(500, 500, 2000),
  ) {
    super(casting);
  }

  /** The size of the region. */
  get extent(): Vector3 {
    // A copy goes out, because changing the inner vector directly would pass by the signal. To
    // change the extent, assign a whole vector.
    return this.pExtent.clone();
  }

  set extent(extent: Readonly<Vector3>) {
    if (this.pExtent.equals(extent)) return;
    this.pExtent.copy(extent);
    this.sigChange.emit(this);
  }

  override clone(): DirectionalShadow {
    const clone = new DirectionalShadow();
    clone.copy(this);
    return clone;
  }

  override equals(other: this): boolean {
    return super.equals(other) && this.pExtent.equals(other.pExtent);
  }

  protected override copyValues(other: this): void {
    super.copyValues(other);
    // Copies the numbers into the own vector, so the two shadows never share one.
    this.pExtent.copy(other.pExtent);
  }
}
