/*
 * Puts the Notes tab together from one model. NotesScreen creates the model with useNotesScreen
 * and hands it to two siblings: NotesFeed, which draws the header, tabs and list, and NotesSheets,
 * which draws what opens above them. Both read state from the model and report user actions by
 * calling its methods, so neither needs to know the other.
 */
import {useLocalSearchParams, useRouter} from 'expo-router'
import {StyleSheet, View} from 'react-native'
import {SafeAreaView} from 'react-native-safe-area-context'
import {ErrorBanner} from '@/ui/kit/ErrorBanner'
import {usePullRefresh} from '@/ui/kit/usePullRefresh'
import {ListHeader} from '@/ui/listTools/ListHeader'
import {TabLoadingState} from '@/ui/loaders/TabLoadingState'
import {notesScreenCopy} from './copy'
import {countActiveNoteFilters, type NoteDayGroup} from './feed'
import {NoteGroupsList} from './NoteGroupsList'
import {NotesEmptyState} from './NotesEmptyState'
import {NotesSheets} from './NotesSheets'
import {NotesTabs} from './NotesTabs'
import {type NotesScreenModel, useNotesScreen} from './useNotesScreen'

export function NotesScreen() {
  const router = useRouter()
  const {openNoteId} = useLocalSearchParams()
  // The route can name a note to open. The model gets the raw parameter together with a way to
  // remove it from the route, since only this component has the router.
  const model = useNotesScreen({
    openNoteId,
    clear: () => router.setParams({openNoteId: undefined}),
  })
  // Only the left and right insets are applied here; the top and bottom ones are left to the
  // content.
  return (
    <SafeAreaView edges={['left', 'right']} style={styles.screen}>
      <NotesFeed model={model} />
      <NotesSheets model={model} />
    </SafeAreaView>
  )
}

/** Passes each part only the props it renders, so opening a sheet doesn't rerender the list. */
function NotesFeed({model}: {model: NotesScreenModel}) {
  // Two sources are read here: state holds what the user has chosen, such as the tab marked in the
  // strip, while feed holds the notes prepared for display. The empty state takes its tab from
  // feed.shown, not from state.
  const {state, feed, selectTab} = model
  const {isLoading} = feed
  const pullRefresh = usePullRefresh(feed.refreshAll)
  // While loading, the groups are withheld, the placeholder is a loading state rather than the
  // empty message, and pull-to-refresh is off.
  return (
    <NoteGroupsList
      groups={isLoading ? noGroups : feed.groups}
      workspaces={feed.workspaces}
      onOpenNote={model.openNote}
      onPinNote={model.pinNote}
      onDeleteNote={model.deleteNote}
      onMoveNoteToWorkspace={model.moveNote}
      header={
        <View style={styles.top}>
          <ListHeader
            copy={notesScreenCopy}
            testID="notes"
            search={{
              isOpen: state.panel === 'search',
              text: state.searchText,
              onChangeText: model.typeSearch,
              onClose: model.closeSearch,
              onClear: model.clearSearch,
              onOpenAiSearch: model.openAiSearch,
            }}
            hasFilters={countActiveNoteFilters(state.filters) > 0}
            sort={{
              label: notesScreenCopy.sorting,
              isChanged: state.sort !== 'recent',
              onOpen: model.openSort,
            }}
            onOpenSearch={model.openSearch}
            onOpenFilters={model.openFilters}
          />
          <NotesTabs counts={feed.counts} currentTab={state.tab} onSelectTab={selectTab} />
          {feed.error && <ErrorBanner text={feed.error} />}
        </View>
      }
      placeholder={
        isLoading ? (
          <TabLoadingState variant="list" />
        ) : (
          <NotesEmptyState
            currentTab={feed.shown.tab}
            hasActiveSearchOrFilters={feed.isNarrowed}
            onCreateNote={model.openNewNote}
            onResetFilters={model.resetFilters}
            onShowAll={() => selectTab('all')}
          />
        )
      }
      pullRefresh={isLoading ? undefined : pullRefresh}
    />
  )
}

/**
 * One shared array keeps its identity between renders, so NoteGroupsList doesn't rebuild its rows
 * while loading, as it would with a new [] each time.
 */
const noGroups: readonly NoteDayGroup[] = []

const styles = StyleSheet.create({
  screen: {flex: 1},
  top: {paddingBottom: 16, gap: 12, zIndex: 1},
})
