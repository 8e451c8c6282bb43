import {appendVoiceText, hearDictated} from './dictatedText'

test.each([
  ['into an empty field', '', ['Раз', 'Два'], 'Раз\nДва'],
  ['under typed text', 'Текст \n', ['Раз', 'Два'], 'Текст\nРаз\nДва'],
  ['of what stands at the end already', 'Сначала вывод ', ['вывод'], 'Сначала вывод '],
  ['of nothing', 'Текст ', ['  '], 'Текст '],
])('a dictation %s', (_situation, base, pieces, expected) => {
  const heard = pieces.reduce((now, piece) => hearDictated(now, piece), {base, collected: ''})
  expect(appendVoiceText(heard.base, heard.collected)).toBe(expected)
})

test('better wording takes the place of what was dictated, not of what was typed', () => {
  const spoken = hearDictated({base: 'Текст', collected: ''}, 'ну это раз')
  const polished = hearDictated(spoken, 'Раз.', 'replace')
  expect(appendVoiceText(polished.base, polished.collected)).toBe('Текст\nРаз.')
  expect(hearDictated(polished, ' ', 'replace')).toBe(polished)
})
