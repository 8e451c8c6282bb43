import type {NoteNode} from '@/data/types'
import type {NoteAIResearchCard, NoteAIResearchLink} from './cards'

/** Builds the note content for research cards and links. */

const textNode = (text: string): NoteNode => ({type: 'text', text})

const paragraph = (text: string): NoteNode => ({
  type: 'paragraph',
  // The editor rejects empty text nodes.
  content: text ? [textNode(text)] : [],
})

const sectionHeading = ({suggestedSection}: NoteAIResearchCard): NoteNode => ({
  type: 'heading',
  attrs: {level: 2},
  content: [textNode(suggestedSection)],
})

export function createNoteAIResearchCardContent(card: NoteAIResearchCard): NoteNode[] {
  const items = card.links.map(({title, url}) => ({
    type: 'listItem',
    content: [paragraph(`${title}: ${url}`)],
  }))
  return [
    sectionHeading(card),
    paragraph(card.title),
    paragraph(card.reason),
    ...(items.length > 0 ? [{type: 'bulletList', content: items}] : []),
    paragraph(''),
  ]
}

export const createNoteAIResearchLinkContent = (
  card: NoteAIResearchCard,
  {title, url}: NoteAIResearchLink,
): NoteNode[] => [
  sectionHeading(card),
  {
    type: 'paragraph',
    content: [
      {
        ...textNode(title),
        marks: [{type: 'link', attrs: {href: url, target: '_blank', rel: 'noopener noreferrer'}}],
      },
    ],
  },
  paragraph(''),
]
