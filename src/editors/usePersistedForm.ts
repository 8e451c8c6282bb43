import {useState} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {dayOf, getWallTimeInZone} from '@/data/recurrence/zones'
import {safeDate} from '@/i18n/dates'
import {useTimeZone} from '@/i18n/useTimeZone'
import {
  type FormDraft,
  mergeDraftIntoForm,
  readPersistedDraft,
  useDraftPersistence,
} from './draftPersistence'

interface PersistedFormOptions<Form> {
  /** Fields that only make sense together, such as a number and its unit. */
  groups?: readonly (readonly (keyof Form)[])[]
  /** Whether closing would lose input. By default, whether any field differs. */
  isChanged?: (form: Form, filled: Form) => boolean
  /** Converts the form's clock times from `zone` to the device's time zone. */
  convertFormTimeZone?: (form: Form, zone: string) => Form
}

interface ZonedDraft<Form> extends FormDraft<Form> {
  /** The time zone in which the form's days were chosen. */
  zone: string
}

/** Converts days, which are local midnights in `zone`, to midnights of the same days in the device's time zone. */
function convertDaysToTimeZone<Form extends object>(form: Form, zone: string): Form {
  const days = Object.entries(form).flatMap(([name, value]) => {
    const there = value instanceof Date && getWallTimeInZone(zone, value)
    return there && there.endsWith('T00:00:00') ? [[name, safeDate(dayOf(there))]] : []
  })
  return {...form, ...Object.fromEntries(days)}
}

const isAnyFieldChanged = <Form extends object>(form: Form, filled: Form) =>
  (Object.keys(filled) as (keyof Form)[]).some(name => form[name] !== filled[name])

/**
 * The state of a form, filled when `draftKey` changes and left alone until then. Unsaved input persists under
 * that key when the app or the session ends, and is merged into the form when it opens again. Null while the
 * form is hidden: it then keeps its content for the exit animation.
 */
export function usePersistedForm<Form extends object>(
  draftKey: string | null,
  fill: (now: Date) => Form,
  {
    groups,
    isChanged = isAnyFieldChanged,
    convertFormTimeZone = form => form,
  }: PersistedFormOptions<Form> = {},
) {
  const userId = useAuth().user?.id ?? null
  const zone = useTimeZone()
  /** `opening` is incremented whenever the form is filled or hidden. */
  const [state, setState] = useState(() => {
    const openedAt = new Date()
    const filled = fill(openedAt)
    return {key: null as string | null, opening: 0, openedAt, form: filled, filled, zone}
  })

  function convertTimeZone<Draft extends ZonedDraft<Form>>(draft: Draft): Draft {
    if (draft.zone === zone) return draft
    const convert = (form: Form) =>
      convertFormTimeZone(convertDaysToTimeZone(form, draft.zone), draft.zone)
    return {...draft, form: convert(draft.form), filled: convert(draft.filled), zone}
  }

  function open(key: string) {
    const openedAt = new Date()
    const filled = fill(openedAt)
    const draft = readPersistedDraft<ZonedDraft<Form>>(userId, key)
    const form = draft ? mergeDraftIntoForm(convertTimeZone(draft), filled, groups) : filled
    return {openedAt, form, filled}
  }

  let current = convertTimeZone(state)
  if (draftKey !== state.key) {
    current = {...current, key: draftKey, opening: state.opening + 1}
    if (draftKey !== null) current = {...current, ...open(draftKey)}
  }
  if (current !== state) setState(current)

  const {form, filled, opening, openedAt} = current
  const hasChanges = () => isChanged(form, filled)
  useDraftPersistence(draftKey, () => (hasChanges() ? {form, filled, zone} : null))

  const setForm = (change: (form: Form) => Form) =>
    setState(now => ({...now, form: change(now.form)}))
  return {
    form,
    /** The form without the user's changes. */
    filled,
    opening,
    openedAt,
    hasChanges,
    setForm,
    change: (fields: Partial<Form>) => setForm(now => ({...now, ...fields})),
    setFilled: (change: (filled: Form) => Form) =>
      setState(now => ({...now, filled: change(now.filled)})),
  }
}
