import {useIsFocused} from 'expo-router'
import {useEffect, useRef, useState} from 'react'
import {findRecord, useDataSelector} from '@/data/context'
import {showAlert} from '@/platform/alerts'
import {workspacesCopy} from './copy'

/**
 * Returns the selected workspace. If others delete it or stop sharing it, it stays available until no sheet
 * is open, so that unsaved input isn't lost.
 */
export function useSelectedWorkspace() {
  const isFocused = useIsFocused()
  const [selectedId, select] = useState<string | null>(null)
  // `getCurrentId`, because the service replaces the ID of a new workspace.
  const storedWorkspace = useDataSelector(data =>
    selectedId === null ? undefined : findRecord(data, 'workspace', data.getCurrentId(selectedId)),
  )
  const deleteWorkspace = useDataSelector(data => data.deleteWorkspace)
  const isLoading = useDataSelector(data => data.isLoading)
  const [lastSeen, setLastSeen] = useState(storedWorkspace)
  // While the store is loading, a missing workspace hasn't been deleted.
  const current = isLoading ? storedWorkspace : (storedWorkspace ?? lastSeen)
  if (current !== lastSeen) setLastSeen(current)

  const project = selectedId === null ? undefined : current
  const isGone = project !== undefined && !storedWorkspace
  // Don't show the alert when the user deletes the workspace here.
  const isDeletedHere = useRef(false)
  const name = project?.name ?? ''
  useEffect(() => {
    if (!isGone || !isFocused || isDeletedHere.current) return
    showAlert(workspacesCopy.gone.title, workspacesCopy.gone.body(name))
  }, [isGone, isFocused, name])

  return {
    project,
    isGone,
    selectedId,
    open: (id: string) => {
      isDeletedHere.current = false
      select(id)
    },
    close: () => select(null),
    /** Deletes the workspace. The view closes once it is gone. */
    deleteProject: async (id: string) => {
      isDeletedHere.current = true
      try {
        await deleteWorkspace(id)
      } catch (error) {
        isDeletedHere.current = false
        throw error
      }
    },
  }
}
