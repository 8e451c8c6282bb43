/*
 * Checks that the consent texts fit together across languages: that a data label ends up in the
 * right sentence, and that translated lists keep the same length.
 */
import {aiConsentCopyFor} from './aiConsentCopy'
import {aiVoiceConsentCopyFor} from './voiceConsentCopy'

const KNOWN = 'выбранного текста и контекста'
const OF_A_TASK = 'задачи и ответов на уточнения'

// The rows cover translated labels, one without a translation ('a plan'), an empty one, which
// selects the general sentence, and an unsupported or missing language, which gets Russian.
test.each([
  ['en-US', KNOWN, /may send text you enter or select, and relevant .* to OpenAI/],
  ['en', OF_A_TASK, /may send the task and your answers to its questions to OpenAI/],
  ['en', 'a plan', /may send a plan to OpenAI/],
  ['en', '', /may send the data you choose to OpenAI/],
  ['es-ES', KNOWN, /enviar el texto que escribes/],
  ['de', KNOWN, /передать в OpenAI введённый или выбранный текст/],
  [undefined, undefined, /выбранные вами данные/],
])('the prompt in %s for the data label %j', (language, label, body) => {
  const copy = aiConsentCopyFor(language)
  expect(copy.contextBody(label)).toMatch(body)
  // The sentence names the button below it.
  expect(copy.contextBody(label)).toContain(copy.enable)
})

test('all languages have the same number of list items', () => {
  const counts = ['ru', 'en', 'es'].map(language => {
    const realtime = aiVoiceConsentCopyFor(language)
    const call = aiVoiceConsentCopyFor(language, 'callRecording')
    const {disclosureDetails} = aiConsentCopyFor(language)
    return [disclosureDetails, realtime.sentItems, call.sentItems, call.alsoEnablesAiItems].map(
      items => items.length,
    )
  })
  // Each language yields the lengths of four lists, in the order of the array above. A bullet
  // added to one translation only changes its row and fails here.
  expect(counts).toEqual(Array(3).fill([4, 4, 3, 2]))
})
