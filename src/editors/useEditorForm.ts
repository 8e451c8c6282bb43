import {useState} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {dayOf, wallTimeIn} from '@/data/recurrence/zones'
import {safeDate, startOfDay} from '@/i18n/dates'
import {useTimeZone} from '@/i18n/useTimeZone'
import {
  readPersistedDraft,
  type FormDraft,
  mergeDraftIntoForm,
  useDraftPersistence,
} from './draftPersistence'

/** What an editor's form is made of: plain functions over plain values. */
interface FormRules<Source, Form, Action> {
  /** Another key means another form. */
  keyOf: (source: Source) => string
  fill: (source: Source, now: Date) => Form
  reduce: (form: Form, action: Action & {now: Date}) => Form
  /** Whether the user would lose something with the form. */
  isChanged: (form: Form, filled: Form, now: Date) => boolean
  /** For clock times: as that zone had them, they are those of another moment here. */
  convertFormTimeZone?: (form: Form, zone: string) => Form
  /** Whether there is a record, which somebody may change while a form of it waits. */
  isSaved: (source: Source) => boolean
  /** Fields that say one thing together. */
  groups?: readonly (readonly (keyof Form)[])[]
}

interface ZonedForm<Form> extends FormDraft<Form> {
  /** In which its days were chosen. */
  zone: string
}

/**
 * One showing of the editor. `count` rises with each filling and each closing: what was begun before
 * belongs to another form.
 */
const beginOpening = (key: string | null, count: number) => ({key, count, at: new Date()})

/** The form's days as they were chosen in that zone: their midnights are other moments here. */
function convertDaysToTimeZone<Form extends object>(form: Form, zone: string): Form {
  const days = Object.entries(form).flatMap(([name, value]) => {
    const there = value instanceof Date && wallTimeIn(zone, value)
    return there && there.endsWith('T00:00:00') ? [[name, safeDate(dayOf(there))]] : []
  })
  return {...form, ...Object.fromEntries(days)}
}

/**
 * The form, filled afresh when the editor opens or gets something else to edit, and left alone as long
 * as it shows the same.
 */
export function useEditorForm<Source, Form extends object, Action>(
  visible: boolean,
  source: Source,
  rules: FormRules<Source, Form, Action>,
) {
  const {keyOf, fill, reduce, isChanged, convertFormTimeZone = same => same} = rules
  const userId = useAuth().user?.id ?? null
  const [form, setForm] = useState(() => fill(source, new Date()))
  /** The form as it would be without the user. */
  const [filled, setFilled] = useState(form)
  const [opening, setOpening] = useState(() => beginOpening(null, 0))

  const zone = useTimeZone()
  const [zoneOfDays, setZoneOfDays] = useState(zone)
  const show = (next: FormDraft<Form>) => {
    setForm(next.form)
    setFilled(next.filled)
  }
  function convertDraftTimeZone(before: ZonedForm<Form>): FormDraft<Form> {
    if (before.zone === zone) return before
    const travelled = (there: Form) =>
      convertFormTimeZone(convertDaysToTimeZone(there, before.zone), before.zone)
    return {form: travelled(before.form), filled: travelled(before.filled)}
  }
  if (zone !== zoneOfDays) {
    setZoneOfDays(zone)
    show(convertDraftTimeZone({form, filled, zone: zoneOfDays}))
  }
  /** What waited of it is laid over the record as it is now; a new one keeps the day it was begun for. */
  function open(fresh: Form, before: ZonedForm<Form> | null): FormDraft<Form> {
    if (!before) return {form: fresh, filled: fresh}
    return {
      form: mergeDraftIntoForm(convertDraftTimeZone(before), fresh, rules.groups),
      filled: fresh,
    }
  }

  const key = visible ? keyOf(source) : null
  if (key !== opening.key) {
    const next = beginOpening(key, opening.count + 1)
    setOpening(next)
    if (visible) {
      const kept = key === null ? null : readPersistedDraft<ZonedForm<Form>>(userId, key)
      show(open(fill(source, next.at), kept))
    }
  }
  useDraftPersistence(key, () =>
    isChanged(form, filled, new Date()) ? {form, filled, zone} : null,
  )

  return {
    form,
    filled,
    /** Answers what the form becomes. */
    change: (action: Action): Form => {
      const step = {...action, now: new Date()}
      setForm(current => reduce(current, step))
      return reduce(form, step)
    },
    /** What is read only now counts as if it had been there from the start. */
    applyLoadedValues: (action: Action) => {
      const step = {...action, now: new Date()}
      setForm(current => reduce(current, step))
      setFilled(current => reduce(current, step))
    },
    hasChanges: () => isChanged(form, filled, new Date()),
    /** What the form holds is safe now. */
    markSaved: () => setFilled(form),
    opening: opening.count,
    today: startOfDay(opening.at),
  }
}
