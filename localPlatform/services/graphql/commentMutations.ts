/*
 * Creates, changes and deletes the comments of a project. Each mutation checks the caller's
 * permissions in the project's workspace before it touches the store, and ownership of the comment
 * decides what else is needed.
 */
import { randomUUID } from "node:crypto";
import { type Caller, refusal } from "./caller";

interface Message {
  readonly projectId: string;
  readonly messageId: string;
}

export function commentMutations(caller: Caller) {
  const { library, comments } = caller.platform;

  // The permission comes before the lookup, so a caller without it can't learn which messages
  // exist.
  function find({ projectId, messageId }: Message) {
    const project = caller.require("comment_mode", library.project(projectId));
    const comment = comments.find(projectId, messageId);
    if (!comment) throw refusal("BAD_USER_INPUT", "There is no such message");
    return { project, comment, isOwn: comment.authorId === caller.account.id };
  }

  return {
    createCommentMessage({
      messageId: id = randomUUID(),
      ...fields
    }: Pick<Message, "projectId"> & Partial<Message>) {
      caller.require("comment_create", library.project(fields.projectId));
      // Storing under an existing id is how an update replaces a comment, so creating must refuse
      // ids in use.
      if (comments.has(id)) throw refusal("BAD_USER_INPUT", "This id is taken");
      return comments.store({
        ...fields,
        id,
        authorId: caller.account.id,
        createdAt: new Date().toISOString(),
      });
    },

    updateCommentMessage(message: Message) {
      const { project, comment, isOwn } = find(message);
      caller.require("comment_update", project);
      if (!isOwn) throw refusal("FORBIDDEN", "This is somebody else's message");
      return comments.store({ ...comment, ...message });
    },

    deleteCommentMessage(message: Message) {
      const { project, comment, isOwn } = find(message);
      // Authors with comment_delete_own need nothing more. Anyone else, and authors without it,
      // must have comment_delete, or require throws.
      if (!isOwn || !caller.may("comment_delete_own", project.workspace))
        caller.require("comment_delete", project);
      comments.remove(comment);
      return comment;
    },
  };
}
