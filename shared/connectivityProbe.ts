/** The smallest valid query, used to check that the platform responds. */
export const CONNECTIVITY_PROBE = "query __orbidenConnectivityProbe { __typename }";
