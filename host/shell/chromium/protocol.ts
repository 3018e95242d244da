import type { Protocol } from "devtools-protocol";

export type { Protocol };

/** A target of the browser, spoken to in its debugging protocol. */
export interface DevtoolsSession {
  send<Method extends keyof Protocol.CommandParameters>(
    method: Method,
    params?: Protocol.CommandParameters[Method],
  ): Promise<Protocol.CommandReturnValues[Method]>;
  on<Event extends keyof Protocol.Events>(
    event: Event,
    listener: (params: Protocol.Events[Event]) => void,
  ): void;
}
