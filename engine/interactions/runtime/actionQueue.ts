import { Signal } from "../../core/signal";
import type { Plugin } from "../../scene/plugin/plugin";
import type { DragTransforms } from "../drag/dragTransforms";
import type { Interaction } from "../model/interaction";
import type { InteractionAction } from "../model/interactionAction";
import { type InteractionTriggerType, WhileTriggerPhase } from "../model/interactionTypes";

/** Why an interaction runs. All null when another interaction has triggered it. */
export interface Cause {
  readonly triggerObject: Plugin | null | undefined;
  readonly customTransformations: DragTransforms | null;
  readonly triggerType: InteractionTriggerType | null;
  readonly whileTriggerType: WhileTriggerPhase | null;
}

export interface PendingAction extends Cause {
  readonly action: InteractionAction;
  /** Seconds waited so far. */
  time: number;
}

/** The actions that wait for their delay, oldest first. */
export class ActionQueue {
  readonly sigPendingActions = new Signal();
  /** A set, which can be walked while the actions that run add to it or empty it. */
  private readonly pending = new Set<PendingAction>();
  /** The interactions queued since the last frame that had work, which ends chains that trigger each other. */
  private readonly usedInFrame = new Map<Interaction, WhileTriggerPhase>();
  /** How many hovers and drags each interaction has seen begin and not end. */
  private readonly begun = new WeakMap<Interaction, number>();
  private isAdvancing = false;

  isEmpty(): boolean {
    return this.pending.size === 0;
  }

  wasUsedInFrame(interaction: Interaction): boolean {
    return this.usedInFrame.has(interaction);
  }

  /** Returns false when the interaction was queued in this phase already. */
  add(interaction: Interaction, cause: Cause): boolean {
    const phase = cause.whileTriggerType ?? WhileTriggerPhase.None;
    if (this.usedInFrame.get(interaction) === phase) {
      // In a slow frame the pointer may leave, enter and leave again. The last crossing must decide the outcome.
      if (cause.triggerType === "ON_MOUSE_ENTER" || cause.triggerType === "ON_MOUSE_EXIT")
        this.moveToEnd(interaction, cause);
      return false;
    }
    this.usedInFrame.set(interaction, phase);
    const whileTriggerType = this.pairPhase(interaction, phase);
    interaction.forEachAction((action) => this.pending.add({ ...cause, whileTriggerType, action, time: 0 }));
    return true;
  }

  /** Runs the actions whose delay has elapsed, among them those that are queued meanwhile. */
  advance(seconds: number, run: (entry: PendingAction) => void): void {
    // A screenshot action renders a frame inside this one, which goes on with the others.
    if (this.isEmpty() || this.isAdvancing) return;
    this.isAdvancing = true;
    try {
      for (const entry of this.pending) {
        entry.action.interpret();
        entry.time += seconds;
        if (entry.time < entry.action.delay) continue;
        this.pending.delete(entry);
        run(entry);
      }
    } finally {
      this.isAdvancing = false;
      this.usedInFrame.clear();
    }
    this.sigPendingActions.emit();
  }

  clear(): void {
    this.pending.clear();
    this.usedInFrame.clear();
  }

  /** The pointer may be reported to leave twice. The second time, there is nothing left to take back. */
  private pairPhase(interaction: Interaction, phase: WhileTriggerPhase): WhileTriggerPhase {
    const begun = this.begun.get(interaction) ?? 0;
    if (phase === WhileTriggerPhase.Start) this.begun.set(interaction, begun + 1);
    if (phase !== WhileTriggerPhase.End) return phase;
    if (begun === 0) return WhileTriggerPhase.While;
    this.begun.set(interaction, begun - 1);
    return phase;
  }

  /** Only the crossings of the same object change their order. */
  private moveToEnd(interaction: Interaction, { triggerObject }: Cause): void {
    interaction.forEachAction((action) => {
      const entry = [...this.pending].findLast(
        (each) => each.action === action && each.triggerObject === triggerObject,
      );
      if (entry && this.pending.delete(entry)) this.pending.add(entry);
    });
  }
}
