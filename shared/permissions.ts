// biome-ignore format: a list of words
const VIEW = [
  "PROJECT_READ", "PROJECT_PRIVATE_LINK_VIEW", "NSPROJECT_READ", "MEMBER_DELETE_OWN", "WORKSPACE_READ",
  "WORKSPACE_REORDER", "USER_READ", "TOKEN_READ", "PERMISSIONS_WORKSPACE_READ", "PERMISSIONS_USER_READ",
] as const;

// biome-ignore format: a list of words
const NAMES = [
  "PROJECT_READ", "PROJECT_AR_TOGGLE", "PROJECT_DELETE", "PROJECT_CREATE", "PROJECT_DUPLICATE", "PROJECT_CLONE",
  "PROJECT_CLONE_TOGGLE", "PROJECT_UPDATE", "PROJECT_IMPORT", "PROJECT_EXPORT", "PROJECT_EXPORT_TOGGLE", "PROJECT_MOVE",
  "PROJECT_HISTORY", "PROJECT_PRIVATE_LINK_VIEW", "PROJECT_PRIVATE_LINK_TOGGLE", "PROJECT_LIST",
  "NSPROJECT_CREATE", "NSPROJECT_READ", "NSPROJECT_UPDATE", "NSPROJECT_DELETE", "NSPROJECT_HISTORY",
  "COMMENT_MODE", "COMMENT_CREATE", "COMMENT_UPDATE", "COMMENT_DELETE", "COMMENT_DELETE_OWN", "COMMENT_RESOLVE",
  "COMMENT_GET_NOTIFICATIONS",
  "MEMBER_READ", "MEMBER_CREATE", "MEMBER_UPDATE", "MEMBER_DELETE", "MEMBER_DELETE_OWN", "MEMBER_INVITE", "MEMBER_LIST",
  "WORKSPACE_READ", "WORKSPACE_REORDER", "WORKSPACE_UPDATE", "WORKSPACE_CREATE", "WORKSPACE_DELETE", "WORKSPACE_UPGRADE",
  "WORKSPACE_BILLING_READ", "WORKSPACE_BILLING_EDIT",
  "FOLDER_CREATE", "FOLDER_DELETE", "FOLDER_UPDATE", "FOLDER_READ", "FOLDER_REORDER", "FOLDER_LIST",
  "USER_READ", "USER_UPDATE", "USER_DELETE", "TOKEN_READ", "TOKEN_UPDATE", "TOKEN_DELETE",
  "PERMISSIONS_WORKSPACE_UPDATE", "PERMISSIONS_WORKSPACE_DELETE", "PERMISSIONS_WORKSPACE_READ",
  "PERMISSIONS_USER_UPDATE", "PERMISSIONS_USER_DELETE", "PERMISSIONS_USER_READ",
] as const;
/**
 * The union of the words in `NAMES`, which `as const` keeps as literals. The lists passed to
 * `extend` are checked against it, `VIEW` too, so a misspelt permission there fails to compile.
 */
type Name = (typeof NAMES)[number];

/** What a member may do in a workspace. */
export const PermissionType = Object.fromEntries(NAMES.map((name) => [name, name.toLowerCase()])) as {
  /**
   * `Object.fromEntries` loses the link between a key and its value, so the assertion restates it:
   * `PermissionType.PROJECT_READ` has the type "project_read", which is also what `toLowerCase`
   * yields at run time.
   */
  readonly [Key in Name]: Lowercase<Key>;
};
/**
 * Shares its name with the constant above: types and values live in separate namespaces, so one
 * import brings both.
 */
export type PermissionType = Lowercase<Name>;

type Permissions = ReadonlySet<PermissionType>;

/**
 * Builds one role's set from another's: first the additions, then the removals, so a name in both
 * lists ends up absent. Adding what the base has or removing what it lacks changes nothing.
 */
function extend(
  base: Iterable<PermissionType>,
  added: readonly Name[],
  removed: readonly Name[] = [],
): Permissions {
  // The copy keeps the base intact, which matters because `manage2024` is the base of both
  // `manage` and `owner`.
  const permissions = new Set(base);
  for (const name of added) permissions.add(PermissionType[name]);
  for (const name of removed) permissions.delete(PermissionType[name]);
  return permissions;
}

const view = extend([], VIEW);
// biome-ignore format: a list of words
const collaborate = extend(view, [
  "PROJECT_LIST", "COMMENT_MODE", "COMMENT_CREATE", "COMMENT_UPDATE", "COMMENT_DELETE_OWN", "COMMENT_RESOLVE",
  "COMMENT_GET_NOTIFICATIONS", "MEMBER_READ", "MEMBER_LIST", "FOLDER_READ", "FOLDER_REORDER", "FOLDER_LIST",
]);
// biome-ignore format: a list of words
const edit = extend(collaborate, [
  "PROJECT_CREATE", "PROJECT_DUPLICATE", "PROJECT_CLONE", "PROJECT_UPDATE", "PROJECT_IMPORT", "PROJECT_HISTORY",
  "NSPROJECT_CREATE", "NSPROJECT_UPDATE", "NSPROJECT_HISTORY", "FOLDER_CREATE", "FOLDER_UPDATE", "PERMISSIONS_USER_UPDATE",
]);
// biome-ignore format: a list of words
const manage2024 = extend(edit, [
  "PROJECT_AR_TOGGLE", "PROJECT_DELETE", "PROJECT_CLONE_TOGGLE", "PROJECT_EXPORT", "PROJECT_EXPORT_TOGGLE", "PROJECT_MOVE",
  "PROJECT_PRIVATE_LINK_TOGGLE", "NSPROJECT_DELETE", "COMMENT_DELETE", "MEMBER_CREATE", "MEMBER_UPDATE", "MEMBER_DELETE",
  "WORKSPACE_UPDATE", "FOLDER_DELETE", "USER_UPDATE", "USER_DELETE", "TOKEN_UPDATE", "TOKEN_DELETE",
  "PERMISSIONS_WORKSPACE_UPDATE", "PERMISSIONS_WORKSPACE_DELETE", "PERMISSIONS_USER_DELETE",
], ["COMMENT_DELETE_OWN"]);
/**
 * Regains `comment_delete_own`, gains `member_invite` and loses four others, so the 54 permissions
 * of `manage2024` become 52. `owner` extends `manage2024` and not this set, so changes here don't
 * reach it.
 */
const manage = extend(
  manage2024,
  ["COMMENT_DELETE_OWN", "MEMBER_INVITE"],
  ["NSPROJECT_DELETE", "MEMBER_CREATE", "MEMBER_UPDATE", "USER_DELETE"],
);
// biome-ignore format: a list of words
const owner = extend(manage2024, [
  "WORKSPACE_CREATE", "WORKSPACE_DELETE", "WORKSPACE_UPGRADE", "WORKSPACE_BILLING_READ", "WORKSPACE_BILLING_EDIT",
]);

/**
 * A map has no inherited keys, so a role called "constructor" is unknown instead of finding a
 * member of `Object.prototype`. `view_2024` and `view` share one set, while `manage_2024` and
 * `manage` differ.
 */
export const rolePermissions: ReadonlyMap<string, Permissions> = new Map(
  Object.entries({
    view_2024: view,
    collaborate_2024: collaborate,
    edit_2024: edit,
    manage_2024: manage2024,
    view,
    collaborate,
    edit,
    manage,
    owner,
  }),
);

/** An unknown role may do nothing. */
export const permissionsOf = (role: string): Permissions => rolePermissions.get(role) ?? new Set();
