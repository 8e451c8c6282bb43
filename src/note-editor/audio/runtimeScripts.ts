import {systemCopy} from '@/i18n/systemCopy'
import {toScriptLiteral} from '../kit/toScriptLiteral'
import type {AudioPlayerTexts} from '../page/audioPlayerTexts'

/** Does nothing in a page without players. */
const callRuntime = (name: string, ...values: unknown[]) =>
  `(() => { const runtime = window.__tandeoAudioRuntime; if (runtime) runtime.${name}(${values.map(toScriptLiteral).join(', ')}); return true })()`

/** Turns the recordings of the page into players. Run again, it only looks for new ones. */
export function buildNoteAudioRuntimeJs(): string {
  const texts: AudioPlayerTexts = systemCopy.audioBlock
  return `(() => { window.__tandeoInstallAudioPlayers(${toScriptLiteral(texts)}); return true })()`
}

export const setCanUseAIScript = (canUseAI: boolean) => callRuntime('setCanUseAI', canUseAI)

/** Answers a player that asked for its waveform; the duration is in seconds. */
export const setWaveformScript = (id: string, levels: readonly number[], duration: number) =>
  callRuntime('setWaveform', id, levels, duration)

export const setWaveformErrorScript = (id: string) => callRuntime('setWaveformError', id)
