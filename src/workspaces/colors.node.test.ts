/*
 * Pins the exact colours that the palette and card functions produce, so a change in hashing,
 * mixing or rounding shows up as a changed hex value. The expected values are literals rather than
 * recomputed, which means a deliberate colour change must update them here too.
 */
import {hashText} from '@/data/model/hashText'
import {palettes} from '@/ui/theme/palettes'
import {getWorkspaceCardTone} from './cardTone'
import {computePillColors, getNextWorkspacePalette} from './palette'

/**
 * Fixes the order in which the expected arrays list the colours.
 */
const colorsOf = ({color, bgColor, borderColor}: ReturnType<typeof computePillColors>) => [
  color,
  bgColor,
  borderColor,
]

// Each row holds a description, the arguments for computePillColors and the expected colours. The
// last row expects the same result as the first: grey and invalid entries in the list must not
// influence the choice, whereas the blue one does.
test.each([
  ['a new project', ['workspace'], ['#297F6B', '#ECFCF8', '#DBEEE9']],
  ['the next variant', ['workspace', 1], ['#A4489E', '#FCEEFB', '#E6C7E4']],
  [
    'a new project beside a blue one',
    ['workspace', 0, ['#3565d8']],
    ['#8E682E', '#FCF6EC', '#EEE6DB'],
  ],
  ['a project without a name', ['', 0], ['#737428', '#FBFBEE', '#ECEDD2']],
  [
    'a new project beside grey or invalid colours',
    ['workspace', 0, ['#FFF', 'blue', '#12345G', '', '#808080', '#000000']],
    ['#297F6B', '#ECFCF8', '#DBEEE9'],
  ],
] as [string, Parameters<typeof computePillColors>, string[]][])(
  'the palette of %s is the same on every device',
  (_situation, options, expected) => {
    expect(colorsOf(computePillColors(...options))).toEqual(expected)
  },
)

// Starts from variant 1, whose colours are pinned in the table above, and expects three different
// ones. The hash of a non-ASCII character is pinned as well.
test('the next palette changes every colour', () => {
  const current = computePillColors('workspace', 1)
  const next = getNextWorkspacePalette({seed: 'workspace', variant: 1, current})
  expect(colorsOf(next)).toEqual(['#5A7B1D', '#F7FDEE', '#E8F0D8'])
  expect(hashText('П')).toBe(436613678)
})

test.each([
  [
    'without colours, light',
    {},
    false,
    ['#f7ebde', '#edd2b8', '#e6c09d', '#f3e0cd', '#824f21', '#101112', '#1f2933', '#ab6526'],
  ],
  [
    'without colours, dark',
    {},
    true,
    ['#392b1e', '#573b20', '#6d4622', '#47321f', '#e5c4a4', '#f6f4ee', '#e7e2da', '#cf8949'],
  ],
])('a card %s', (_situation, project, isDark, expected) => {
  const palette = palettes[isDark ? 'dark' : 'light']
  // Object.values follows the order of the properties in the returned object, so reordering them
  // in getWorkspaceCardTone breaks this test even if the colours stay the same.
  expect(Object.values(getWorkspaceCardTone(project, palette, isDark))).toEqual(expected)
})

// The tag text can be traced by hand: its red channel is 0.62 × 53 + 0.38 × 16 ≈ 39, which is the
// 27 in #27458d.
test('a light card keeps its own border and most of its own background', () => {
  const blue = {color: '#3565d8', bgColor: '#e7eefc', borderColor: '#bfd0ff'}
  expect(getWorkspaceCardTone(blue, palettes.light, false)).toMatchObject({
    background: '#edf2fc',
    border: '#bfd0ff',
    tagText: '#27458d',
  })
})
