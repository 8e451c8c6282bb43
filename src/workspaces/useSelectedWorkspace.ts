import {useIsFocused} from 'expo-router'
import {useEffect, useRef, useState} from 'react'
import {findRecord, useDataSelector} from '@/data/context'
import {showAlert} from '@/platform/alerts'
import {workspacesCopy} from './copy'

/**
 * The project that is open. One that others deleted or no longer share stays until nothing lies over it:
 * somebody may be typing in a form there.
 */
export function useSelectedWorkspace() {
  const isFocused = useIsFocused()
  const [selectedId, select] = useState<string | null>(null)
  // A project that was just made gets another id from the service, and stays open.
  const found = useDataSelector(data =>
    selectedId === null ? undefined : findRecord(data, 'workspace', data.getCurrentId(selectedId)),
  )
  const deleteWorkspace = useDataSelector(data => data.deleteWorkspace)
  const isLoading = useDataSelector(data => data.isLoading)
  const [lastSeen, see] = useState(found)
  // A store that begins anew hasn't lost the project.
  const seen = isLoading ? found : (found ?? lastSeen)
  if (seen !== lastSeen) see(seen)

  const project = selectedId === null ? undefined : seen
  const isGone = project !== undefined && !found
  // Nobody has to be told of what they do themselves.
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
    /** Closes it, too. */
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
