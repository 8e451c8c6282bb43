/*
 * Runs the form that edits a workspace's name, goal and colours, from filling it to sending the
 * changes. The values live in usePersistedForm under a key for the workspace, together with the
 * values the form was filled with. Comparing the two gives the changes, which decide whether
 * leaving asks first and what save sends. The error and the palette variant belong to one opening
 * of the form, identified by openedAt.
 */
import {useState} from 'react'
import {getUserFacingMessage} from '@/auth/api/errors'
import {useDataSelector} from '@/data/context'
import type {Workspace} from '@/data/types'
import {askToDiscard} from '@/editors/askToDiscard'
import {usePersistedForm} from '@/editors/usePersistedForm'
import {useUnsavedChangesGuard} from '@/editors/useUnsavedChangesGuard'
import {hexToRgb} from '@/ui/theme/hexColors'
import {useSingleFlight} from '@/ui/useSingleFlight'
import {workspacesCopy} from '../copy'
import {getNextWorkspacePalette} from '../palette'
import {useProjectUpdate} from '../useProjectUpdate'

const COLORS = ['color', 'bgColor', 'borderColor'] as const
const FIELDS = ['name', 'goal', ...COLORS] as const
type ProjectForm = Record<(typeof FIELDS)[number], string>

/**
 * Missing values become empty strings, so that the inputs and the comparison deal with strings
 * only.
 */
const fillForm = (workspace: Workspace): ProjectForm => ({
  name: workspace.name,
  goal: workspace.goal ?? '',
  color: workspace.color ?? '',
  bgColor: workspace.bgColor ?? '',
  borderColor: workspace.borderColor ?? '',
})

/** Returns only the edited fields, because others may have changed the rest meanwhile. */
const getProjectChanges = (
  filled: ProjectForm,
  {name, ...form}: ProjectForm,
): Partial<ProjectForm> => {
  // Only the name is trimmed: "Garden " typed over "Garden" counts as no change, whereas a space
  // added to the goal does count.
  const edited: ProjectForm = {name: name.trim(), ...form}
  return Object.fromEntries(
    FIELDS.filter(field => edited[field] !== filled[field]).map(field => [field, edited[field]]),
  )
}

export type ProjectFormModel = ReturnType<typeof useProjectForm>

export function useProjectForm(visible: boolean, workspace: Workspace, onClose: () => void) {
  const {form, filled, openedAt, change, setForm} = usePersistedForm(
    visible ? `project:${workspace.id}` : null,
    () => fillForm(workspace),
    {groups: [COLORS]},
  )
  const [state, setState] = useState({openedAt, variant: 0, error: ''})
  // State stored under another openedAt is ignored, so a new opening starts clean without an
  // effect that resets it.
  const {variant, error} = state.openedAt === openedAt ? state : {variant: 0, error: ''}
  const setError = (text: string) => setState({openedAt, variant, error: text})
  const {isBusy: isSaving, run} = useSingleFlight()
  const updateProject = useProjectUpdate(workspace)
  const workspaces = useDataSelector(data => data.workspaces)
  const changes = getProjectChanges(filled, form)
  const hasChanges = Object.keys(changes).length > 0
  useUnsavedChangesGuard(() => visible && hasChanges)

  return {
    form,
    error,
    isSaving,
    canSave: form.name.trim() !== '' && !isSaving,
    change: (next: Partial<ProjectForm>) => {
      // Typing a name clears the error; editing the goal or a colour leaves it until the next
      // save.
      if (next.name !== undefined && error) setError('')
      change(next)
    },
    leave: () => {
      if (isSaving) return
      if (hasChanges) askToDiscard(onClose)
      else onClose()
    },
    cancel: onClose,
    showNextPalette: () => {
      // Colours of the other workspaces; those without one add nothing, since flatMap drops empty
      // arrays. This workspace's own colour isn't counted as occupied.
      const occupiedColors = workspaces.flatMap(({id, color}) =>
        id !== workspace.id && color ? color : [],
      )
      const seed = form.name || 'workspace'
      // Remembers the variant just requested, so each press moves on: 0 at opening, 1 after the
      // first press, 2 after the second.
      setState({openedAt, variant: variant + 1, error})
      setForm(now => ({
        ...now,
        ...getNextWorkspacePalette({seed, variant: variant + 1, occupiedColors, current: now}),
      }))
    },
    save: async () => {
      // Comes before the hasChanges check, so a wrong colour gives an error even if the form is
      // unchanged.
      if (!hexToRgb(form.bgColor) || !hexToRgb(form.borderColor)) {
        return setError(workspacesCopy.edit.colorFormat)
      }
      setError('')
      if (!hasChanges) return onClose()
      await run(async () => {
        try {
          await updateProject(changes)
          onClose()
        } catch (failure) {
          setError(getUserFacingMessage(failure, workspacesCopy.edit.saveFailed))
        }
      })
    },
  }
}
