import { TextFile } from "../model/textFile";

/** Builds the indented text of a USD layer. */
export class USDWriter {
  readonly text = new TextFile();
  private indent = 0;

  /** `head` may be followed by metadata, such as `def Xform "Scene" ( kind = "component" )`. */
  beginBlock(head: string, metadata: readonly string[] = []): void {
    this.appendWithMetadata(head, metadata);
    this.appendLine("{");
    this.indent++;
  }

  closeBlock(): void {
    this.indent--;
    this.appendLine("}");
  }

  /** A whole block. */
  appendBlock(head: string, lines: readonly Line[], metadata?: readonly string[]): void {
    this.beginBlock(head, metadata);
    this.appendLines(lines);
    this.closeBlock();
  }

  appendLine(line = ""): void {
    this.text.writeLine(this.applyIndent(line));
  }

  appendLines(lines: readonly Line[]): void {
    for (const line of lines) if (typeof line === "string") this.appendLine(line);
  }

  appendWithMetadata(line: string, metadata: readonly string[]): void {
    this.text.write(this.applyIndent(line));
    this.endLine(metadata);
  }

  /** An attribute of numbers, as tuples when `width` is above 1. They aren't rounded. */
  appendArray(name: string, values: ArrayLike<number>, width = 1, metadata: readonly string[] = []): void {
    const { text } = this;
    text.write(this.applyIndent(`${name} = [`));
    if (width === 1) text.writeNumbers(values, ",");
    else if (values.length > 0) {
      for (let i = 0; i < values.length; i++)
        text.write(i === 0 ? "(" : i % width ? "," : "),(").writeNumber(values[i]);
      text.write(")");
    }
    text.write("]");
    this.endLine(metadata);
  }

  /** One sample a line, as line-based readers need it. */
  appendTimeSamples(name: string, samples: readonly (readonly [frame: number, value: string])[]): void {
    this.appendLines([
      `${name}.timeSamples = {`,
      ...samples.map(([frame, value]) => `\t${frame}: ${value},`),
      "}",
    ]);
  }

  private endLine(metadata: readonly string[]): void {
    this.text.writeLine(metadata.length > 0 ? " (" : "");
    if (metadata.length === 0) return;
    for (const entry of metadata) this.appendLine(`\t${entry}`);
    this.appendLine(")");
  }

  private applyIndent(text: string): string {
    return "\t".repeat(this.indent) + text;
  }
}

/** Lines that don't apply are false or undefined, and are left out. */
export type Line = string | false | undefined;
