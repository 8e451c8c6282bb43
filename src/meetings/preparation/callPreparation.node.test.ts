import {i18n} from '@/i18n/i18n'
import {normalizeCallPreparation} from './callPreparation'

test('blank and non-string entries are removed', () => {
  expect(
    normalizeCallPreparation({
      brief: ' A short talk ',
      discussionPoints: [' Budget ', '', 5, '  ', 'Dates'],
      questions: 'Why?',
    }),
  ).toEqual({
    brief: 'A short talk',
    discussionPoints: ['Budget', 'Dates'],
    questions: [],
    expectedDecisions: [],
  })
})

test.each([
  [undefined, 'The server returned invalid call preparation.'],
  ['text', 'The server returned invalid call preparation.'],
  [[], 'The server did not return a brief call preparation.'],
  [{brief: '  '}, 'The server did not return a brief call preparation.'],
])('response %j is rejected', (reply, message) => {
  i18n.setLanguage('en')
  expect(() => normalizeCallPreparation(reply)).toThrow(message)
})
