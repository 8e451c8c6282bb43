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

/** Creates a player for every audio block in the editor page, including those that the editor renders later. */
function installAudioPlayers(texts: AudioPlayerTexts) {
  if (window.__tandeoAudioRuntime?.version === VERSION) {
    window.__tandeoAudioRuntime.refresh()
    return
  }
  const players = new Map<Element, AudioPlayer>()
  /** Players by the key with which the app sends waveforms. If two blocks share a key, the later one gets them. */
  const playersByKey = new Map<string, AudioPlayer>()
  let canUseAI = false

  function addPlayer(block: HTMLElement) {
    if (block.dataset.tandeoAudioEnhanced === String(VERSION)) return
    block.dataset.tandeoAudioEnhanced = String(VERSION)
    const player = createAudioPlayer(block, {texts, canUseAI: () => canUseAI})
    players.set(block, player)
    if (player.key) playersByKey.set(player.key, player)
    player.start()
  }

  function destroyPlayer(block: Element) {
    const player = players.get(block)
    if (!player) return
    player.destroy()
    playersByKey.delete(player.key)
    players.delete(block)
  }

  const blocksIn = (node: Node) =>
    node instanceof HTMLElement
      ? [...(node.matches(BLOCK) ? [node] : []), ...node.querySelectorAll<HTMLElement>(BLOCK)]
      : []

  const observer = new MutationObserver(changes => {
    for (const {addedNodes, removedNodes} of changes) {
      for (const node of removedNodes) blocksIn(node).forEach(destroyPlayer)
      for (const node of addedNodes) blocksIn(node).forEach(addPlayer)
    }
  })
  const setWaveform: AudioRuntime['setWaveform'] = (key, levels, duration) =>
    playersByKey.get(key ?? '')?.setWaveform(Array.isArray(levels) ? levels : [], duration)

  observer.observe(document.body, {childList: true, subtree: true})
  window.__tandeoAudioRuntime = {
    version: VERSION,
    refresh: () => document.querySelectorAll<HTMLElement>(BLOCK).forEach(addPlayer),
    setWaveform,
    setWaveformError: key => setWaveform(key, [], 0),
    setCanUseAI(flag) {
      canUseAI = flag === true
      for (const player of players.values()) player.showAI()
    },
    destroy() {
      observer.disconnect()
      for (const block of players.keys()) destroyPlayer(block)
      playersByKey.clear()
    },
  }
  window.__tandeoAudioRuntime.refresh()
}

window.__tandeoInstallAudioPlayers = installAudioPlayers
