import { useLayoutEffect, useState } from "react";
import { create } from "zustand";
import type { ProjectListItem } from "./queries";

interface SearchStore {
  readonly query: string;
  setQuery(query: string): void;
  clearQuery(): void;
}

/** The search query of the current screen. */
export const useSearchStore = create<SearchStore>((set) => ({
  query: "",
  setQuery: (query) => set({ query }),
  clearQuery: () => set({ query: "" }),
}));

/** The query of one workspace or folder: each starts with an empty one. */
export function useSearchQuery(place: string): string {
  const { query, clearQuery } = useSearchStore();
  const [clearedFor, setClearedFor] = useState<string | null>(null);
  useLayoutEffect(() => {
    clearQuery();
    setClearedFor(place);
  }, [place, clearQuery]);
  return place === clearedFor ? query : "";
}

export function matchesProjectSearch(project: ProjectListItem, query: string): boolean {
  const wanted = query.trim().toLowerCase();
  const { name, description = "", keywords = [] } = project;
  return [name, description, ...keywords].some((text) => text.toLowerCase().includes(wanted));
}
