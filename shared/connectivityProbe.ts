/** The smallest query that the platform answers: it tells only that there is an answer. */
export const CONNECTIVITY_PROBE = "query __orbidenConnectivityProbe { __typename }";
