/** One step that a recorder can apply and revert. */
export interface Undoable {
  execute(): void;
  unexecute(): void;
}

/** What an edit is recorded in, to be undone later. Without one the edit just happens. */
export type Recorder = UndoRedo | null;

const noop = () => {};
const emptyObject = Object.freeze({ noop });

/** A reversible step: a receiver and the pair of its operations that apply and revert the step. */
export class Command<
  Target extends object = object,
  Do extends readonly unknown[] = readonly unknown[],
  Undo extends readonly unknown[] = readonly unknown[],
> implements Undoable
{
  /** The argument list of operations that take none; shared, since an editing session makes many commands. */
  static readonly emptyArr = Object.freeze([]) as readonly [];

  constructor(
    readonly calledObject: Target = emptyObject as unknown as Target,
    readonly executeMethod: (this: Target, ...args: Do) => unknown = noop,
    readonly executeArguments: Do = Command.emptyArr as unknown as Do,
    readonly unexecuteMethod: (this: Target, ...args: Undo) => unknown = noop,
    readonly unexecuteArguments: Undo = Command.emptyArr as unknown as Undo,
  ) {}

  execute(): void {
    this.executeMethod.apply(this.calledObject, this.executeArguments as unknown as [...Do]);
  }

  unexecute(): void {
    this.unexecuteMethod.apply(this.calledObject, this.unexecuteArguments as unknown as [...Undo]);
  }
}

/** Marks the end of a block in a recorder's history. */
export class CommandBlockEnd extends Command {}

function isBlockEnd(command: Undoable): boolean {
  return command instanceof CommandBlockEnd;
}

/**
 * Applies commands and records them in blocks, one block per user action. Undo and redo move by whole blocks.
 * `currentIndex` is the last applied command; the commands after it can be redone.
 */
export class UndoRedo {
  maxBlocks = 50;
  commands: Undoable[] = [];
  currentIndex = -1;
  /** Off while frozen and while an undo or redo runs, which also keeps commands from recording others. */
  isRecording = true;
  private running: "edit" | "replay" | null = null;
  private readonly flagCommand = new Command();

  /** What the command records while it runs comes after it in the history. */
  do(command: Undoable): this {
    const index = this.currentIndex + 1;
    this.run("edit", () => command.execute());
    if (!this.isRecording) return this;
    this.pushCommand(command);
    if (this.currentIndex > index) this.commands.splice(index, 0, ...this.commands.splice(this.currentIndex));
    return this;
  }

  pushCommand(command: Undoable): this {
    this.dropRedoTail();
    this.commands.push(command);
    this.currentIndex = this.commands.length - 1;
    return this;
  }

  endBlock(): this {
    this.spliceCommands();
    const last = this.commands.at(-1);
    if (this.isRecording && !(last && isBlockEnd(last))) this.pushCommand(new CommandBlockEnd());
    return this;
  }

  /**
   * Reverts one block, or up to and including `stopAt` when that comes first. With `crossBlocks` and `stopAt` in
   * the history, block ends don't stop it. When a command fails, what was reverted is applied again.
   */
  undo(stopAt: Undoable | null = null, crossBlocks = false): this {
    if (!this.isRecording) return this;
    const crossing = crossBlocks && stopAt !== null && this.commands.includes(stopAt);
    const start = this.currentIndex;
    return this.replay(() => {
      try {
        if (start >= 0 && isBlockEnd(this.commands[start])) this.currentIndex--;
        while (this.currentIndex >= 0) {
          const command = this.commands[this.currentIndex];
          if (!crossing && isBlockEnd(command)) break;
          command.unexecute();
          this.currentIndex--;
          if (command === stopAt) break;
        }
        if (this.isLastBlockOpen()) this.dropRedoTail();
      } catch (error) {
        this.applyUpTo(start);
        throw error;
      }
    });
  }

  /** Applies the next undone block; when a command fails, it and everything after it is dropped. */
  redo(): this {
    if (!this.isRecording || this.currentIndex + 1 >= this.commands.length) return this;
    let end = this.currentIndex + 1;
    while (end < this.commands.length - 1 && !isBlockEnd(this.commands[end])) end++;
    return this.replay(() => this.applyUpTo(end));
  }

  /** Records a marker that `undoToFlag` can return to. */
  insertFlag(): this {
    return this.do(this.flagCommand);
  }

  undoToFlag(crossBlocks = false): this {
    return this.undo(this.flagCommand, crossBlocks);
  }

  freeze(): this {
    this.isRecording = false;
    return this;
  }

  unfreeze(): this {
    this.isRecording = true;
    return this;
  }

  clear(): this {
    this.commands = [];
    this.currentIndex = -1;
    return this;
  }

  setMaxBlocks(count: number): void {
    this.maxBlocks = count;
    this.spliceCommands();
  }

  /** Drops the redo tail and the oldest blocks beyond the limit. */
  spliceCommands(): void {
    this.dropRedoTail();
    let blocks = 0;
    for (let i = this.commands.length - 2; i >= 0; i--) {
      if (isBlockEnd(this.commands[i]) && ++blocks === this.maxBlocks) {
        this.commands.splice(0, i + 1);
        this.currentIndex -= i + 1;
        return;
      }
    }
  }

  isLastBlockOpen(): boolean {
    const last = this.commands.at(-1);
    return last !== undefined && !isBlockEnd(last);
  }

  /**
   * Runs what follows from a change, such as that a removed item's references go. It gets this recorder if the change is a
   * recorded step, and doesn't run when that is undone or redone, since what followed has steps of its own.
   */
  followUp(react: (undoredo: Recorder) => void): void {
    if (this.running !== "replay") react(this.running && this);
  }

  private replay(steps: () => void): this {
    this.isRecording = false;
    try {
      this.run("replay", steps);
    } finally {
      this.isRecording = true;
    }
    return this;
  }

  private run(kind: "edit" | "replay", steps: () => void): void {
    const { running } = this;
    this.running ??= kind;
    try {
      steps();
    } finally {
      this.running = running;
    }
  }

  private dropRedoTail(): void {
    this.commands.length = this.currentIndex + 1;
  }

  private applyUpTo(index: number): void {
    try {
      while (this.currentIndex < index) {
        this.commands[this.currentIndex + 1].execute();
        this.currentIndex++;
      }
    } catch (error) {
      this.dropRedoTail();
      throw error;
    }
  }
}

/** Runs a step, and records it when there is a recorder. */
export function runStep(undoredo: Recorder | undefined, step: Undoable): void {
  if (undoredo) undoredo.do(step);
  else step.execute();
}

/** Applies an edit, and records it with its inverse when there is a recorder. */
export function runEdit(undoredo: Recorder | undefined, execute: () => void, unexecute: () => void): void {
  if (undoredo) undoredo.do({ execute, unexecute });
  else execute();
}

/** `UndoRedo.followUp` for a recorder that there may be none of. */
export function runFollowUp(undoredo: Recorder | undefined, react: (undoredo: Recorder) => void): void {
  if (undoredo) undoredo.followUp(react);
  else react(null);
}
