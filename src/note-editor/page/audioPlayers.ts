import {type AudioPlayer, createAudioPlayer} from './audioPlayer'
import type {AudioPlayerTexts} from './audioPlayerTexts'

interface AudioRuntime {
  version: number
  refresh: () => void
  setWaveform: (key: string | null | undefined, levels: unknown, duration: unknown) => void
  setWaveformError: (key: string | null | undefined) => void
  setCanUseAI: (flag: unknown) => void
  destroy: () => void
}

declare global {
  interface Window {
    __tandeoAudioRuntime?: AudioRuntime
    __tandeoInstallAudioPlayers: (texts: AudioPlayerTexts) => void
  }
}

const VERSION = 21
const BLOCK = '.tandeo-audio-block'

/** Gives every recording in the page a player, now and whenever the editor draws one. */
function installAudioPlayers(texts: AudioPlayerTexts) {
  if (window.__tandeoAudioRuntime?.version === VERSION) {
    window.__tandeoAudioRuntime.refresh()
    return
  }
  const players = new Map<Element, AudioPlayer>()
  /** The players by the key under which the app answers; the later one of two has it. */
  const receivers = new Map<string, AudioPlayer>()
  let canUseAI = false

  function enhance(block: HTMLElement) {
    if (block.dataset.tandeoAudioEnhanced === String(VERSION)) return
    block.dataset.tandeoAudioEnhanced = String(VERSION)
    const player = createAudioPlayer(block, {texts, canUseAI: () => canUseAI})
    players.set(block, player)
    if (player.key) receivers.set(player.key, player)
    player.start()
  }

  function free(block: Element) {
    const player = players.get(block)
    if (!player) return
    player.destroy()
    receivers.delete(player.key)
    players.delete(block)
  }

  const blocksIn = (node: Node) =>
    node instanceof HTMLElement
      ? [...(node.matches(BLOCK) ? [node] : []), ...node.querySelectorAll<HTMLElement>(BLOCK)]
      : []

  const observer = new MutationObserver(changes => {
    for (const {addedNodes, removedNodes} of changes) {
      for (const node of removedNodes) blocksIn(node).forEach(free)
      for (const node of addedNodes) blocksIn(node).forEach(enhance)
    }
  })
  const setWaveform: AudioRuntime['setWaveform'] = (key, levels, duration) =>
    receivers.get(key ?? '')?.setWaveform(Array.isArray(levels) ? levels : [], duration)

  observer.observe(document.body, {childList: true, subtree: true})
  window.__tandeoAudioRuntime = {
    version: VERSION,
    refresh: () => document.querySelectorAll<HTMLElement>(BLOCK).forEach(enhance),
    setWaveform,
    setWaveformError: key => setWaveform(key, [], 0),
    setCanUseAI(flag) {
      canUseAI = flag === true
      for (const player of players.values()) player.showAI()
    },
    destroy() {
      observer.disconnect()
      for (const block of players.keys()) free(block)
      receivers.clear()
    },
  }
  window.__tandeoAudioRuntime.refresh()
}

window.__tandeoInstallAudioPlayers = installAudioPlayers
