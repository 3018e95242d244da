/*
 * Turns the comment threads of an object into plain records and back. Positions and the optional
 * orientation go through the vector encodings, while the messages are handed on uncopied both
 * ways. On loading, the whole list is converted, with a missing author or date filled in from the
 * messages, before it takes the place of what the object holds.
 */
import { Vector3 } from "../../core/math";
import type { Plugin } from "../../scene/plugin/plugin";
import type { CommentMsgTypeNode, CommentUserNode, ObjectComment } from "../../scene/plugin/pluginComments";
import { getRequired } from "./getRequired";
import { deserializeVector3, type StoredVector3, serializeVector3 } from "./valueEncodings";

/** A comment in the form that the platform has it in. */
export interface CommentNode {
  readonly id: string;
  /** Missing in older nodes, as is `created`. */
  readonly user?: CommentUserNode;
  readonly created?: number;
  readonly nr: number;
  readonly clickedPosition: StoredVector3;
  readonly targetOrientation?: StoredVector3;
  readonly msgs: readonly CommentMsgTypeNode[];
}

/**
 * Without a target orientation its key is left out, not written as null.
 */
export function loCommentsToApiComments(comments: readonly ObjectComment[]): CommentNode[] {
  return comments.map(({ id, user, created, nr, clickedPosition, targetOrientation, msgs }) => ({
    id,
    user,
    created,
    nr,
    clickedPosition: serializeVector3(clickedPosition),
    ...(targetOrientation && { targetOrientation: serializeVector3(targetOrientation) }),
    msgs,
  }));
}

export function apiCommentsToLoComments(comments: readonly CommentNode[]): ObjectComment[] {
  return comments.map((comment) => ({
    id: comment.id,
    ...getOrigin(comment),
    nr: comment.nr,
    clickedPosition: deserializeVector3(new Vector3(), getRequired(comment, "clickedPosition")),
    targetOrientation: comment.targetOrientation
      ? deserializeVector3(new Vector3(), comment.targetOrientation)
      : null,
    msgs: comment.msgs,
  }));
}

const UNKNOWN_USER: CommentUserNode = { id: "", name: "", profilePhotoUri: "" };

/** Who began the thread, and when: for older comments, taken from their messages. */
function getOrigin({ user, created, msgs }: CommentNode): Pick<ObjectComment, "user" | "created"> {
  // Both are kept or both replaced, so a `created` of 0 drops the stored user too. Messages
  // updated at 8 and 7, in that order, give 7 and the user of the first. The bound keeps the date
  // finite for an empty list, where Math.min alone gives Infinity.
  if (user && created) return { user, created };
  return {
    user: msgs[0]?.user ?? UNKNOWN_USER,
    created: Math.min(Number.MAX_SAFE_INTEGER, ...msgs.map(({ lastUpdate }) => lastUpdate)),
  };
}

/** Replaces the comments of the object. */
export function deserializeComments(comments: readonly CommentNode[], object: Plugin): void {
  // Converted first, because a missing position throws, and the object then still has its former
  // comments.
  const converted = apiCommentsToLoComments(comments);
  object.removeAllComments();
  for (const comment of converted) object.addComment(comment);
}
