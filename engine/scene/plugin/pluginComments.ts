/*
 * Keeps a scene object's comment threads in its `comments` array and emits a change when one is
 * added, updated or removed. Threads are found by id: an update with an unknown id becomes an
 * addition, and new messages for an unknown id are dropped without a change. Moving the pinned
 * points by a matrix emits nothing.
 */
import type { Matrix4, Vector3 } from "../../core/math";
import type { Plugin } from "./plugin";
import { PluginChangeType } from "./pluginEnums";

export interface CommentUserNode {
  readonly id: string;
  readonly name: string;
  readonly profilePhotoUri: string;
}

export interface CommentMsgTypeNode {
  readonly id: string;
  readonly user: CommentUserNode;
  readonly msg: string;
  /** A time stamp. */
  readonly lastUpdate: number;
  readonly edited: boolean;
}

/** A thread of messages, pinned to a point of an object. */
export interface ObjectComment {
  readonly id: string;
  readonly user: CommentUserNode;
  /** A time stamp. */
  readonly created: number;
  nr: number;
  /** In the object's own coordinates. */
  clickedPosition: Vector3;
  readonly targetOrientation?: Vector3 | null;
  msgs: readonly CommentMsgTypeNode[];
}

/** Returns false when the object has a comment with the same id. */
export function addComment(plugin: Plugin, comment: ObjectComment): boolean {
  if (plugin.getComment(comment.id)) return false;
  plugin.comments.push(comment);
  plugin.emitChange(PluginChangeType.COMMENT_ADD);
  return true;
}

/** Emits the removed messages, even when there were none. */
export function removeComment(plugin: Plugin, id: string): void {
  // Taken before the removal, while the thread can still be looked up.
  const messages = plugin.getComment(id)?.msgs.map(({ id, msg }) => ({ id, msg })) ?? [];
  const { comments } = plugin;
  // Empties and refills the same array, so whoever holds a reference to it sees the removal too.
  comments.splice(0, comments.length, ...comments.filter((comment) => comment.id !== id));
  plugin.emitChange(PluginChangeType.COMMENT_REMOVE, messages);
}

export function updateComment(plugin: Plugin, comment: ObjectComment): void {
  const index = plugin.comments.findIndex(({ id }) => id === comment.id);
  if (index < 0) {
    plugin.addComment(comment);
  } else {
    // The new thread takes the old one's index, which keeps the order.
    plugin.comments[index] = comment;
    plugin.emitChange(PluginChangeType.COMMENT_UPDATE);
  }
}

export function replaceAllMsgsInComment(
  plugin: Plugin,
  commentId: string,
  newMsgs: readonly CommentMsgTypeNode[],
  nr: number,
): void {
  const comment = plugin.getComment(commentId);
  if (!comment) return;
  // Edits the stored thread itself, whereas `updateComment` swaps the whole object.
  comment.msgs = newMsgs;
  comment.nr = nr;
  plugin.emitChange(PluginChangeType.COMMENT_UPDATE);
}

export function applyMatrixOnComments({ comments }: Plugin, matrix: Matrix4): void {
  for (const comment of comments) {
    // Moves a clone, so that a vector shared with other code keeps its coordinates.
    comment.clickedPosition = comment.clickedPosition.clone().applyMatrix4(matrix);
  }
}
