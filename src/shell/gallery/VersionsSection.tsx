/*
 * Opens the conflict sheet in four prepared states and imitates the service behind it with timers.
 * A button puts a state into `conflict`, and the sheet's callbacks then move it on: a retry leads
 * through loading to the loaded state, and a choice leads to a closed sheet. The undo toast below
 * is independent of this.
 */
import {useState} from 'react'
import {StyleSheet, View} from 'react-native'
import {dataCopy} from '@/data/copy'
import {SyncConflictSheet} from '@/data/ops/SyncConflictSheet'
import {UndoDeleteToast} from '@/data/ops/UndoDeleteToast'
import type {Note, SyncConflict} from '@/data/types'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'

const mine: Note = {
  id: 'gallery',
  title: 'A weekend on the water',
  text: 'Take the canoe and both paddles.\nLeave on Friday at six.',
  content: {type: 'doc', content: []},
  updatedAt: '2025-03-10T17:40:00.000Z',
}
/**
 * Same id as `mine`, but another text and a time 25 minutes later, 18:05 against 17:40.
 */
const theirs: Note = {...mine, text: 'Take the ferry.', updatedAt: '2025-03-10T18:05:00.000Z'}

const loaded: SyncConflict = {
  kind: 'note',
  entityId: mine.id,
  remote: theirs,
  loading: false,
  error: null,
}
const loading: SyncConflict = {...loaded, remote: null, loading: true}
/**
 * The last two states carry the same error and differ in `remote`: null means that there is no
 * cloud version to show, while a present one means that the choice failed.
 */
const STATES: Record<string, SyncConflict> = {
  'Two versions of a note': loaded,
  'The cloud version is loading': loading,
  'The cloud version did not load': {...loaded, remote: null, error: 'No connection'},
  'The choice was not applied': {...loaded, error: 'No connection'},
}

/** The sheet for two versions of a note, with a service that takes a moment, and the undo toast. */
export function VersionsSection() {
  // Null closes the sheet. The local note isn't kept here but added on render, as it is the same
  // in each state.
  const [conflict, setConflict] = useState<SyncConflict | null>(null)
  const [isResolving, setResolving] = useState(false)
  // Serves as the toast's id, so an undo turns '1' into '2' and the toast is given a new deletion.
  const [deletes, setDeletes] = useState(1)

  const later = (change: () => void) => void setTimeout(change, 1500)
  // The three choices share this function, because here they differ in nothing but the button
  // pressed.
  function choose() {
    setResolving(true)
    later(() => {
      setResolving(false)
      setConflict(null)
    })
  }
  function retry() {
    setConflict(loading)
    // Reads the state when the timer fires. If the sheet was closed in the meantime, it is null
    // and stays so, instead of the sheet opening again.
    later(() => setConflict(current => current && loaded))
  }
  return (
    <View style={styles.section}>
      {Object.entries(STATES).map(([label, state]) => (
        <PrimaryButton
          key={label}
          variant="soft"
          label={label}
          onPress={() => setConflict(state)}
        />
      ))}
      <SyncConflictSheet
        conflict={conflict && {...conflict, local: mine}}
        isResolving={isResolving}
        onClose={() => setConflict(null)}
        onRetry={retry}
        onKeepLocal={choose}
        onUseRemote={choose}
        onSaveLocalCopy={choose}
      />
      <View style={styles.screen}>
        <UndoDeleteToast
          id={String(deletes)}
          message={dataCopy.toasts.noteDeleted}
          onUndo={() => setDeletes(deletes + 1)}
        />
      </View>
    </View>
  )
}

const styles = StyleSheet.create({
  section: {gap: 8},
  // The toast stands above the tab bar of whatever it lies in.
  screen: {height: 190},
})
