import type {AudioPlayerTexts} from './audioPlayerTexts'

const icons = {
  play: '<path d="M7 4.5v15l12-7.5z"/>',
  pause: '<path d="M7.5 5v14M16.5 5v14" stroke-width="4"/>',
  more: '<path d="M5 12h.01M12 12h.01M19 12h.01" stroke-width="3"/>',
  trash: '<path d="M4 7h16M10 11v6M14 11v6M6 7l1 13h10l1-13M9 7V4h6v3"/>',
}

export function icon(name: keyof typeof icons): Element {
  const template = document.createElement('template')
  template.innerHTML = `<svg viewBox="0 0 24 24" aria-hidden="true">${icons[name]}</svg>`
  return template.content.firstElementChild!
}

function element<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  className: string,
  ...children: (Node | string)[]
): HTMLElementTagNameMap[Tag] {
  const created = document.createElement(tag)
  created.className = className
  created.append(...children)
  return created
}

function button(className: string, label: string, ...children: (Node | string)[]) {
  const created = element('button', className, ...children)
  created.type = 'button'
  created.setAttribute('aria-label', label)
  return created
}

/** Renders the AI actions for the transcript of an uploaded file. */
function drawRail(texts: AudioPlayerTexts) {
  const actions = {organize: texts.addSummary, research: texts.addContext}
  const chips = Object.entries(actions).map(([action, label]) => {
    const chip = button('tandeo-audio-chip', label, label)
    chip.dataset.aiAction = action
    return chip
  })
  const rail = element('div', 'tandeo-audio-rail', ...chips)
  rail.setAttribute('role', 'group')
  rail.setAttribute('aria-label', texts.aiRail)
  return rail
}

function drawWave(label: string) {
  const bars = element('div', 'tandeo-audio-bars')
  const cursor = element('div', 'tandeo-audio-cursor')
  const wave = element('div', 'tandeo-audio-wave', bars, cursor)
  wave.setAttribute('role', 'slider')
  wave.setAttribute('aria-label', label)
  wave.setAttribute('aria-valuemin', '0')
  wave.setAttribute('aria-valuemax', '100')
  return {bars, cursor, wave}
}

interface PlayerKind {
  isVideo: boolean
  /** An uploaded file, as opposed to a recording. */
  isFile: boolean
}

/** Renders the player into the block. Returns the elements that the player updates or listens to. */
export function renderAudioPlayer(
  block: HTMLElement,
  {isVideo, isFile}: PlayerKind,
  texts: AudioPlayerTexts,
) {
  const media = document.createElement(isVideo ? 'video' : 'audio')
  media.preload = isVideo ? 'metadata' : 'auto'
  if (media instanceof HTMLVideoElement) media.playsInline = true
  const play = button('tandeo-audio-play', texts.play)
  const {bars, cursor, wave} = drawWave(texts.seek)
  const time = element('span', 'tandeo-audio-time')
  const more = button('tandeo-audio-more', texts.actions, icon('more'))
  more.setAttribute('aria-expanded', 'false')
  const remove = button('tandeo-audio-delete', texts.deleteAudio, icon('trash'), texts.deleteAudio)
  const menu = element('div', 'tandeo-audio-menu', remove)
  menu.hidden = true
  const actions = element('div', 'tandeo-audio-actions', time, more, menu)
  const row = element('div', 'tandeo-audio-row', play, wave, actions)
  const rail = isFile ? drawRail(texts) : undefined
  const failure = element('div', 'tandeo-audio-error', texts.playFailed)

  block.contentEditable = 'false'
  block.replaceChildren(
    ...(isVideo ? [media] : []),
    row,
    ...(rail ? [rail] : []),
    ...(isVideo ? [] : [media]),
    failure,
  )
  return {media, play, bars, cursor, wave, time, more, menu, remove, rail, failure}
}

export const createSpinner = () => element('span', 'tandeo-audio-spinner')

export function createBar(height: number) {
  const bar = document.createElement('i')
  bar.style.height = `${height}px`
  return bar
}
