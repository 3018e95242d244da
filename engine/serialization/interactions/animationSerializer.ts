/*
 * Splits an animation into a node record and a binary file, and joins the two again. The node
 * holds the settings and, for each animated object, its property paths; the keys go into one block
 * per channel, and plain indexes tie the parts together. Saving fills the list of ids and the list
 * of blocks while it walks the channels, so an index is the place where the entry was appended.
 * Loading goes the other way and also accepts keys that stand in the node itself.
 */
import { type BinaryData, bytesOf } from "../../core/files/binary";
import { Quaternion, Vector3 } from "../../core/math";
import { type InterpolationType, interpolationTypeToNumber } from "../../core/math/interpolation";
import { Animation } from "../../interactions/animation/animation";
import { Keyframe, type KeyframeValue } from "../../interactions/animation/keyframe";
import type { KeyframeSource } from "../../interactions/animation/keyframeChannel";
import type { AnimationPlaybackType } from "../../interactions/animation/playback";
import { Plugin } from "../../scene/plugin/plugin";
import { type Dependencies, getDependency, type NodeRecord } from "../nodeRecord";
import { ChannelBlock, readContainer, writeBlock, writeContainer } from "./animationBinary";

/**
 * A number, the components of a vector or quaternion, or null for a slope that isn't there.
 */
type InlineValue = number | readonly number[] | null;

/** A key as it was stored before animations had a binary file. */
interface InlineKeyframe {
  readonly time: number;
  /**
   * Null passes the type but not the load, which throws for a key without a value.
   */
  readonly value: InlineValue;
  readonly interpolationType?: InterpolationType;
  readonly tangentIn?: InlineValue;
  readonly tangentOut?: InlineValue;
}

interface StoredChannel {
  /** The property path. */
  readonly type: string;
  /** The index of a block in the binary file, counted over the whole animation. */
  readonly binaryDependencyIdx?: number;
  /**
   * If present, even as an empty list, these keys are used and the block index is ignored.
   */
  readonly keyframes?: readonly InlineKeyframe[];
}

interface StoredObject {
  /**
   * An index into the node's nodeDependencies.
   */
  readonly objectDependencyIdx: number;
  readonly channels: readonly StoredChannel[];
}

/**
 * All fields of its own are optional. What is missing falls back to the defaults of a new
 * Animation.
 */
export interface AnimationNode extends NodeRecord {
  readonly name?: string;
  readonly start?: number;
  readonly end?: number;
  readonly timelineScale?: number;
  readonly playbackType?: AnimationPlaybackType;
  readonly objectChannels?: readonly StoredObject[];
}

/** Writes and reads "animation" nodes. The saver names the binary file and lists it in the node. */
export class AnimationSerializer {
  /** With `objects`, the channels of all other objects are left out. */
  serialize(
    animation: Animation,
    objects?: Iterable<Plugin> | null,
  ): { node: AnimationNode; binaryDependency: Blob } {
    // serializeKeyframes appends to both arrays. The node keeps this very array as its
    // nodeDependencies, and the blocks have to be complete before writeContainer joins them.
    const nodeDependencies: string[] = [];
    const blocks: Uint8Array[] = [];
    const node: AnimationNode = {
      name: animation.getName(),
      start: animation.start,
      end: animation.end,
      timelineScale: animation.timelineScale,
      playbackType: animation.playbackType,
      objectChannels: this.serializeKeyframes(animation.channels, nodeDependencies, blocks, objects),
      nodeDependencies,
      binaryDependencies: [],
      referenceDependencies: [],
      instanceId: animation.getInstanceId(),
    };
    return { node, binaryDependency: new Blob([writeContainer(blocks)]) };
  }

  deserialize(
    databaseId: string,
    node: AnimationNode,
    nodeDependencies: Dependencies,
    [binary]: readonly (Exclude<BinaryData, Blob> | null | undefined)[],
    instanceId?: string | null,
  ): Animation {
    // A null name becomes undefined, so that the constructor's default name applies.
    const animation = new Animation(node.name ?? undefined, databaseId, instanceId);
    // A stored 0 counts here and for the end, in contrast to timelineScale below, where 0 is
    // replaced by 1.
    animation.start = node.start ?? animation.start;
    animation.end = node.end ?? animation.end;
    animation.timelineScale = node.timelineScale || 1;
    animation.playbackType = node.playbackType ?? animation.playbackType;

    // Without a file there are no blocks. That is fine for inline keys, while a channel that needs
    // a block throws.
    const blocks = binary ? readContainer(bytesOf(binary)) : [];
    const keyframes = this.deserializeKeyframes(node.objectChannels ?? [], nodeDependencies, blocks);
    for (const [plugin, channels] of keyframes) animation.addKeyframesForPlugin(plugin, channels);
    return animation;
  }

  /** Appends an id for each object and a block for each channel. */
  serializeKeyframes(
    keyframes: Animation["channels"],
    nodeDependencies: string[],
    blocks: Uint8Array[],
    objects?: Iterable<Plugin> | null,
  ): StoredObject[] {
    // Null or undefined means no filter and keeps all objects; an empty list becomes an empty set
    // and keeps none. A set is used as it is.
    const filter = objects && (objects instanceof Set ? objects : new Set(objects));
    // Filtering comes first, so an object that is left out adds neither an id nor a block. push
    // returns the new length, and one less is the index of the entry: with two channels on the
    // first object, the first channel of the second object gets block 2. Indexes go on from
    // whatever the lists already hold.
    return [...keyframes]
      .filter(([plugin]) => filter?.has(plugin) ?? true)
      .map(([plugin, channels]) => ({
        objectDependencyIdx: nodeDependencies.push(plugin.getDatabaseId()) - 1,
        channels: [...channels].map(([type, channel]) => ({
          type,
          binaryDependencyIdx: blocks.push(writeBlock(channel)) - 1,
        })),
      }));
  }

  /** Of two entries for one object or path, the later counts. */
  deserializeKeyframes(
    objectChannels: readonly StoredObject[],
    nodeDependencies: Dependencies,
    blocks: readonly Uint8Array[],
  ): Map<Plugin, Map<string, KeyframeSource>> {
    // A second entry for an object replaces the whole map of its paths; the two are not merged.
    const keyframes = new Map<Plugin, Map<string, KeyframeSource>>();
    for (const { objectDependencyIdx, channels } of objectChannels) {
      // Channels are read only once their object is found, so damaged keys of a missing object
      // cause a warning and no error.
      const plugin = getDependency<Plugin>(nodeDependencies, objectDependencyIdx, Plugin);
      if (plugin)
        keyframes.set(
          plugin,
          new Map(channels.map((channel) => [String(channel.type), readChannel(channel, blocks)])),
        );
      else console.warn("Serializer couldn't find animated object, skipping these keyframes");
    }
    return keyframes;
  }
}

function readChannel(
  { keyframes, binaryDependencyIdx }: StoredChannel,
  blocks: readonly Uint8Array[],
): KeyframeSource {
  if (keyframes) return keyframes.map(readInlineKeyframe);
  // A missing index becomes -1, which finds nothing, just like an index past the end. Both end in
  // the same error.
  const block = blocks[binaryDependencyIdx ?? -1];
  if (block === undefined) throw new Error("The animation's keyframes are missing");
  return new ChannelBlock(block);
}

function readInlineKeyframe(stored: InlineKeyframe): Keyframe {
  const value = readInlineValue(stored.value);
  // The test is for undefined, so the value 0 is accepted.
  if (value === undefined) throw new Error("Invalid value of keyframe");
  const { time, interpolationType, tangentIn, tangentOut } = stored;
  if (interpolationType) interpolationTypeToNumber(interpolationType); // throws for an unknown one
  return new Keyframe({
    time,
    value,
    interpolationType,
    tangentIn: readInlineValue(tangentIn),
    tangentOut: readInlineValue(tangentOut),
  });
}

function readInlineValue(stored: InlineValue | undefined): KeyframeValue | undefined {
  // Null and anything else that is neither a number nor an array count as missing.
  if (!Array.isArray(stored)) return typeof stored === "number" ? stored : undefined;
  // Three components make a vector and any other count a quaternion, so [0, 0, 1, 0] becomes
  // Quaternion(0, 0, 1, 0).
  return (stored.length === 3 ? new Vector3() : new Quaternion()).fromArray(stored);
}
