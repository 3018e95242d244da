import type { ChangeRecord } from "../../core/model/changeRecord";
import { LibraryObject } from "../../core/model/libraryObject";
import { Signal } from "../../core/signal";
import { type Recorder, runEdit, type UndoRedo } from "../../core/undoRedo";
import { mapValues } from "../../core/values/mapValues";
import { OrderedMap } from "../../core/values/orderedMap";
import type { Expression } from "../../expressions/expression";
import type { ExportObjectData } from "../../scene/plugin/exportObjectData";
import type { Plugin } from "../../scene/plugin/plugin";
import { type BaseValueSource, buildGltfAnimation, type GltfAnimation } from "./animationExport";
import { Keyframe, type KeyframeFields, type KeyframeValue } from "./keyframe";
import { KeyframeChannel, type KeyframeChannelChange, type KeyframeSource } from "./keyframeChannel";
import { invertKeyframes, mergeKeyframes } from "./keyframeEdits";
import { flattenKeyframesMap, type KeyframesMap } from "./keyframesMap";
import { AnimationPlaybackType, getPlaybackDirection } from "./playback";

export const AnimationChangeType = {
  /** Reported by change tracking, as is `REMOVE`; never emitted by the animation. */
  ADD: "ADD",
  REMOVE: "REMOVE",
  NAME: "NAME",
  /** The timeline scale. */
  DEFAULT: "DEFAULT",
  CHANNEL_KEYFRAME: "CHANNEL_KEYFRAME",
  LOOP_TYPE: "LOOP_TYPE",
  START: "START",
  END: "END",
  INVERT: "INVERT",
} as const;
export type AnimationChangeType = (typeof AnimationChangeType)[keyof typeof AnimationChangeType];

export type AnimationChange = ChangeRecord<Animation, AnimationChangeType>;

/** The channels of one object by property path, which is a state-field key. */
export type ChannelMap = OrderedMap<string, KeyframeChannel>;

export interface KeyframeEdit extends KeyframeFields {
  readonly plugin: Plugin;
  readonly path: string;
  readonly time: number;
}

/** Keyframe channels for the properties of scene objects. Times are in seconds; the player is `AnimationLibrary`. */
export class Animation extends LibraryObject<AnimationChange> {
  readonly derivationKeys: readonly string[] = [];
  /** Emits the new edited time. */
  readonly sigChangeTime = new Signal<number>();

  private pStart = 0;
  private pEnd = 4;
  private pTimelineScale = 1;
  private pPlaybackType: AnimationPlaybackType = AnimationPlaybackType.Single;
  private pSpeed = 1;
  private pEditedTime = 0;
  private readonly pChannels = new OrderedMap<Plugin, ChannelMap>();

  constructor(
    private pName = "Animation 1",
    databaseId?: string | null,
    instanceId?: string | null,
  ) {
    super(databaseId, instanceId);
  }

  // Properties

  getName(): string {
    return this.pName;
  }

  setName(name: string): void {
    if (name === this.pName) return;
    this.pName = name;
    this.emit(AnimationChangeType.NAME);
  }

  get start(): number {
    return this.pStart;
  }

  set start(start: number) {
    if (start === this.pStart) return;
    this.pStart = start;
    this.emit(AnimationChangeType.START);
  }

  get end(): number {
    return this.pEnd;
  }

  set end(end: number) {
    if (end === this.pEnd) return;
    this.pEnd = end;
    this.emit(AnimationChangeType.END);
  }

  getDuration(): number {
    return Math.abs(this.pEnd - this.pStart);
  }

  /** The zoom of the editor's timeline; it doesn't affect playing. */
  get timelineScale(): number {
    return this.pTimelineScale;
  }

  set timelineScale(scale: number) {
    if (scale === this.pTimelineScale) return;
    this.pTimelineScale = scale;
    this.emit(AnimationChangeType.DEFAULT);
  }

  get playbackType(): AnimationPlaybackType {
    return this.pPlaybackType;
  }

  set playbackType(type: AnimationPlaybackType) {
    if (type === this.pPlaybackType) return;
    this.pPlaybackType = type;
    this.speed = 1;
    this.emit(AnimationChangeType.LOOP_TYPE);
  }

  /** The direction of playing. Only ping-pong animations keep the value they are given. */
  get speed(): number {
    return this.pSpeed;
  }

  set speed(speed: number) {
    this.pSpeed = getPlaybackDirection(speed, this.pPlaybackType);
  }

  /** The playhead. */
  get editedTime(): number {
    return this.pEditedTime;
  }

  set editedTime(time: number) {
    if (time === this.pEditedTime) return;
    this.pEditedTime = time;
    this.sigChangeTime.emit(time);
  }

  /** Formulas in keys are evaluated on every read, so there is none to keep up to date. */
  getExpressions(): Expression[] {
    return [];
  }

  deriveValueForExpression(_key: string): never {
    throw new Error("Method not implemented.");
  }

  // Reading

  /** The live channels, in the order in which they are stored and exported. */
  get channels(): ReadonlyMap<Plugin, ReadonlyMap<string, KeyframeChannel>> {
    return this.pChannels;
  }

  isEmpty(): boolean {
    return this.pChannels.size === 0;
  }

  contains(plugin: Plugin): boolean {
    return this.pChannels.has(plugin);
  }

  hasChannel(plugin: Plugin, path: string): boolean {
    return this.pChannels.get(plugin)?.has(path) ?? false;
  }

  getAllAnimatedPlugins(): Plugin[] {
    return [...this.pChannels.keys()];
  }

  getNextPluginInMap(plugin: Plugin): Plugin | null {
    return this.pChannels.getNext(plugin);
  }

  getKeyframes(): KeyframesMap {
    return mapValues(this.pChannels, listKeyframes);
  }

  getChannelsByPlugin(plugin: Plugin): Map<string, Keyframe[]> {
    return listKeyframes(this.pChannels.get(plugin) ?? new OrderedMap());
  }

  getValues(time = this.pEditedTime): Map<Plugin, Map<string, KeyframeValue>> {
    return mapValues(this.pChannels, (channels) => {
      const values = new Map<string, KeyframeValue>();
      for (const [path, channel] of channels) {
        const value = channel.getValue(time);
        if (value !== null) values.set(path, value);
      }
      return values;
    });
  }

  /** What exporters write for their records; null when the animation moves none of them. */
  getExportData(getBaseValue: BaseValueSource, records: readonly ExportObjectData[]): GltfAnimation | null {
    return buildGltfAnimation(this, getBaseValue, records);
  }

  // Editing keys

  /** Changes the key at exactly that time, or adds one. A newly animated object goes first unless `before` is given. */
  setKeyframe(undoredo: Recorder, edit: KeyframeEdit, before?: Plugin | null): Keyframe {
    const { plugin, path, time } = edit;
    const channels = this.pChannels.get(plugin) ?? new OrderedMap<string, KeyframeChannel>();
    if (!this.contains(plugin)) {
      const next = before ?? this.pChannels.getFirst();
      runEdit(
        undoredo,
        () => this.atomicAddPlugin(plugin, channels, next),
        () => this.pChannels.delete(plugin),
      );
    }
    const channel = channels.get(path) ?? this.addAndBindChannel(undoredo, channels, path);
    const key = channel.getKeyframeByTime(time);
    if (key === null) return channel.addKeyframe(undoredo, new Keyframe(edit));
    const former = key.getFields();
    const restoreTangents = channel.rememberTangents(time);
    runEdit(
      undoredo,
      () => key.set(edit),
      () => {
        key.set(former);
        restoreTangents();
      },
    );
    return key;
  }

  /** Also removes the channels and objects that this leaves empty. */
  deleteKeyframes(undoredo: Recorder, predicate: (key: Keyframe) => boolean): void {
    for (const channels of this.pChannels.values()) {
      for (const channel of channels.values()) {
        for (const key of channel.getKeyframes()) if (predicate(key)) channel.deleteKeyframe(undoredo, key);
      }
      for (const [path, channel] of [...channels]) {
        if (!channel.isEmpty()) continue;
        const next = channels.getNext(path);
        runEdit(
          undoredo,
          () => channels.delete(path),
          () => channels.insert(path, channel, next),
        );
      }
    }
    for (const [plugin, channels] of [...this.pChannels]) {
      if (channels.size > 0) continue;
      const next = this.getNextPluginInMap(plugin);
      runEdit(
        undoredo,
        () => this.pChannels.delete(plugin),
        () => this.atomicAddPlugin(plugin, channels, next),
      );
    }
  }

  deleteKeyframesByIds(undoredo: Recorder, ids: ReadonlySet<string>): void {
    this.deleteKeyframes(undoredo, ({ uuid }) => ids.has(uuid));
  }

  /** Deletes the keys that the moved ones have landed on and returns their ids. */
  mergeKeyframes(undoredo: Recorder, movedKeys: Iterable<Keyframe>): Set<string> {
    return mergeKeyframes(this, undoredo, movedKeys);
  }

  /** Mirrors every key in time. */
  invertKeyframes(undoredo: UndoRedo): void {
    invertKeyframes(this, undoredo, () => this.emit(AnimationChangeType.INVERT));
  }

  clearKeyframes(): this {
    if (this.isEmpty()) return this;
    this.pChannels.clear();
    this.emit(AnimationChangeType.CHANNEL_KEYFRAME);
    return this;
  }

  // Editing objects

  /** Takes the keys as they are. Does nothing for an object that is animated already. */
  addKeyframesForPlugin(
    plugin: Plugin,
    keyframes: ReadonlyMap<string, KeyframeSource>,
    before?: Plugin | null,
  ): void {
    if (this.contains(plugin)) return;
    const channels: ChannelMap = new OrderedMap();
    for (const [path, keys] of keyframes)
      if (keys.length > 0) this.addAndBindChannel(null, channels, path, keys);
    if (channels.size > 0) this.atomicAddPlugin(plugin, channels, before);
    this.emit(AnimationChangeType.CHANNEL_KEYFRAME);
  }

  removeKeyframesForPlugin(plugin: Plugin): void {
    const channels = this.pChannels.get(plugin);
    if (channels === undefined) return;
    for (const channel of channels.values()) channel.sigChange.disconnectAll();
    this.pChannels.delete(plugin);
    this.emit(AnimationChangeType.CHANNEL_KEYFRAME);
  }

  removePluginFromAnimation(plugin: Plugin, undoredo: Recorder = null): void {
    const channels = this.pChannels.get(plugin);
    if (channels === undefined) return;
    const next = this.getNextPluginInMap(plugin);
    // The same channels come back, since earlier steps of the history refer to them.
    const restore = () => {
      for (const channel of channels.values()) channel.sigChange.connect(this.onChannelChange, this);
      this.atomicAddPlugin(plugin, channels, next);
      this.emit(AnimationChangeType.CHANNEL_KEYFRAME);
    };
    runEdit(undoredo, () => this.removeKeyframesForPlugin(plugin), restore);
  }

  /** The new object takes over the channels and the place of the old one, unless it is animated already. */
  changeKeyframesForPlugin(oldPlugin: Plugin, newPlugin: Plugin): void {
    const channels = this.pChannels.get(oldPlugin);
    if (channels === undefined || this.contains(newPlugin)) return;
    this.atomicAddPlugin(newPlugin, channels, oldPlugin);
    this.pChannels.delete(oldPlugin);
    this.emit(AnimationChangeType.CHANNEL_KEYFRAME);
  }

  /** Appends the object unless `before` is animated. */
  atomicAddPlugin(plugin: Plugin, channels: ChannelMap, before?: Plugin | null): void {
    this.pChannels.insert(plugin, channels, before);
  }

  addAndBindChannel(
    undoredo: Recorder,
    channels: ChannelMap,
    path: string,
    keys?: KeyframeSource,
  ): KeyframeChannel {
    const channel = new KeyframeChannel(keys);
    channel.sigChange.connect(this.onChannelChange, this);
    runEdit(
      undoredo,
      () => channels.set(path, channel),
      () => channels.delete(path),
    );
    return channel;
  }

  // Copying

  clone(emptyUuids = false): Animation {
    const clone = new Animation();
    clone.copy(this, emptyUuids);
    return clone;
  }

  /** Adds the source's keys to those present; smooth keys get new tangents. Exports need no key ids. */
  copy(source: Animation, emptyUuids = false): void {
    this.pName = source.pName;
    this.pPlaybackType = source.pPlaybackType;
    this.pStart = source.pStart;
    this.pEnd = source.pEnd;
    let before: Plugin | undefined;
    for (const record of flattenKeyframesMap(source.getKeyframes()).reverse()) {
      this.setKeyframe(null, emptyUuids ? { ...record, uuid: "" } : record, before);
      before = record.plugin;
    }
  }

  private onChannelChange(change: KeyframeChannelChange): void {
    this.emit(AnimationChangeType.CHANNEL_KEYFRAME, change);
  }

  private emit(type: AnimationChangeType, data?: unknown): void {
    this.signal?.emit({ self: this, type, data });
  }
}

function listKeyframes(channels: ChannelMap): Map<string, Keyframe[]> {
  return mapValues(channels, (channel) => channel.getKeyframes());
}
