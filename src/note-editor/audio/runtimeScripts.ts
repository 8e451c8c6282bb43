import {systemCopy} from '@/i18n/systemCopy'
import type {AudioPlayerTexts} from '../page/audioPlayers'

/** Written so that no value can end the script it stands in. */
const argument = (value: unknown) => (JSON.stringify(value) ?? 'null').replaceAll('<', '\\u003c')

/** Does nothing in a page without players. */
const callRuntime = (name: string, ...values: unknown[]) =>
  `(() => { const runtime = window.__tandeoAudioRuntime; if (runtime) runtime.${name}(${values.map(argument).join(', ')}); return true })()`

/** Turns the recordings of the page into players. Run again, it only looks for new ones. */
export function buildNoteAudioRuntimeJs(): string {
  const texts: AudioPlayerTexts = systemCopy.audioBlock
  return `(() => { window.__tandeoInstallAudioPlayers(${argument(texts)}); return true })()`
}

export const setCanUseAIScript = (canUseAI: boolean) => callRuntime('setCanUseAI', canUseAI)

/** Answers a player that asked for its waveform; the duration is in seconds. */
export const setWaveformScript = (id: string, levels: readonly number[], duration: number) =>
  callRuntime('setWaveform', id, levels, duration)

export const setWaveformErrorScript = (id: string) => callRuntime('setWaveformError', id)
