/** The project is a wall of cells with one exhibit in each, row after row. */
export const COLUMNS = 10;
export const ROWS = 8;
/** In millimetres. */
export const CELL = 200;
export const PANEL_WIDTH = 740;
/** In CSS pixels: the canvas of the whole wall, and the smaller one on which interactions are tried. */
export const WALL_SIZE = { width: 56 * COLUMNS, height: 56 * ROWS };
export const STAGE_SIZE = { width: 320, height: 320 };
export const SPLAT_COUNT = 48;
