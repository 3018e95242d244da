/** The platform's folders of project data. */
export const PUBLIC_PROJECT_PATH = "/api/qelt-resources/v1/public/shared_project/";
export const MEMBERS_PROJECT_PATH = "/api/qelt-resources/v1/sharedProject/";
export const BINARY_PATH = "/api/qelt-repo/v2/binary/";
