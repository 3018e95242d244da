import { useLayoutEffect } from "react";
import { create } from "zustand";
import type { ProjectListItem } from "./queries";

interface SearchStore {
  readonly query: string;
  /** The screen that the query belongs to. */
  readonly place: string;
  setQuery(query: string): void;
  clearQuery(): void;
  /** Another place starts with an empty query; the way back from a project keeps it. */
  enter(place: string): void;
}

/** The search query of the current screen. */
export const useSearchStore = create<SearchStore>((set) => ({
  query: "",
  place: "",
  setQuery: (query) => set({ query }),
  clearQuery: () => set({ query: "" }),
  enter: (place) => set((store) => (place === store.place ? store : { place, query: "" })),
}));

/** The query of one list. */
export function useSearchQuery(list: string): string {
  const { query, place, enter } = useSearchStore();
  useLayoutEffect(() => enter(list), [list, enter]);
  return list === place ? query : "";
}

/** Accents may be stored apart from their letters, and the lower case of "İ" is an "i" with a dot of its own. */
const fold = (text: string): string => text.toLowerCase().normalize("NFC").replaceAll("i\u0307", "i");

export function matchesProjectSearch(project: ProjectListItem, query: string): boolean {
  const wanted = fold(query.trim());
  const { name, description = "", keywords = [] } = project;
  return [name, description, ...keywords].some((text) => fold(text).includes(wanted));
}
