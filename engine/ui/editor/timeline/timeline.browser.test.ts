/*
 * Exercises the ruler and a row of keys in a real page, with real layout and mouse input. The
 * first test uses a track of its own; the others pass the shared `TrackController`, because rows
 * convert between times and pixels through it. It therefore has to be bound to the new ruler,
 * which `createPanel` does, and have its steps updated before keys are added.
 */
import { expect, test } from "vitest";
import { Container } from "../../framework/container";
import { createElement } from "../../framework/markup";
import { createStage, mouse, pointOf, recordReports, saveScreenshot } from "../../testing/testStage";
import { KeyframeRow } from "./keyframeRow";
import { getRowInfo } from "./rowInfo";
import sheet from "./timeline.css?inline";
import type { TimelineStep } from "./timelineStep";
import { Track, TrackController } from "./trackController";

const SIDEBAR = 214;

/** The least that an owner panel has: a sidebar, the ruler, and a row. */
async function createPanel(track: Track, width = 900) {
  const stage = await createStage(width, 120);
  const ruler = new Container<TimelineStep>();
  // The second argument rounds times to a tenth of a second, which lets the drag below expect an
  // exact time.
  const row = new KeyframeRow({ databaseId: "lo:abc&ch:2" }, (time) => Math.round(time * 10) / 10);
  const sidebar = createElement("div", "animationPanel_timeline-sidebar animTargetList");
  const area = createElement("div", "", ruler, row);
  sidebar.style.width = `${SIDEBAR}px`;
  area.style.cssText = `position: absolute; left: ${SIDEBAR - 32}px; right: 0; top: 20px; overflow: hidden`;
  ruler.element().style.cssText = "display: flex; margin-bottom: 12px";
  stage.style.background = "white";
  stage.append(createElement("style", "", sheet), sidebar, area);
  track.init(ruler);
  // The first id becomes the icon's database id, and all ids together share that icon.
  const add = (time: number, ...ids: string[]) =>
    row.addKeyframe({ uuid: ids[0], uuids: new Set(ids), time });
  // Describes each icon as its key ids and its time, such as "a,b@1", in the order in which the
  // icons were added.
  const icons = () =>
    row.getItems().map((icon) => `${[...row.getKeyframeUuids(icon)]}@${icon.getAttribute("data-time")}`);
  return { ruler, row, add, icons };
}

test("the ruler covers the window, zooms, grows, and maps times to pixels and back", async () => {
  const track = new Track();
  const { ruler } = await createPanel(track, 1920);
  const labels = () => ruler.getItems().map((tick) => tick.element().textContent);
  expect(labels()).toHaveLength(44);
  expect(labels().slice(0, 4)).toEqual(["0s", "0.5s", "1s", "1.5s"]);

  track.updateSteps();
  // A negative number of digits widens the tolerance: 10 ** 0.1 / 2 allows about 0.63 pixels
  // around 181.6.
  expect(track.getPositionByTime(2)).toBeCloseTo(4.5 * 41.8 - 6.5, -0.1);
  // The first gap is wider than the others.
  for (const time of [0.45, 3.2])
    expect(track.getTimeByPosition(track.getPositionByTime(time))).toBeCloseTo(time);
  expect(Number.parseFloat(ruler.getItems()[3].getSteps().style.width)).toBeCloseTo((0.8 * 41.8) / 16, 0.9);
  // Times and positions before the start are held at 0, and positions past the end at the last
  // tick's value.
  expect([track.getPositionByTime(-1), track.getTimeByPosition(-5)]).toEqual([0, 0]);
  const last = ruler.getLastItem()?.getValue();
  expect([0, 500].map((beyond) => track.getTimeByPosition(track.getLastPosition() + beyond))).toEqual([
    last,
    last,
  ]);
  track.setScrollPos(300, 100);
  expect(track.getScrollPos()).toBe(0);

  // The seventh label is 0.3s, so labels are now 0.05 seconds apart instead of 0.5.
  track.setExponent(-1);
  expect([labels()[6], track.step]).toEqual(["0.3s", 0.01]);
  track.updateStepsIfNeeded(5);
  expect(ruler.getLastItem()?.getValue()).toBeGreaterThan(5);
  track.setExponent(1);
  track.updateSteps();
  track.getPositionByTime(100);
  expect(ruler.size()).toBeLessThan(50);
});

test("keys split from and merge into icons, and wait while their row is hidden", async () => {
  const { row, add, icons } = await createPanel(TrackController);
  TrackController.updateSteps();
  add(1, "a", "b");
  add(3, "c");
  // "a" is at 1 already, so setting that time must not split it from "b".
  row.setKeyframeTime("a", 1);
  expect(icons()).toEqual(["a,b@1", "c@3"]);
  row.setKeyframeTime("a", 2);
  expect(icons()).toEqual(["b@1", "c@3", "a@2"]);
  // "b" is alone in its icon, yet it doesn't just move: "c" stands at 3, so "b" joins that icon
  // and its own goes.
  row.setKeyframeTime("b", 3);
  expect(icons()).toEqual(["c,b@3", "a@2"]);

  row.setVisible(false);
  add(4, "d");
  // Only the stored time changes from 4 to 5, as "d" has no icon while the row is hidden.
  row.setKeyframeTime("d", 5);
  expect(icons()).toHaveLength(2);
  // Showing the row isn't enough for this: `setItemsVisible` is what turns waiting keys into
  // icons.
  row.setVisible(true).setItemsVisible(true);
  expect(icons().at(-1)).toBe("d@5");
  const edge = row.element().querySelector<HTMLElement>(".timeline_edge.edge");
  // The earliest icon is now at 2 and the latest at 5. The bar starts 6 pixels further right, at
  // the middle of the first icon.
  const [start, end] = [2, 5].map((time) => TrackController.getPositionByTime(time));
  expect(Number.parseFloat(edge?.style.left ?? "")).toBeCloseTo(start + 6);
  expect(Number.parseFloat(edge?.style.width ?? "")).toBeCloseTo(end - start);
  await saveScreenshot("timeline");

  // The click empties the row before the callback adds "e". The edge bar must survive that
  // clearing.
  row.clear().addKeyframeExpander(() => add(1, "e"));
  await mouse.click(row.getItems()[0]);
  expect([icons(), edge?.isConnected]).toEqual([["e@1"], true]);
});

test("a row reports clicks and drags to its owner", async () => {
  const { row, add } = await createPanel(TrackController);
  TrackController.updateSteps();
  add(1, "a", "b");
  const [icon] = row.getItems();
  const reports = recordReports(row);
  await mouse.click(icon);
  // One click on a shared icon selects both of its keys.
  expect(reports()).toEqual([
    ["hover", { rowId: "lo:abc&ch:2", value: true }],
    ["selected", { selection: new Set(["a", "b"]), objectId: "abc", clear: true, add: true }],
  ]);

  row.setActiveItems(["a"]);
  // Has to come before the drag, as it records the times from which the distance is measured.
  row.createStartPositionOfSelection();
  const from = pointOf(icon);
  await mouse.down(from);
  // Half a second takes 41.8 pixels, so 2 * 83.6 pixels stand for two seconds and lead from 1 to
  // 3.
  await mouse.move({ x: from.x - 6 + 2 * 83.6, y: from.y });
  await mouse.up();
  const moved = expect.objectContaining({
    uuid: "a",
    time: 3,
    timeDistance: expect.closeTo(2, 1),
    isSelected: true,
  });
  expect(reports()).toEqual([
    ["start_change", ""],
    ["change", moved],
    ["submit", moved],
  ]);
  // The later "lo" wins, and the part after a second colon is ignored.
  expect(getRowInfo("lo:abc&ch:2&lo:def:x")).toEqual({ lo: "def", ch: "2" });
});

test("the owner moves the selected keys together, and removes one by its position", async () => {
  const { row, add, icons } = await createPanel(TrackController);
  TrackController.updateSteps();
  // The index serves as the time, so "a", "b" and "c" stand at 0, 1 and 2.
  for (const [time, id] of ["a", "b", "c"].entries()) add(time, id);
  row.setActiveItems(["a", "c"]);
  row.createStartPositionOfSelection();
  // Only "a" and "c" are selected, so they go to 0.5 and 2.5 while "b" stays at 1.
  row.moveSelectedIcons(0.5);
  const times = () => row.getItems().map((icon) => Math.round(row.getKeyframeInfo(icon).time * 10) / 10);
  expect(times()).toEqual([0.5, 1, 2.5]);
  // The key is named by its left offset in pixels, here that of "b".
  row.removeKeyfarme(Number.parseFloat(row.getItems()[1].style.left));
  expect(icons().map(([id]) => id)).toEqual(["a", "c"]);
});
