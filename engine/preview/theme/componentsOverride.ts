/*
 * Turns a theme into CSS text, one string for each kind of control. DashboardVuzThemeProvider
 * takes `baseline` out and puts it first, then the plain control styles, then the other strings
 * joined inside `.dashboard-theme { }`, and the screens' styles last. That order matters: between
 * rules of equal specificity the later one wins. Colors are written into the text as values, so a
 * change of mode needs the strings built anew.
 */
import { type DashboardTheme, DashboardVuzThemeVariables, isDark } from "./dashboardTheme";

/**
 * Uses CSS relative color syntax, so the browser splits the color into its channels and any CSS
 * color will do: "#fff" with 0.5 gives `rgb(from #fff r g b / 0.5)`.
 */
const alpha = (color: string, opacity: number) => `rgb(from ${color} r g b / ${opacity})`;

/**
 * These rules stand outside the theme's element, so they reach whatever shares the style's
 * document or shadow root. In a shadow root the selectors for html and body match nothing, while
 * `*` still applies there. The reset by `*` has no specificity, so any class or element rule
 * overrides it. Shadows and spacings go in as they are and have to be complete CSS values.
 */
function baseline({ palette: { primary }, shadows, spacing }: DashboardTheme): string {
  return `
    * { box-sizing: border-box; margin: 0; padding: 0; scroll-behavior: smooth; }
    html, body, #root { width: 100%; height: 100%; }
    html { -webkit-overflow-scrolling: touch; -webkit-font-smoothing: antialiased; -moz-osx-font-smoothing: grayscale; }
    a { color: ${primary.main}; text-decoration: none; }
    input[type="number"] { appearance: textfield; }
    input::-webkit-inner-spin-button, input::-webkit-outer-spin-button { appearance: none; }
    .chart-tooltip { border: 0; border-radius: 8px; box-shadow: ${shadows[2]}; }
    .chart-x-axis-tooltip { display: none; }
    .page-progress { position: fixed; z-index: 9999; background: ${primary.main}; }
    .page-progress .end-marker { box-shadow: none; }
    .h-full { height: 100%; }
    .p-3 { padding: ${spacing(3)}; }
    .pt-2 { padding-top: ${spacing(2)}; }
    .pb-0 { padding-bottom: 0; }
    .pb-4 { padding-bottom: ${spacing(4)}; }
    .py-10 { padding-block: ${spacing(10)}; }
    .py-12 { padding-block: ${spacing(12)}; }`;
}

/** Each color sets `--main` and `--hover`, which the variants read. */
function button(theme: DashboardTheme): string {
  const { primary, secondary, error, success, warning, grey, text, common } = theme.palette;
  // The grey shades are picked by mode. A contained secondary button goes from grey 100 to 200 on
  // hover in light mode, and from 700 to 600 in dark mode.
  const dark = isDark(theme);
  // The order of the variants counts. `.contained.secondary` and `.contained:hover` have equal
  // specificity, so the hover rule has to come later to change the background. The doubled `&&` in
  // the last block counts the parent selector twice, which lifts the disabled look above the
  // variants. With a single `&`, the text color of `.contained.secondary` and the border of
  // `.outlined.secondary` would win. That block also matches aria-disabled, which the share dialog
  // uses for buttons that must keep the focus.
  return `.button {
    overflow: hidden; border-radius: 10px; box-shadow: none; color: var(--main);
    font-weight: 600; text-overflow: ellipsis; text-transform: none; white-space: nowrap;

    &.small { height: 30px; }
    &.large { height: 48px; }

    &.primary { --main: ${primary.main}; --hover: ${primary[600]}; }
    &.error { --main: ${error.main}; --hover: ${error[600]}; }
    &.success { --main: ${success.main}; --hover: ${success[700]}; }
    &.warning { --main: ${warning.main}; --hover: ${warning[500]}; }
    &.secondary { --main: ${secondary.main}; --hover: ${grey[dark ? 600 : 200]}; transition: none; }
    &.inherit { --main: ${text.primary}; --hover: ${alpha(text.primary, 0.9)}; }

    &.contained { background: var(--main); color: ${common.white}; }
    &.contained.secondary { background: ${grey[dark ? 700 : 100]}; color: ${text.primary}; }
    &.contained.inherit { color: ${dark ? common.black : common.white}; }
    &.contained:hover { background: var(--hover); }
    &.contained-pale.primary { background: ${alpha(primary.main, 0.1)}; }
    &.contained-dark.primary { background: ${grey[800]}; color: ${common.white}; }
    &.contained-dark.primary:hover { background: ${theme.palette.contained_dark_hover}; }
    &.outlined.secondary { border-color: ${grey[dark ? 700 : 200]}; }
    &.text.secondary { color: ${grey[600]}; }

    &&:is(:disabled, [aria-disabled="true"]) {
      border-color: var(--line); color: ${grey[400]}; cursor: default;
      &.contained { background: ${grey[dark ? 600 : 200]}; }
    }
  }`;
}

/**
 * The dashboard's look, as CSS for each kind of control, laid over the plain look of `theme.css`.
 * `baseline` is for the whole page; the others are nested in the theme's element.
 */
export function componentsOverride(theme: DashboardTheme) {
  const { primary, error, success, warning, grey, text, common } = theme.palette;
  const dark = isDark(theme);
  // The provider joins the values and drops the keys, so apart from `baseline` a key only labels
  // its rule. `:where()` adds no specificity, so the button font and the table cell rules weigh no
  // more than the enclosing theme class and give way to more specific rules. The checkbox rule
  // depends on the markup of Checkbox, where the icon directly follows the input. The paper radius
  // appends "px", so gridGap has to be a bare number.
  return {
    baseline: baseline(theme),
    buttonBase: `:where(button) { font-family: ${theme.typography.fontFamily}; }`,
    button: button(theme),
    iconButton: `.button.icon.secondary { color: ${grey[400]}; &:enabled:hover { color: ${primary.main}; } }`,
    badge: `.badge {
      &.error { background: ${error.main}; color: ${common.white}; }
      &.success { background: ${success.main}; color: ${common.white}; }
      &.warning { background: ${warning.main}; color: ${common.white}; }
      &.secondary { background: ${grey[300]}; color: ${grey[900]}; }
      &.dot { width: 10px; min-width: 0; height: 10px; padding: 0; border-radius: 50%; }
    }`,
    backdrop: `dialog:not(.invisible-backdrop)::backdrop {
      background: ${alpha(grey[900], 0.5)};
      background: linear-gradient(90deg, ${alpha(grey[600], 0.8)}, ${alpha(grey[700], 0.4)});
    }`,
    textField: ".text-field:not(.medium) { min-height: 40px; }",
    tableCell: `:where(td, th) { padding: 0; border: 0; color: ${grey[dark ? 200 : 500]}; }`,
    checkbox: `.checkbox.secondary :checked + svg { color: ${grey[700]}; }`,
    svgIcon: "svg .secondary { opacity: 0.4; }",
    link: ".link { font-size: 14px; font-weight: 500; text-decoration: none; }",
    tooltip: `.tooltip { border-radius: 8px; &, .arrow { background: ${dark ? grey[700] : text.primary}; } }`,
    slider: `.slider {
      .value-label { border-radius: 8px; }
      .mark-label { color: ${grey[500]}; font-size: 12px; font-weight: 500; }
    }`,
    stepIcon: `.step-icon { color: ${grey[400]}; }`,
    stepConnector: `.step-connector { border-color: ${grey[300]}; }`,
    linearProgress: `progress { flex: 1; height: 6px; border-radius: 16px; background: ${grey[dark ? 700 : 200]}; }`,
    paper: `.paper { border-radius: ${DashboardVuzThemeVariables.gridGap}px; background-image: none; }`,
    card: `.card {
      border-radius: 16px; background-image: none;
      box-shadow: 0 5px 22px rgb(0 0 0 / 0.04), 0 0 0 0.5px rgb(0 0 0 / 0.03);
    }`,
    popover: `[popover] { border-radius: 12px; box-shadow: ${theme.shadows[2]}; }`,
    snackbarContent: `.snackbar { border-radius: 16px; background: ${grey[800]}; color: ${common.white}; }`,
  };
}
