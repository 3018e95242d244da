/*
 * Converts a project's sharing options between the API's camel-case form and the older, mostly
 * snake-case ShareView, in both directions. The two functions mirror each other by hand, so a new
 * option needs a line in each.
 */
import type { ApiView } from "./apiRecords";

/**
 * Drops false, 0, empty text and null as well as undefined, at the top level only. A button with
 * padding 0 therefore comes out without `padding`.
 */
const withoutFalsy = <T extends object>(record: T): Partial<T> =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value)) as Partial<T>;

/** How a project is shared, in the snake-case form that the viewer and the share screens read. */
export type ShareView = ReturnType<typeof resourceViewToOldView>;

export function resourceViewToOldView(view: ApiView, id: string) {
  // Defaults in a destructuring apply to undefined but not to null. Removing falsy members first
  // lets a null `ar` or `globalSettings` fall back to an empty object too, where reading its
  // members would otherwise throw.
  const { ar = {}, globalSettings: settings = {} } = withoutFalsy(view);
  const { button } = ar;
  return {
    uuid: id,
    access: view.access,
    ar: {
      enabled: ar.enabled,
      enabled_visible: ar.enabledVisible,
      language: ar.language,
      layout: { link: ar.layout?.link, text: ar.layout?.text },
      scaling: ar.scaling,
      sceneScale: ar.sceneScale,
      placement: ar.placement,
      ...(button && {
        button: withoutFalsy({
          enable_xr: button.enableXr,
          alignment: button.alignment,
          padding: button.padding,
          width: button.width,
          image: button.image,
        }),
      }),
    },
    restricted: view.restricted,
    header_controls: view.headerControls,
    global_settings: {
      pan: settings.pan,
      zoom: settings.zoom,
      rotate: settings.rotate,
      autoplay: settings.autoplay,
      interaction_prompt: settings.interactionPrompt,
      gesture_prompt: settings.gesturePrompt,
      cover_image: settings.coverImage,
    },
    direct_to_ar_mode: view.directToArMode,
    white_labeled_url: view.whiteLabeledUrl,
    show_watermark: view.showWatermark,
  };
}

/**
 * Only the renamed members are taken out, and the rest of `ar`, the button and the global settings
 * is spread through. A new member whose name differs between the forms must be taken out here as
 * well, or its old name reaches the API.
 */
export function oldViewToResourceView(view: Omit<ShareView, "uuid">): ApiView {
  const { enabled_visible, button, ...ar } = view.ar;
  const { enable_xr, ...buttonLayout } = button ?? {};
  const { interaction_prompt, gesture_prompt, cover_image, ...controls } = view.global_settings;
  return {
    access: view.access,
    ar: {
      ...ar,
      enabledVisible: enabled_visible,
      ...(button && { button: { enableXr: enable_xr, ...buttonLayout } }),
    },
    restricted: view.restricted,
    headerControls: view.header_controls,
    globalSettings: {
      ...controls,
      interactionPrompt: interaction_prompt,
      gesturePrompt: gesture_prompt,
      coverImage: cover_image,
    },
    directToArMode: view.direct_to_ar_mode,
    whiteLabeledUrl: view.white_labeled_url,
    showWatermark: view.show_watermark,
  };
}
