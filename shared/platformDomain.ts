/** The domain under which every address of the platform lies. */
export const PLATFORM_DOMAIN = "orbiden.example";
