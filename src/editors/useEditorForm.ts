import {startOfDay} from '@/i18n/dates'
import {usePersistedForm} from './usePersistedForm'

/** The pure functions of an editor's form. */
interface FormRules<Source, Form, Action> {
  /** Identifies the form. A different key fills the form again. */
  keyOf: (source: Source) => string
  fill: (source: Source, now: Date) => Form
  reduce: (form: Form, action: Action & {now: Date}) => Form
  /** Whether closing would lose input. */
  isChanged: (form: Form, filled: Form, now: Date) => boolean
  convertFormTimeZone?: (form: Form, zone: string) => Form
  /** Fields that only make sense together. */
  groups?: readonly (readonly (keyof Form)[])[]
}

/** The form state of an editor. It is filled when the editor opens or gets another record, and changed by actions. */
export function useEditorForm<Source, Form extends object, Action>(
  visible: boolean,
  source: Source,
  {keyOf, fill, reduce, isChanged, convertFormTimeZone, groups}: FormRules<Source, Form, Action>,
) {
  const {form, filled, opening, openedAt, hasChanges, setForm, setFilled} = usePersistedForm(
    visible ? keyOf(source) : null,
    now => fill(source, now),
    {
      groups,
      convertFormTimeZone,
      isChanged: (...forms) => isChanged(...forms, new Date()),
    },
  )
  return {
    form,
    filled,
    /** Returns the next form. */
    change: (action: Action): Form => {
      const step = {...action, now: new Date()}
      setForm(current => reduce(current, step))
      return reduce(form, step)
    },
    /** Applies values that were loaded after the form opened; they are no changes of the user. */
    applyLoadedValues: (action: Action) => {
      const step = {...action, now: new Date()}
      setForm(current => reduce(current, step))
      setFilled(current => reduce(current, step))
    },
    hasChanges,
    markSaved: () => setFilled(() => form),
    opening,
    today: startOfDay(openedAt),
  }
}
