import {noteAiCopy} from '../copy'
import {buildResearchCardsFromSourcesPayload} from './cards'
import {createNoteAIResearchCardContent} from './content'

const source = (url: string, rest = {}) => ({url, ...rest})
/** Each card as its title and the addresses of its links. */
const read = (reply: unknown) =>
  buildResearchCardsFromSourcesPayload(reply).cards.map(({title, links}) =>
    [title, ...links.map(({url}) => url)].join(' '),
  )

test.each([
  [
    'a card without links takes those of its source',
    {researchCards: [{title: 'A'}], webSources: [source('u')]},
    ['A u'],
  ],
  [
    'the place counts after what can’t be read was left out',
    {
      researchCards: [{title: 'A'}, {title: ' '}, {title: 'B'}],
      sources: [source('u'), {}, source('v')],
    },
    ['A u', 'B v'],
  ],
  ['a list is one of sources', [source('u', {title: 'T'}), {title: 'no address'}], ['T u']],
  [
    'its own address comes first',
    {researchCards: [{name: 'X', url: 'u', links: [source('v')]}]},
    ['X u v'],
  ],
  [
    'no address comes twice',
    {researchCards: [{name: 'X', url: 'u', links: [source('u')]}]},
    ['X u'],
  ],
  ['a reply in a wrapping', {result: {items: [source('u')]}}, ['u u']],
  ['the first key that is there decides', {researchCards: [{title: 5, name: 'X'}]}, []],
])('%s', (_situation, reply, expected) => {
  expect(read(reply)).toEqual(expected)
})

test.each([
  [{researchCards: [], webSources: []}, true],
  [[], true],
  [{}, false],
  [undefined, false],
])('an empty answer is told from another one: %j', (reply, hasSourcesPayload) => {
  expect(buildResearchCardsFromSourcesPayload(reply)).toEqual({cards: [], hasSourcesPayload})
})

test('a source says where it comes from', () => {
  const entry = source('u', {source: 'Docs', snippet: 'How it works', score: 5})
  expect(buildResearchCardsFromSourcesPayload([entry]).cards).toMatchObject([
    {
      title: 'Docs',
      reason: `How it works\n${noteAiCopy.sourceLabel('Docs')}`,
      sourceType: 'documentation',
      confidence: 1,
    },
  ])
})

test('a card enters the note under its heading, with all its links', () => {
  const [card] = buildResearchCardsFromSourcesPayload({
    researchCards: [{title: 'T'.repeat(130), reason: 'R', section: 'S', links: [source('u')]}],
  }).cards
  const cut = `${'T'.repeat(119)}…`
  const texts = JSON.stringify(createNoteAIResearchCardContent(card!)).match(/(?<="text":")[^"]+/g)
  expect(texts).toEqual(['S', cut, 'R', `${cut}: u`])
})
