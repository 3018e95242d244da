/**
 * Stores one switch under its own key, and reads it into settings that the caller holds, which
 * stay unchanged without a record.
 */
export interface CommentsSettingsRecord {
  readonly commentsEnabled: boolean;
}

/** Whether visitors may comment on a project. */
export class CommentsSettingsSerializer {
  serialize(settings: { readonly enabled: boolean }): CommentsSettingsRecord {
    return { commentsEnabled: settings.enabled };
  }

  deserialize(stored: CommentsSettingsRecord | null | undefined, settings: { enabled: boolean }): void {
    if (stored) settings.enabled = stored.commentsEnabled;
  }
}
