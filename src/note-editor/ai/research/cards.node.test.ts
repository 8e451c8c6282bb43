import {noteAiCopy} from '../copy'
import {buildResearchCardsFromSourcesPayload} from './cards'
import {createNoteAIResearchCardContent} from './content'

const source = (url: string, rest = {}) => ({url, ...rest})
/** Returns the title and link URLs of each card. */
const describeCards = (reply: unknown) =>
  buildResearchCardsFromSourcesPayload(reply).cards.map(({title, links}) =>
    [title, ...links.map(({url}) => url)].join(' '),
  )

test.each([
  [
    'a card without links gets those of the source with the same index',
    {researchCards: [{title: 'A'}], webSources: [source('u')]},
    ['A u'],
  ],
  [
    'indexes are counted after invalid entries are removed',
    {
      researchCards: [{title: 'A'}, {title: ' '}, {title: 'B'}],
      sources: [source('u'), {}, source('v')],
    },
    ['A u', 'B v'],
  ],
  ['a plain list contains sources', [source('u', {title: 'T'}), {title: 'no address'}], ['T u']],
  [
    'the card’s own URL comes first',
    {researchCards: [{name: 'X', url: 'u', links: [source('v')]}]},
    ['X u v'],
  ],
  [
    'duplicate URLs are removed',
    {researchCards: [{name: 'X', url: 'u', links: [source('u')]}]},
    ['X u'],
  ],
  ['a reply wrapped in "result"', {result: {items: [source('u')]}}, ['u u']],
  [
    'the first key that is set is used, even if it is invalid',
    {researchCards: [{title: 5, name: 'X'}]},
    [],
  ],
])('%s', (_situation, reply, expected) => {
  expect(describeCards(reply)).toEqual(expected)
})

test.each([
  [{researchCards: [], webSources: []}, true],
  [[], true],
  [{}, false],
  [undefined, false],
])('hasSourcesPayload is false only if the reply has no list: %j', (reply, hasSourcesPayload) => {
  expect(buildResearchCardsFromSourcesPayload(reply)).toEqual({cards: [], hasSourcesPayload})
})

test('the card of a source names the source', () => {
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

test('a card is inserted under its heading, with all its links', () => {
  const [card] = buildResearchCardsFromSourcesPayload({
    researchCards: [{title: 'T'.repeat(130), reason: 'R', section: 'S', links: [source('u')]}],
  }).cards
  const cut = `${'T'.repeat(119)}…`
  const texts = JSON.stringify(createNoteAIResearchCardContent(card!)).match(/(?<="text":")[^"]+/g)
  expect(texts).toEqual(['S', cut, 'R', `${cut}: u`])
})
