/*
 * Checks the formatting of recording details, the chip's background and the space kept for
 * avatars, including missing and unusual values.
 */
import type {Note} from '@/data/types'
import {i18n} from '@/i18n/i18n'
import {palettes} from '@/ui/theme/palettes'
import {getChipColors, getParticipantsInset, formatRecordingDetails} from './cardFacts'

// The expected "3 people" depends on the language.
beforeAll(() => i18n.setLanguage('en'))

// 125.4 seconds become 2:05, and a duration of 0 gives way to `recordingDuration`.
test.each([
  [
    'all three',
    {audio: {source: ' Zoom  call ', participantCount: 3, duration: 125.4}},
    'Zoom call · 3 people · 2:05',
  ],
  ['only the duration', {recordingDuration: 3725}, '1:02:05'],
  ['the duration in `recordingDuration`', {duration: 0, recordingDuration: 95}, '1:35'],
  ['no participants', {audio: {id: 'a', participantCount: 0}}, ''],
])('recording details with %s', (_situation, fields, expected) => {
  expect(formatRecordingDetails(fields as unknown as Note)).toBe(expected)
})

// A named color has no RGB parts to make translucent, so the palette's cream is expected.
test.each([
  ['a short hex color', {color: '#0af'}, 'rgba(0, 170, 255, 0.14)'],
  ['a custom background', {color: '#0af', bgColor: '#fff'}, '#fff'],
  ['a named color', {color: 'tomato'}, palettes.light.cream],
])('chip background for %s', (_situation, workspace, background) => {
  expect(getChipColors(workspace, palettes.light).background).toBe(background)
})

test('the inset grows with the number of participants', () => {
  expect([0, 1, 2, 11, 101].map(getParticipantsInset)).toEqual([0, 34, 68, 68, 75])
})
