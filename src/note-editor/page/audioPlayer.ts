import {getBarHeights, normalizeDuration, readLevels, formatPlaybackTime} from '../audio/wave'
import type {AudioPlayerTexts} from './audioPlayerTexts'
import {createBar, createSpinner, renderAudioPlayer, icon} from './audioPlayerView'
import {attachSeekGestures} from './attachSeekGestures'
import {postToApp} from './channel'

type PlaybackState = 'idle' | 'playing' | 'paused' | 'ended' | 'error'

/** Returns the first of the named attributes that isn't empty. */
const attribute = (block: HTMLElement, ...names: string[]) =>
  names.map(name => block.getAttribute(name)).find(Boolean) ?? ''

interface PlayerOptions {
  texts: AudioPlayerTexts
  canUseAI: () => boolean
}

/** Renders a player inside the audio block's element. */
export function createAudioPlayer(block: HTMLElement, {texts, canUseAI}: PlayerOptions) {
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
  let frame = 0
  const listeners = new AbortController()
  const {signal} = listeners

  const {media, play, bars, cursor, wave, time, more, menu, remove, rail, failure} =
    renderAudioPlayer(block, {isVideo, isFile: attribute(block, 'source') === 'upload'}, texts)
  block.dataset.audioBlockId = id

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
    time.textContent = formatPlaybackTime(currentTime, total)
  }

  function readMedia() {
    duration = knownDuration() || duration
    currentTime = media.currentTime
    showProgress()
  }

  function trackProgress() {
    readMedia()
    if (media.paused || media.ended || state !== 'playing') return
    frame = requestAnimationFrame(trackProgress)
  }

  function showPlayButton() {
    const isPlaying = state === 'playing'
    const label = isLoadingWave ? texts.computingWave : isPlaying ? texts.pause : texts.play
    play.replaceChildren(isLoadingWave ? createSpinner() : icon(isPlaying ? 'pause' : 'play'))
    play.disabled = isLoadingWave
    play.setAttribute('aria-label', label)
    play.setAttribute('aria-busy', String(isLoadingWave))
    play.dataset.playing = String(isPlaying)
  }

  function setState(next: PlaybackState) {
    state = next
    cancelAnimationFrame(frame)
    if (state === 'playing') frame = requestAnimationFrame(trackProgress)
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
    // While its duration is being determined, the file is at its end, too.
    if (media.ended || media.currentTime >= Number.MAX_SAFE_INTEGER) media.currentTime = 0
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
  on('loadedmetadata', () => {
    // Browsers record without a duration, and determine it only when asked for the end.
    if (media.duration === Infinity && media.paused) media.currentTime = Number.MAX_SAFE_INTEGER
    else readMedia()
  })
  on('durationchange', () => {
    if (!media.paused || !knownDuration() || media.currentTime < media.duration) return
    media.currentTime = 0
    readMedia()
  })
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

  attachSeekGestures(wave, seek, signal)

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
      postToApp('tandeo-audio-actions', {id, rect: {left, top, right, bottom, width, height}})
    },
    {signal},
  )
  // In the capture phase, because players stop the propagation of their own pointer events.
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
      if (id) postToApp('tandeo-audio-delete', {id})
    },
    {signal},
  )
  rail?.addEventListener(
    'click',
    event => {
      const chip = (event.target as Element).closest<HTMLElement>('[data-ai-action]')
      const action = chip?.dataset.aiAction
      event.preventDefault()
      if (canUseAI() && id && (action === 'organize' || action === 'research'))
        postToApp('tandeo-audio-ai-action', {id, action})
    },
    {signal},
  )
  // A press on the player must not move the cursor in the text.
  for (const name of ['mousedown', 'touchstart', 'pointerdown', 'click'])
    block.addEventListener(name, event => event.stopPropagation(), {signal})

  // The waveform

  function showBars() {
    const heights = getBarHeights(wave.clientWidth, levels)
    bars.replaceChildren(...heights.map(createBar))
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
      // No waveform for videos, because computing it would download the whole file.
      if (url && !isVideo && hasApp()) {
        isLoadingWave = true
        postToApp('tandeo-audio-waveform-request', {id: key, audioUrl: url})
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
      const reportedDuration = normalizeDuration(nextDuration)
      if (reportedDuration > 0) {
        duration = reportedDuration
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
