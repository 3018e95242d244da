import { ErrorImport } from "../../core/errors";

/** Limits what a file may unfold to: its parts can refer to one another, so a few bytes can stand for gigabytes. */
export class Allowance {
  constructor(private left: number) {}

  /** Call before allocating. */
  spend(amount: number): void {
    this.left -= amount;
    if (!(this.left >= 0)) throw new ErrorImport("The file expands to an implausible size.");
  }
}
