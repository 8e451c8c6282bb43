import type {RecurringRule, Reminder} from '@/data/types'
import {addStoredReminders, chooseReminders, type FormReminders} from './formReminders'
import {chooseRule, chooseSimpleRule, type FormRepeat} from './formRepeat'

/** Actions that the task and event forms share. */
export type SharedFormAction<Fields> =
  | {type: 'change'; fields: Fields}
  | {type: 'reminders'; reminders: Reminder[]}
  /** Stored reminders that were loaded after the form opened. */
  | {type: 'storedReminders'; reminders: Reminder[]}
  | {type: 'rule'; rule: RecurringRule | null}
  | {type: 'simpleRule'; rule: RecurringRule | null}

export function sharedFormReducer<Form extends FormReminders & FormRepeat>(
  form: Form,
  action: SharedFormAction<Partial<Form>>,
): Form {
  switch (action.type) {
    case 'change':
      return {...form, ...action.fields}
    case 'reminders':
      return chooseReminders(form, action.reminders)
    case 'storedReminders':
      return addStoredReminders(form, action.reminders)
    case 'rule':
      return chooseRule(form, action.rule)
    case 'simpleRule':
      return chooseSimpleRule(form, action.rule)
  }
}
