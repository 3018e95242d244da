/** The credit that a saved project carries for an author of the platform. */
export interface InternalCredits {
  readonly orbidenCredit: { readonly projectId: string; readonly authorId: string };
  readonly timestamp: string;
}

/** The credit for work that came from another system. */
export interface ExternalCredits {
  readonly externalCredit: {
    readonly system: string;
    readonly authorName: string;
    readonly authorUrl: string;
    readonly projectId: string;
    readonly projectName: string;
    readonly projectUrl: string;
    readonly licenseLabel: string;
  };
  readonly timestamp: string;
}

export type Credits = InternalCredits | ExternalCredits;

export function createInternalCredits(projectId: string, authorId: string): InternalCredits {
  return { orbidenCredit: { projectId, authorId }, timestamp: new Date().toISOString() };
}
