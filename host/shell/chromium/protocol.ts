/*
 * Types DevTools commands and events by their names, so that a wrong method, parameter or event
 * field fails at compile time.
 */
import type { Protocol } from "devtools-protocol";
import type { ProtocolMapping } from "devtools-protocol/types/protocol-mapping";

export type { Protocol };

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;

/** A DevTools protocol session with one browser target. */
export interface DevtoolsSession {
  /**
   * A rest parameter, so that commands without parameters can be sent with the method name alone.
   */
  send<Method extends keyof Commands>(
    method: Method,
    ...params: Commands[Method]["paramsType"]
  ): Promise<Commands[Method]["returnType"]>;
  on<Event extends keyof Events>(event: Event, listener: (params: Events[Event][0]) => void): void;
}
