/** State of a tab's search, filters and sort order. */
export interface ListTools<Filters extends object, Sort> {
  searchText: string
  /** The open panel or sheet. Only one can be open. */
  panel: 'search' | 'filters' | 'sort' | null
  sort: Sort
  filters: Filters
  /** Selection in the open filter sheet. Discarded unless the user applies it. */
  draftFilters: Filters
  /** Initial query of the AI search, or null while it is closed. */
  aiSearchQuery: string | null
}

export const createInitialListTools = <Filters extends object, Sort>(
  sort: Sort,
  filters: Filters,
): ListTools<Filters, Sort> => ({
  searchText: '',
  panel: null,
  sort,
  filters,
  draftFilters: filters,
  aiSearchQuery: null,
})

/** Returns the actions for this state. `change` must apply an update function to the latest state. */
export function createListToolActions<State extends ListTools<object, unknown>>(
  change: (update: (state: State) => State) => void,
  defaultFilters: State['filters'],
) {
  /** Closes the panel unless another one has replaced it. */
  const close = (panel: State['panel']) =>
    change(state => (state.panel === panel ? {...state, panel: null} : state))
  const typeSearch = (searchText: string) => change(state => ({...state, searchText}))
  return {
    typeSearch,
    openSearch: () => change(state => ({...state, panel: 'search'})),
    closeSearch: () => close('search'),
    clearSearch: () => {
      typeSearch('')
      close('search')
    },

    openFilters: () => change(state => ({...state, panel: 'filters', draftFilters: state.filters})),
    draftFilters: (draft: Partial<State['filters']>) =>
      change(state => ({...state, draftFilters: {...state.draftFilters, ...draft}})),
    applyFilters: () => change(state => ({...state, panel: null, filters: state.draftFilters})),
    closeFilters: () => close('filters'),
    /** Clears search and filters, but keeps the tab and the sort order. */
    resetFilters: () => change(state => ({...state, searchText: '', filters: defaultFilters})),

    openSort: () => change(state => ({...state, panel: 'sort'})),
    chooseSort: (sort: State['sort']) => change(state => ({...state, sort, panel: null})),
    closeSort: () => close('sort'),

    /** Starts with the search text unless a query is given. */
    openAiSearch: (query?: string) =>
      change(state => ({...state, panel: null, aiSearchQuery: query ?? state.searchText})),
    closeAiSearch: () => change(state => ({...state, aiSearchQuery: null})),
  }
}

/** Calls `open` after the AI search has closed, for example to show a result. */
export const openAfterSearch = (open: () => void) => void setTimeout(open, 230)

/** Returns the values with `value` added or removed. */
export const toggled = <Value>(values: readonly Value[], value: Value): Value[] =>
  values.includes(value) ? values.filter(other => other !== value) : [...values, value]
