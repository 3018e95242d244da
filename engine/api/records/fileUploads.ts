/*
 * Prepares a mixed list of stored files and new uploads for a GraphQL request. Stored records pass
 * through unchanged and in their place.
 */
import type { ProjectFile } from "../../core/settings/projectInfo";
import { FilePurpose, ImportStatus } from "../enums";
import type { Variables } from "../graphql/transport";

export interface FileUpload {
  readonly file: Pick<Blob, "arrayBuffer"> & { readonly size?: number };
  readonly purpose: FilePurpose;
  readonly status?: ImportStatus;
}

/**
 * The `file` key alone tells the two kinds apart, so ProjectFile must not gain a member of that
 * name.
 */
export function isFileUpload(entry: ProjectFile | FileUpload): entry is FileUpload {
  return "file" in entry;
}

/** The file records to send. The bytes of each upload go into `variables`, and its record names that variable. */
export async function processFileOrRefs(
  entries: readonly (ProjectFile | FileUpload)[],
  variables: Variables,
  indexOffset = 0,
): Promise<ProjectFile[]> {
  const files: ProjectFile[] = [];
  // Only uploads advance the index. Calls that share one `variables` object need offsets that
  // don't overlap, or a later upload overwrites an earlier one.
  let index = indexOffset;
  for (const entry of entries) {
    if (!isFileUpload(entry)) {
      files.push(entry);
      continue;
    }
    const { file, purpose, status = ImportStatus.SAVED } = entry;
    // With an offset of 2, the first upload is stored as "varObject2" and its record's URL is
    // "$varObject2".
    const name = `varObject${index++}`;
    variables[name] = await file.arrayBuffer();
    files.push({
      sizes: [file.size ?? -1],
      urls: [`$${name}`],
      ...(purpose === FilePurpose.IMPORT && { status: [status] }),
      purpose,
    });
  }
  return files;
}
