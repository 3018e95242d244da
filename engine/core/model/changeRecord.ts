/** What model objects emit on `sigChange`: the sender, the kind of change and an optional extra. */
export interface ChangeRecord<Self, Type> {
  readonly self: Self;
  readonly type: Type;
  readonly data: unknown;
}
