/*
 * Turns a sound into a node record with one audio blob, and makes the sound again from them.
 * Saving names the blob by the sound's database id and logs its size with the tracker. Loading
 * gives the node's binary ids, the loaded binaries and `audioIdx` to the helper, whose result, a
 * sound or null, is returned as it is.
 */
import type { Sound } from "../../textures/sound";
import { DataDeserializerHelper } from "../data/dataDeserializerHelper";
import type { FileStatisticsTracker } from "../data/fileStatisticsTracker";
import type { NodeRecord } from "../nodeRecord";
import type { NodeSource, SerializedObject } from "../serializer";

export interface SoundNode extends NodeRecord {
  readonly name: string;
  readonly audioIdx: number;
}

export class SoundSerializer {
  /** The audio is written with every save. */
  serializer(tracker: FileStatisticsTracker, sound: Sound): SerializedObject<SoundNode> {
    const [id, blob] = [sound.getDatabaseId(), sound.getAudioBlob()];
    tracker.sounds.push([id, blob.size]);
    // The id in the node and the blob beside it are matched by place, and `audioIdx` 0 points at
    // that first place.
    return {
      node: {
        name: sound.getName(),
        audioIdx: 0,
        nodeDependencies: [],
        referenceDependencies: [],
        binaryDependencies: [id],
        instanceId: sound.getInstanceId(),
      },
      binaryDependencies: [Promise.resolve(blob)],
    };
  }

  /** Returns null for a node without audio. */
  deserialize(source: NodeSource<SoundNode>): Sound | null {
    const {
      id,
      node,
      instanceId,
      binaryDependencies = [],
      dataDeserializerHelper = new DataDeserializerHelper(),
    } = source;
    const identity = { id, name: node.name, instanceId };
    return dataDeserializerHelper.deserializeSound(
      identity,
      node.binaryDependencies,
      binaryDependencies,
      node.audioIdx,
    );
  }
}
