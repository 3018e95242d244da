/*
 * Checks the record of the comments switch in both directions.
 */
import { expect, it } from "vitest";
import { CommentsSettingsSerializer } from "./commentsSettingsSerializer";

it("stores whether comments are enabled, and keeps the setting when nothing was stored", () => {
  // Starts enabled, so that both a kept value and the later change to false can be seen.
  const [serializer, settings] = [new CommentsSettingsSerializer(), { enabled: true }];
  const stored = serializer.serialize({ enabled: false });
  serializer.deserialize(undefined, settings);
  expect([stored, settings]).toEqual([{ commentsEnabled: false }, { enabled: true }]);
  serializer.deserialize(stored, settings);
  expect(settings.enabled).toBe(false);
});
