import type {Note} from '@/data/types'
import {i18n} from '@/i18n/i18n'
import {palettes} from '@/ui/theme/palettes'
import {getChipColors, getParticipantsInset, formatRecordingDetails} from './cardFacts'

beforeAll(() => i18n.setLanguage('en'))

test.each([
  [
    'all three',
    {audio: {source: ' Zoom  call ', participantCount: 3, duration: 125.4}},
    'Zoom call · 3 people · 2:05',
  ],
  ['the length alone', {recordingDuration: 3725}, '1:02:05'],
  ['a length that was noted later', {duration: 0, recordingDuration: 95}, '1:35'],
  ['nobody counted', {audio: {id: 'a', participantCount: 0}}, ''],
])('a recording says %s', (_situation, fields, expected) => {
  expect(formatRecordingDetails(fields as unknown as Note)).toBe(expected)
})

test.each([
  ['a short colour', {color: '#0af'}, 'rgba(0, 170, 255, 0.14)'],
  ['its own background', {color: '#0af', bgColor: '#fff'}, '#fff'],
  ['a named colour', {color: 'tomato'}, palettes.light.cream],
])('a chip of %s', (_situation, workspace, background) => {
  expect(getChipColors(workspace, palettes.light).background).toBe(background)
})

test('the text keeps clear of the pictures', () => {
  expect([0, 1, 2, 11, 101].map(getParticipantsInset)).toEqual([0, 34, 68, 68, 75])
})
