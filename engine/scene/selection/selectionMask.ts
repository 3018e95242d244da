/** Which kinds of things an operation may select. */
export class SelectionMask {
  constructor(
    public vertex = true,
    public edge = true,
    public face = true,
    /** The handles of an object. */
    public subobject = true,
    public object = true,
    public userInterface = true,
    /** The points of a splat cloud. */
    public splatPoint = false,
  ) {}

  set(
    vertex: boolean,
    edge: boolean,
    face: boolean,
    subobject: boolean,
    object: boolean,
    userInterface: boolean,
    splatPoint = false,
  ): void {
    Object.assign(this, { vertex, edge, face, subobject, object, userInterface, splatPoint });
  }

  clone(): SelectionMask {
    return Object.assign(new SelectionMask(), this);
  }
}
