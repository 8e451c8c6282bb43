/** What a tab with a long list remembers of its search, its filters and its order. */
export interface ListTools<Filters extends object, Sort> {
  searchText: string
  /** These three cover one another's place, so only one is open. */
  panel: 'search' | 'filters' | 'sort' | null
  sort: Sort
  filters: Filters
  /** What is being chosen in the filter sheet; dropped unless it is applied. */
  draftFilters: Filters
  /** What the AI search begins with; null while closed. */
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

/** What is done with them. `change` is handed a step from the screen's last state to its next one. */
export function listToolActions<State extends ListTools<object, unknown>>(
  change: (step: (state: State) => State) => void,
  defaultFilters: State['filters'],
) {
  /** A sheet that was opened in the panel's place stays. */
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
    /** Shows what the search and the filters hid; the tab and the order stay. */
    resetFilters: () => change(state => ({...state, searchText: '', filters: defaultFilters})),

    openSort: () => change(state => ({...state, panel: 'sort'})),
    chooseSort: (sort: State['sort']) => change(state => ({...state, sort, panel: null})),
    closeSort: () => close('sort'),

    /** Begins with what was typed into the search, unless something else is given. */
    openAiSearch: (query?: string) =>
      change(state => ({...state, panel: null, aiSearchQuery: query ?? state.searchText})),
    closeAiSearch: () => change(state => ({...state, aiSearchQuery: null})),
  }
}

/** Opens what the AI search has found, once the search has left the screen. */
export const openAfterSearch = (open: () => void) => void setTimeout(open, 230)

/** A choice of several, with one more or one fewer. */
export const toggled = <Value>(values: readonly Value[], value: Value): Value[] =>
  values.includes(value) ? values.filter(other => other !== value) : [...values, value]
