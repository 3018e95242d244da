// The panels of the full editor, in the order it lists them. Their keys are in `ui/editor/vocabulary/settingsPanelKeys.ts`.

import { ADVANCED_UI_TYPE, EffectUiType } from "../../ui/editor/vocabulary/settingsPanelKeys";
import { userInterfaceObjects as UI } from "../../ui/model/vocabulary";

export const EFFECT_UI_TYPE_LIST = Object.values(EffectUiType);
export const ADVANCED_UI_TYPE_LIST = Object.values(ADVANCED_UI_TYPE);
export const UI_ELEMENT_LIST = [
  UI.IMAGE,
  UI.TEXT,
  UI.BUTTON,
  UI.DIVIDER,
  UI.CONTAINER,
  UI.OBJECT_SWITCHER_DATA,
  UI.MATERIAL_SWITCHER_DATA,
  UI.SLIDER,
  UI.INPUT_FIELD,
  UI.EMBED,
  UI.COLOR_PANEL,
] as const;
