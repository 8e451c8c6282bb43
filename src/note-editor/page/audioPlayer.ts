import {barHeights, normalizeDuration, readLevels, timeLabel} from '../audio/wave'
import type {AudioPlayerTexts} from './audioPlayers'
import {post} from './channel'

type PlaybackState = 'idle' | 'playing' | 'paused' | 'ended' | 'error'

/** A press on the track also ends in a click, which must not seek again. */
const CLICK_AFTER_SEEK_MS = 400

const icons = {
  play: '<path d="M7 4.5v15l12-7.5z"/>',
  pause: '<path d="M7.5 5v14M16.5 5v14" stroke-width="4"/>',
  more: '<path d="M5 12h.01M12 12h.01M19 12h.01" stroke-width="3"/>',
  trash: '<path d="M4 7h16M10 11v6M14 11v6M6 7l1 13h10l1-13M9 7V4h6v3"/>',
}

function icon(name: keyof typeof icons): Element {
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

/** An attribute that is there and not empty. The page writes the names in lower case. */
const attribute = (block: HTMLElement, ...names: string[]) =>
  names.map(name => block.getAttribute(name)).find(Boolean) ?? ''

interface Surroundings {
  texts: AudioPlayerTexts
  canUseAI: () => boolean
}

/** Builds a player inside the block's element. */
export function createAudioPlayer(block: HTMLElement, {texts, canUseAI}: Surroundings) {
  const id = attribute(block, 'data-audio-block-id', 'id')
  const url = attribute(block, 'audioUrl', 'audio-url', 'localUrl', 'local-url')
  const isVideo = attribute(block, 'kind') === 'video'
  const savedDuration = normalizeDuration(attribute(block, 'duration'))
  const isBroken = attribute(block, 'status') === 'error' || url === ''
  const key = id || url
  const hasApp = () => window.ReactNativeWebView !== undefined

  let state: PlaybackState = isBroken ? 'error' : 'idle'
  let levels: number[] = []
  let currentTime = 0
  let duration = savedDuration
  let isLoadingWave = false
  let isDragging = false
  let lastSeek = -Infinity
  let frame = 0
  const listeners = new AbortController()
  const {signal} = listeners

  // What is seen

  const media = document.createElement(isVideo ? 'video' : 'audio')
  media.preload = isVideo ? 'metadata' : 'auto'
  if (media instanceof HTMLVideoElement) media.playsInline = true
  const play = button('tandeo-audio-play', texts.play)
  const bars = element('div', 'tandeo-audio-bars')
  const cursor = element('div', 'tandeo-audio-cursor')
  const wave = element('div', 'tandeo-audio-wave', bars, cursor)
  for (const [name, value] of Object.entries({
    role: 'slider',
    'aria-label': texts.seek,
    'aria-valuemin': '0',
    'aria-valuemax': '100',
  }))
    wave.setAttribute(name, value)
  const time = element('span', 'tandeo-audio-time')
  const more = button('tandeo-audio-more', texts.actions, icon('more'))
  more.setAttribute('aria-expanded', 'false')
  const remove = button('tandeo-audio-delete', texts.deleteAudio, icon('trash'), texts.deleteAudio)
  const menu = element('div', 'tandeo-audio-menu', remove)
  menu.hidden = true
  const actions = element('div', 'tandeo-audio-actions', time, more, menu)
  const row = element('div', 'tandeo-audio-row', play, wave, actions)
  const rail = attribute(block, 'source') === 'upload' ? createRail() : undefined
  const failure = element('div', 'tandeo-audio-error', texts.playFailed)

  function createRail() {
    const chips = (
      [
        ['organize', texts.addSummary],
        ['research', texts.addContext],
      ] as const
    ).map(([action, label]) => {
      const chip = button('tandeo-audio-chip', label, label)
      chip.dataset.aiAction = action
      chip.addEventListener('click', event => askAI(event, action), {signal})
      return chip
    })
    const created = element('div', 'tandeo-audio-rail', ...chips)
    created.setAttribute('role', 'group')
    created.setAttribute('aria-label', texts.aiRail)
    return created
  }

  block.dataset.audioBlockId = id
  block.contentEditable = 'false'
  block.replaceChildren(
    ...(isVideo ? [media] : []),
    row,
    ...(rail ? [rail] : []),
    ...(isVideo ? [] : [media]),
    failure,
  )

  // Playing

  const knownDuration = () =>
    Number.isFinite(media.duration) && media.duration > 0 ? media.duration : 0

  function showProgress() {
    const total = duration || savedDuration
    const progress = total > 0 ? Math.min(1, Math.max(0, currentTime / total)) : 0
    const played = Math.round(progress * bars.childElementCount)
    for (const [index, bar] of [...bars.children].entries())
      bar.classList.toggle('is-played', index < played)
    cursor.style.left = `${progress * 100}%`
    wave.setAttribute('aria-valuenow', String(Math.round(progress * 100)))
    time.textContent = timeLabel(currentTime, total)
  }

  function readMedia() {
    duration = knownDuration() || duration
    currentTime = media.currentTime
    showProgress()
  }

  function follow() {
    readMedia()
    if (media.paused || media.ended || state !== 'playing') return
    frame = requestAnimationFrame(follow)
  }

  function showPlayButton() {
    const isPlaying = state === 'playing'
    const label = isLoadingWave ? texts.computingWave : isPlaying ? texts.pause : texts.play
    play.replaceChildren(
      isLoadingWave ? element('span', 'tandeo-audio-spinner') : icon(isPlaying ? 'pause' : 'play'),
    )
    play.disabled = isLoadingWave
    play.setAttribute('aria-label', label)
    play.setAttribute('aria-busy', String(isLoadingWave))
    play.dataset.playing = String(isPlaying)
  }

  function setState(next: PlaybackState) {
    state = next
    cancelAnimationFrame(frame)
    if (state === 'playing') frame = requestAnimationFrame(follow)
    showPlayButton()
    failure.hidden = state !== 'error'
  }

  async function toggle() {
    if (isLoadingWave) return
    if (isBroken) return setState('error')
    if (!media.paused) {
      media.pause()
      return setState('paused')
    }
    if (media.ended) media.currentTime = 0
    setState('playing')
    try {
      await media.play()
      if (!media.paused) setState('playing')
    } catch {
      setState('error')
    }
  }

  const on = (name: string, listener: () => void) =>
    media.addEventListener(name, listener, {signal})
  const becomeIdle = () => {
    if (media.paused) setState('idle')
  }
  on('loadedmetadata', readMedia)
  on('canplay', becomeIdle)
  on('canplaythrough', becomeIdle)
  on('play', () => setState('playing'))
  on('pause', () => {
    if (!media.ended && state !== 'error') setState('paused')
    readMedia()
  })
  on('timeupdate', readMedia)
  on('ended', () => {
    currentTime = 0
    media.currentTime = 0
    setState('ended')
    showProgress()
  })
  on('error', () => setState('error'))
  play.addEventListener('click', () => void toggle(), {signal})
  if (isVideo) media.addEventListener('click', () => void toggle(), {signal})

  // Seeking

  function seek(x: number) {
    const {left, width} = wave.getBoundingClientRect()
    if (width === 0) return
    const total = knownDuration() || duration
    if (total > 0) {
      media.currentTime = Math.min(1, Math.max(0, (x - left) / width)) * total
      currentTime = media.currentTime
    }
    showProgress()
  }

  const touched = (event: Event) => {
    event.preventDefault()
    lastSeek = Date.now()
  }
  wave.addEventListener(
    'pointerdown',
    event => {
      touched(event)
      isDragging = true
      wave.setPointerCapture(event.pointerId)
      seek(event.clientX)
    },
    {signal},
  )
  wave.addEventListener('pointermove', event => isDragging && seek(event.clientX), {signal})
  wave.addEventListener(
    'pointerup',
    event => {
      if (isDragging) seek(event.clientX)
      isDragging = false
    },
    {signal},
  )
  const stopDragging = () => void (isDragging = false)
  wave.addEventListener('pointercancel', stopDragging, {signal})
  const onTouch = (event: TouchEvent) => {
    const touch = event.touches[0] ?? event.changedTouches[0]
    if (!touch || (event.type !== 'touchstart' && !isDragging)) return
    touched(event)
    isDragging = event.type !== 'touchend'
    seek(touch.clientX)
  }
  for (const name of ['touchstart', 'touchmove', 'touchend'] as const)
    wave.addEventListener(name, onTouch, {signal, passive: false})
  wave.addEventListener('touchcancel', stopDragging, {signal})
  wave.addEventListener(
    'click',
    event => {
      if (Date.now() - lastSeek < CLICK_AFTER_SEEK_MS) return
      lastSeek = Date.now()
      seek(event.clientX)
    },
    {signal},
  )

  // Actions

  function showMenu(isOpen: boolean) {
    menu.hidden = !isOpen
    more.setAttribute('aria-expanded', String(isOpen))
  }
  more.addEventListener(
    'click',
    event => {
      event.preventDefault()
      event.stopPropagation()
      media.pause()
      const wasOpen = !menu.hidden
      showMenu(false)
      if (!hasApp() || !id) return showMenu(!wasOpen)
      const {left, top, right, bottom, width, height} = more.getBoundingClientRect()
      post('tandeo-audio-actions', {id, rect: {left, top, right, bottom, width, height}})
    },
    {signal},
  )
  // First of all, since a player keeps its presses to itself.
  document.addEventListener(
    'pointerdown',
    ({target}) => {
      if (!menu.contains(target as Node) && !more.contains(target as Node)) showMenu(false)
    },
    {signal, capture: true},
  )
  remove.addEventListener(
    'click',
    event => {
      event.preventDefault()
      media.pause()
      showMenu(false)
      if (id) post('tandeo-audio-delete', {id})
    },
    {signal},
  )
  function askAI(event: Event, action: 'organize' | 'research') {
    event.preventDefault()
    event.stopPropagation()
    if (canUseAI() && id) post('tandeo-audio-ai-action', {id, action})
  }
  // A press on a player moves no cursor in the text.
  for (const name of ['mousedown', 'touchstart', 'pointerdown', 'click'])
    block.addEventListener(name, event => event.stopPropagation(), {signal})

  // The waveform

  function showBars() {
    const heights = barHeights(wave.clientWidth, levels)
    bars.replaceChildren(
      ...heights.map(height => {
        const bar = document.createElement('i')
        bar.style.height = `${height}px`
        return bar
      }),
    )
    showProgress()
  }
  const size = new ResizeObserver(showBars)

  const showAI = () => {
    if (rail) rail.hidden = !canUseAI()
  }

  return {
    key,
    showAI,
    start() {
      showAI()
      if (url) {
        media.src = url
        media.load()
      }
      // The levels of a film would cost a download of all of it.
      if (url && !isVideo && hasApp()) {
        isLoadingWave = true
        post('tandeo-audio-waveform-request', {id: key, audioUrl: url})
      }
      size.observe(wave)
      requestAnimationFrame(showBars)
      setState(state)
      showProgress()
    },
    setWaveform(next: readonly unknown[], nextDuration: unknown) {
      if (next.length > 0) {
        levels = readLevels(next)
        showBars()
      }
      const told = normalizeDuration(nextDuration)
      if (told > 0) {
        duration = told
        showProgress()
      }
      isLoadingWave = false
      showPlayButton()
    },
    destroy() {
      listeners.abort()
      size.disconnect()
      cancelAnimationFrame(frame)
      media.pause()
    },
  }
}

export type AudioPlayer = ReturnType<typeof createAudioPlayer>
