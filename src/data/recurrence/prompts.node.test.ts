import {i18n} from '@/i18n/i18n'
import type {ShowAlert} from '@/platform/types'
import {promptMissingEventSeriesDelete, promptRecurringDeleteScope} from './prompts'

/** Presses the button with this text, or dismisses the alert. */
const answering =
  (text: string | null): ShowAlert =>
  (_title, _message, buttons, options) => {
    if (text === null) options?.onDismiss?.()
    else buttons?.find(button => button.text === text)?.onPress?.()
  }

test.each([
  ['en', 'Only this occurrence', 'occurrence'],
  ['es', 'Todas las repeticiones', 'series'],
  ['en', 'Cancel', null],
  ['en', null, null],
])('in %s "%s" means %s', async (language, text, scope) => {
  i18n.setLanguage(language)
  await expect(promptRecurringDeleteScope('task', answering(text))).resolves.toBe(scope)
})

test.each([
  ['Delete locally', true],
  ['Keep', false],
  [null, false],
])('a missing series and "%s": deleted %p', async (text, isDeleted) => {
  i18n.setLanguage('en')
  await expect(promptMissingEventSeriesDelete(answering(text))).resolves.toBe(isDeleted)
})
