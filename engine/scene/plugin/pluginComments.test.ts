/*
 * Checks how an object stores comments by id, moves their points and reports changes. Each
 * takeChanges call yields what was reported since the previous one, so the calls must stay between
 * the steps they divide.
 */
import { expect, it } from "vitest";
import { Matrix4, Vector3 } from "../../core/math";
import { recordChanges, TestObject } from "../testing/testObjects";
import type { ObjectComment } from "./pluginComments";

const user = { id: "user", name: "User", profilePhotoUri: "" };

function makeComment(id: string, ...texts: string[]): ObjectComment {
  const msgs = texts.map((msg, i) => ({ id: `${id}${i}`, user, msg, lastUpdate: i, edited: false }));
  return { id, user, created: 0, nr: 1, clickedPosition: new Vector3(1, 0, 0), msgs };
}

it("keeps one comment for each id, and reports which messages were removed with it", () => {
  const object = new TestObject();
  const takeChanges = recordChanges(object);
  // Fetched while empty and read again later: the same list has to follow additions and removals.
  const live = object.getAllComments();
  expect([object.addComment(makeComment("a", "one", "two")), object.addComment(makeComment("a"))]).toEqual([
    true,
    false,
  ]);
  // An unknown id is added here and updated by the next call, whereas replacing the messages of an
  // unknown comment reports nothing.
  object.updateComment(makeComment("b"));
  object.updateComment(makeComment("b", "new"));
  object.replaceAllMsgsInComment("b", makeComment("b", "newer").msgs, 7);
  object.replaceAllMsgsInComment("none", [], 1);
  expect(object.getComment("b")).toMatchObject({ nr: 7, msgs: [{ msg: "newer" }] });
  expect(takeChanges()).toEqual(["COMMENT_ADD", "COMMENT_ADD", "COMMENT_UPDATE", "COMMENT_UPDATE"]);
  expect(live.map(({ id }) => id)).toEqual(["a", "b"]);

  // Even an unknown id reports a removal, with an empty message list.
  object.removeComment("none");
  object.removeAllComments();
  expect(live).toEqual([]);
  expect(takeChanges()).toEqual([
    ["COMMENT_REMOVE", []],
    [
      "COMMENT_REMOVE",
      [
        { id: "a0", msg: "one" },
        { id: "a1", msg: "two" },
      ],
    ],
    ["COMMENT_REMOVE", [{ id: "b0", msg: "newer" }]],
  ]);
});

it("moves the pinned points", () => {
  const object = new TestObject();
  object.addComment(makeComment("a"));
  // The translation adds to the point: (1, 0, 0) becomes (2, 2, 3).
  object.applyMatrixOnComments(new Matrix4().makeTranslation(1, 2, 3));
  expect(object.getComment("a")?.clickedPosition).toEqual(new Vector3(2, 2, 3));
});
