import {systemCopy} from '@/i18n/systemCopy'
import {toScriptLiteral} from '../kit/toScriptLiteral'
import type {AudioPlayerTexts} from '../page/audioPlayerTexts'

/** Returns a script that calls the editor page's audio runtime, if it is installed. */
const callRuntime = (name: string, ...values: unknown[]) =>
  `(() => { const runtime = window.__tandeoAudioRuntime; if (runtime) runtime.${name}(${values.map(toScriptLiteral).join(', ')}); return true })()`

/** Returns a script that adds players to the recordings in the editor page. Running it again adds only missing ones. */
export function buildNoteAudioRuntimeJs(): string {
  const texts: AudioPlayerTexts = systemCopy.audioBlock
  return `(() => { window.__tandeoInstallAudioPlayers(${toScriptLiteral(texts)}); return true })()`
}

export const setCanUseAIScript = (canUseAI: boolean) => callRuntime('setCanUseAI', canUseAI)

/** Returns a script that gives a player its waveform. The duration is in seconds. */
export const setWaveformScript = (id: string, levels: readonly number[], duration: number) =>
  callRuntime('setWaveform', id, levels, duration)

export const setWaveformErrorScript = (id: string) => callRuntime('setWaveformError', id)
