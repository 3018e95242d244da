/** Whether customizers run a published scene, or follow the selection of an editor. */
export const CUSTOMIZER_MODE = { EDIT: "EDIT", VIEW: "VIEW" } as const;
export type CUSTOMIZER_MODE = keyof typeof CUSTOMIZER_MODE;
