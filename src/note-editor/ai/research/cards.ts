import {isRecord} from '@/auth/api/errors'
import {type Fields, objectOrEmpty, readEach} from '@/data/replyFields'
import {noteAiCopy} from '../copy'
import {
  truncateTitle,
  makeEntryId,
  pick,
  pickList,
  pickText,
  readConfidence,
  readEnvelope,
} from '../reading'

type ResearchSourceType = 'documentation' | 'official' | 'video' | 'article'

export interface NoteAIResearchLink {
  title: string
  /** The link's address as the service sent it. Validate it before opening it. */
  url: string
  sourceType: ResearchSourceType
}

/** Links and context that AI has found for a note. */
export interface NoteAIResearchCard {
  id: string
  title: string
  /** May have several lines. */
  reason: string
  /** The heading above the card when it is inserted into the note. */
  suggestedSection: string
  links: readonly NoteAIResearchLink[]
  sourceType: ResearchSourceType
  confidence: number
  missingInfo: readonly string[]
}

const TITLE_LENGTH = 120
const CONFIDENCE = 0.8

function readSourceType(value: unknown): ResearchSourceType {
  const text = typeof value === 'string' ? value.toLowerCase() : ''
  if (text.includes('doc')) return 'documentation'
  if (text.includes('official')) return 'official'
  return text.includes('video') ? 'video' : 'article'
}

export function buildResearchLink(entry: Fields, fallbackTitle = ''): NoteAIResearchLink | null {
  const url = pickText(entry, 'url', 'href', 'link', 'sourceUrl')
  if (!url) return null
  const title = pickText(entry, 'title', 'name', 'label') ?? (fallbackTitle || url)
  return {
    url,
    title: truncateTitle(title, TITLE_LENGTH),
    sourceType: readSourceType(pick(entry, 'sourceType', 'type', 'kind', 'source')),
  }
}

function readLinks(entry: Fields, title: string): NoteAIResearchLink[] {
  const links = readEach(pickList(entry, 'links', 'sources', 'webSources'), link =>
    buildResearchLink(objectOrEmpty(link), title),
  )
  const ownLink = buildResearchLink(entry, title)
  return ownLink && !links.some(({url}) => url === ownLink.url) ? [ownLink, ...links] : links
}

export function buildResearchCardFromPayload(
  entry: unknown,
  index: number,
): NoteAIResearchCard | null {
  const title = isRecord(entry) && pickText(entry, 'title', 'name', 'label')
  if (!title) return null
  const cut = truncateTitle(title, TITLE_LENGTH)
  return {
    id: pickText(entry, 'id') ?? makeEntryId('research', index),
    title: cut,
    reason: pickText(entry, 'reason', 'why', 'description', 'summary') ?? noteAiCopy.usefulMaterial,
    suggestedSection: pickText(entry, 'suggestedSection', 'section') ?? noteAiCopy.usefulLinks,
    links: readLinks(entry, cut),
    sourceType: readSourceType(pick(entry, 'sourceType', 'type', 'kind')),
    confidence: readConfidence(entry, CONFIDENCE),
    missingInfo: (pickList(entry, 'missingInfo') ?? []).filter(
      (text): text is string => typeof text === 'string' && text.trim() !== '',
    ),
  }
}

export function buildResearchCardFromSource(
  entry: unknown,
  index: number,
): NoteAIResearchCard | null {
  const link = isRecord(entry) && buildResearchLink(entry)
  if (!link) return null
  const source = pickText(entry, 'source', 'domain', 'site')
  const reasons = [
    pickText(entry, 'reason', 'why'),
    pickText(entry, 'snippet', 'description', 'summary'),
    source && noteAiCopy.sourceLabel(source),
  ]
  return {
    id: pickText(entry, 'id') ?? makeEntryId('source', index),
    title: truncateTitle(
      pickText(entry, 'title', 'name', 'label') ?? source ?? link.url,
      TITLE_LENGTH,
    ),
    reason: reasons.filter(Boolean).join('\n') || noteAiCopy.usefulLink,
    suggestedSection: noteAiCopy.usefulLinks,
    links: [link],
    sourceType: link.sourceType,
    confidence: readConfidence(entry, CONFIDENCE),
    missingInfo: [],
  }
}

/** `hasSourcesPayload` is false if the reply has no list of results, and true if it has one, even an empty one. */
export function buildResearchCardsFromSourcesPayload(reply: unknown): {
  cards: NoteAIResearchCard[]
  hasSourcesPayload: boolean
} {
  const fields = readEnvelope(reply)
  const entries = pickList(fields, 'researchCards')
  const sources = Array.isArray(reply)
    ? reply
    : pickList(fields, 'webSources', 'sources', 'items', 'results')
  const cards = readEach(entries, buildResearchCardFromPayload)
  const sourceCards = readEach(sources, buildResearchCardFromSource)
  if (cards.length === 0) {
    return {cards: sourceCards, hasSourcesPayload: entries !== null || sources !== null}
  }
  const linked = cards.map((card, index) => {
    const source = sourceCards[index]
    return card.links.length > 0 || !source
      ? card
      : {...card, links: source.links, sourceType: source.sourceType}
  })
  return {cards: linked, hasSourcesPayload: true}
}
