/*
 * Stacks mixins on WidgetSettings and exports the resulting classes. The innermost call is applied
 * first, and CssMixin comes last in each export.
 */
import { BackgroundMixin } from "./mixins/backgroundMixin";
import { BorderMixin } from "./mixins/borderMixin";
import { CssMixin } from "./mixins/cssMixin";
import { EffectsMixin } from "./mixins/effectsMixin";
import { FontsMixin } from "./mixins/fontsMixin";
import { LayoutMixin } from "./mixins/layoutMixin";
import { WidgetSettings } from "./widgetSettings";

// The sets of style groups that the kinds of elements are made of.

const Layout = LayoutMixin(WidgetSettings);
/**
 * Shared by two of the exports below, which thus extend the very same class.
 */
const BorderBgLayout = BorderMixin(BackgroundMixin(Layout));

export const CssLayout = CssMixin(Layout);
export const CssFontLayout = CssMixin(FontsMixin(Layout));
export const CssBorderLayout = CssMixin(BorderMixin(Layout));
export const CssBgLayout = CssMixin(BackgroundMixin(Layout));
export const CssBorderBgLayout = CssMixin(BorderBgLayout);
/**
 * Can't start from BorderBgLayout, because here the fonts lie beneath the background and the
 * border.
 */
export const CssBorderBgFontLayout = CssMixin(BorderMixin(BackgroundMixin(FontsMixin(Layout))));
export const CssEffectBorderBgLayout = CssMixin(EffectsMixin(BorderBgLayout));
