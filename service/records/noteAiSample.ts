/**
 * Sample results for the AI features of a note. The local service has no AI, so it looks at how lines begin
 * and end.
 */
import type {NoteContent, NoteNode} from '../../src/data/types'
import {getTextLines} from '../../src/note-editor/page/documentText'
import type {ServiceLocale} from '../types'
import {isObject} from '../payload'
import {parseSearchWords} from './search'

const MAX_QUOTED_LINES = 3

const copy = {
  ru: {
    main: 'Главное',
    todo: 'Что сделать',
    questions: 'Вопросы',
    organized: 'Пример: локальный сервис разложил строки по их началу и концу, без ИИ.',
    task: 'Пример: найдено без ИИ, по началу строки.',
    context: (topic: string) => `Что известно о теме «${topic}»`,
    encyclopedia: 'Пример: локальный сервис не ищет сам, а открывает поиск в энциклопедии.',
    inNote: 'Ссылка уже стоит в заметке.',
    section: 'Полезные ссылки',
    found: 'В заметке об этом сказано:',
    notFound: 'Об этом в заметке ничего нет. Она начинается так:',
    empty: 'В заметке пока нет текста.',
    answer: 'Это пример ответа: локальный сервис ищет в заметке слова вопроса.',
  },
  en: {
    main: 'Main points',
    todo: 'To do',
    questions: 'Questions',
    organized: 'Sample: the local service sorted the lines by how they begin and end, without AI.',
    task: 'Sample: found without AI, by how the line begins.',
    context: (topic: string) => `What is known about “${topic}”`,
    encyclopedia: 'Sample: the local service doesn’t search, but opens an encyclopedia’s search.',
    inNote: 'The link is already in the note.',
    section: 'Useful links',
    found: 'The note says about this:',
    notFound: 'The note says nothing about this. It begins like this:',
    empty: 'There is no text in the note yet.',
    answer:
      'This is a sample answer: the local service looks for the question’s words in the note.',
  },
  es: {
    main: 'Lo principal',
    todo: 'Qué hacer',
    questions: 'Preguntas',
    organized:
      'Ejemplo: el servicio local ordenó las líneas por su comienzo y su final, sin usar IA.',
    task: 'Ejemplo: encontrada sin IA, por el comienzo de la línea.',
    context: (topic: string) => `Qué se sabe de «${topic}»`,
    encyclopedia:
      'Ejemplo: el servicio local no busca, sino que abre el buscador de una enciclopedia.',
    inNote: 'El enlace ya está en la nota.',
    section: 'Enlaces útiles',
    found: 'La nota dice sobre esto:',
    notFound: 'La nota no dice nada sobre esto. Empieza así:',
    empty: 'La nota aún no tiene texto.',
    answer:
      'Es una respuesta de ejemplo: el servicio local busca en la nota las palabras de la pregunta.',
  },
} satisfies Record<ServiceLocale, unknown>

/** Matches the beginning of lines that describe something to do. */
const ACTION_ITEM_PATTERN = {
  ru: /^(надо|нужно|\p{L}+(ть|ти|чь)(ся)?)(?=\s)/iu,
  en: /^(need to|must|ask|book|buy|call|check|find|finish|order|pay|prepare|read|send|write)\s/i,
  es: /^(hay que|\p{L}{2,}(ar|er|ir))(?=\s)/iu,
} satisfies Record<ServiceLocale, RegExp>

const textNode = (text: string): NoteNode => ({type: 'text', text})
const paragraph = (text: string): NoteNode => ({type: 'paragraph', content: [textNode(text)]})
const heading = (text: string): NoteNode => ({
  type: 'heading',
  attrs: {level: 2},
  content: [textNode(text)],
})

const lineOf = (block: NoteNode) => getTextLines(block).join(' ').trim()

/** Groups the lines under headings. A note that already has headings is left as it is. */
export function organizeContent({content}: NoteContent, locale: ServiceLocale): NoteContent {
  const texts = copy[locale]
  if (content.some(({type}) => type === 'heading')) return {type: 'doc', content}
  const isPlain = ({type}: NoteNode) => type === 'paragraph'
  const isActionItem = (block: NoteNode) =>
    isPlain(block) && ACTION_ITEM_PATTERN[locale].test(lineOf(block))
  const isQuestion = (block: NoteNode) => isPlain(block) && lineOf(block).endsWith('?')
  const written = content.filter(block => !isPlain(block) || lineOf(block) !== '')
  const actionItems = written.filter(isActionItem)
  const questions = written.filter(block => !isActionItem(block) && isQuestion(block))
  const main = written.filter(block => !isActionItem(block) && !isQuestion(block))
  const items = (type: string, blocks: readonly NoteNode[], attrs?: NoteNode['attrs']) =>
    blocks.map(block => ({type, ...(attrs && {attrs}), content: [block]}))
  const section = (title: string, blocks: NoteNode[]) =>
    blocks.length > 0 ? [heading(title), ...blocks] : []
  const list = (type: string, inner: NoteNode[]) =>
    inner.length > 0 ? [{type, content: inner}] : []
  return {
    type: 'doc',
    content: [
      ...section(texts.main, main),
      ...section(texts.todo, list('taskList', items('taskItem', actionItems, {checked: false}))),
      ...section(texts.questions, list('bulletList', items('listItem', questions))),
      paragraph(texts.organized),
    ],
  }
}

/** Returns the open items of checklists, and lines that describe something to do. */
function findActionItems(node: NoteNode, locale: ServiceLocale): string[] {
  if (node.type === 'taskItem') return node.attrs?.checked ? [] : [lineOf(node)]
  if (node.type === 'paragraph')
    return ACTION_ITEM_PATTERN[locale].test(lineOf(node)) ? [lineOf(node)] : []
  return (node.content ?? []).flatMap(child => findActionItems(child, locale))
}

const TOMORROW = /завтра|tomorrow|mañana/i

export const findTasks = ({content}: NoteContent, locale: ServiceLocale, tomorrow: string) =>
  content
    .flatMap(block => findActionItems(block, locale))
    .filter(Boolean)
    .map(title => ({
      title,
      description: copy[locale].task,
      scheduledAt: TOMORROW.test(title) ? tomorrow : null,
      scheduledHasTime: false,
    }))

function findLinks(node: NoteNode): string[] {
  const linked = (node.marks ?? []).flatMap(({type, attrs}) =>
    type === 'link' && typeof attrs?.href === 'string' ? [attrs.href] : [],
  )
  const written = node.text?.match(/https?:\/\/[^\s<>"]+/g) ?? []
  return [...linked, ...written, ...(node.content ?? []).flatMap(findLinks)]
}

export function createSampleResearchCards(
  title: string,
  {content}: NoteContent,
  locale: ServiceLocale,
) {
  const texts = copy[locale]
  const topic = title.trim() || (content.map(lineOf).find(Boolean) ?? '').slice(0, 60)
  const urls = [...new Set(content.flatMap(findLinks))]
  // The URL is also shown as text, so non-Latin letters aren't percent-encoded.
  const words = (topic.match(/[\p{L}\p{N}]+/gu) ?? []).join('+')
  const search = `https://${locale}.wikipedia.org/w/index.php?search=${words}`
  const about = {
    title: texts.context(topic),
    reason: texts.encyclopedia,
    suggestedSection: texts.section,
    links: [{title: topic, url: search, sourceType: 'article'}],
  }
  return [
    ...(topic ? [about] : []),
    ...urls.map(url => ({
      title: URL.canParse(url) ? new URL(url).host : url,
      reason: texts.inNote,
      suggestedSection: texts.section,
      links: [{url}],
    })),
  ]
}

/** Quotes the lines that share the most words with the question. */
export function answerFromNote({content}: NoteContent, question: string, locale: ServiceLocale) {
  const texts = copy[locale]
  const lines = content.flatMap(getTextLines).filter(line => line.trim() !== '')
  if (lines.length === 0) return `${texts.empty}\n\n${texts.answer}`
  const questionWords = new Set(parseSearchWords(question).filter(word => word.length > 2))
  const ranked = lines
    .map(line => ({
      line,
      rank: parseSearchWords(line).filter(word => questionWords.has(word)).length,
    }))
    .filter(({rank}) => rank > 0)
    .toSorted((one, other) => other.rank - one.rank)
    .map(({line}) => line)
  const [opening, quoted] =
    ranked.length > 0 ? [texts.found, ranked] : [texts.notFound, lines.slice(0, 1)]
  return [
    opening,
    ...quoted.slice(0, MAX_QUOTED_LINES).map(line => `– ${line}`),
    '',
    texts.answer,
  ].join('\n')
}

export const isDocument = (value: unknown): value is NoteContent =>
  isObject(value) && Array.isArray(value.content)
