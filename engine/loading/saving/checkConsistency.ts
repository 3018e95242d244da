/*
 * Checks the nodes of a save against each other before they are used as a project. Each node's
 * dependencies are checked as it is reached, while duplicate ids are gathered and reported
 * together at the end. Without `errors`, a bad dependency therefore hides any duplicates.
 */
import type { NodeInfo } from "../../api/records/nodeInfo";
import { NodeType } from "../../api/records/nodeType";
import { SerializationError } from "../../core/files/serializationError";
import { html } from "../../core/page/html";
import { isValidUuid4 } from "../../core/uuid";
import { yieldEvery } from "../yieldEvery";

export function getConsistencyError({ type, name }: NodeInfo, missingId: string): string {
  return type === NodeType.INTERACTION
    ? `'${name}' is linked to a nonexisting object. Select a valid trigger target before saving to ensure the interaction works correctly. `
    : `Internal error: Object '${name}' references a nonexistent other object id = ${missingId} `;
}

/** Rejects at the first unknown or malformed dependency and for duplicate ids; given `errors`, collects them there. */
export async function checkConsistency(
  nodes: readonly NodeInfo[],
  knownIds: ReadonlySet<string>,
  errors: string[] | null,
): Promise<void> {
  // The advice is for the thrown error; collected messages go without it.
  const fail = (message: string, advice: string) => {
    if (!errors) throw new SerializationError(`${message} ${advice}`);
    errors.push(message);
  };
  const seen = new Set<string>();
  const duplicates: string[] = [];

  for (const [i, node] of nodes.entries()) {
    const failAt = (id: string, message: string) => {
      console.error(`Consistency check failed! Problematic node id: ${id}, on node: `, node);
      fail(message, "Try modifying the problematic object and save again.");
    };
    if (seen.has(node.id)) duplicates.push(html`{ id: ${node.id}, <strong> name: ${node.name} </strong> }`);
    seen.add(node.id);
    for (const id of node.data.nodeDependencies) {
      // When errors are collected, an id that is both unknown and malformed gives two messages.
      if (!knownIds.has(id)) failAt(id, getConsistencyError(node, id));
      if (!isValidUuid4(id ?? "")) failAt(id, "Invalid node dependency id.");
    }
    // References need only be well formed. They may point to nodes that aren't in `knownIds`.
    for (const id of node.data.referenceDependencies ?? []) {
      if (!isValidUuid4(id ?? "")) failAt(id, "Invalid reference dependency id.");
    }
    // Lets other work run in between, as a project may have very many nodes.
    await yieldEvery(i);
  }

  if (duplicates.length === 0) return;
  const message = `Your project contains duplicate nodes: </br> [ ${duplicates.join(", </br>")} ]`;
  console.error(message);
  fail(message, "Try removing the problematic objects and save again: ");
}
