/** The credit that a saved project carries for an author of the platform. */
export interface InternalCredits {
  readonly orbidenCredit: { readonly projectId: string; readonly authorId: string };
  readonly timestamp: string;
}

export function createInternalCredits(projectId: string, authorId: string): InternalCredits {
  return { orbidenCredit: { projectId, authorId }, timestamp: new Date().toISOString() };
}
