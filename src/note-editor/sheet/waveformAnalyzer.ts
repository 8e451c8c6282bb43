import {analyzeRemoteAudioFile, resolveRemoteAudioAnalysisRequest} from '../audio/analysis'
import {setWaveformErrorScript, setWaveformScript} from '../audio/runtimeScripts'
import type {EditorHandle} from '../kit/types'

interface RequestSession {
  apiUrl: string
  accessToken: string | null
  fingerprint: string
}

/** Computes the waveform of a recording for its player in the editor page. A new request aborts the previous one. */
export function createWaveformAnalyzer(
  editor: Pick<EditorHandle, 'injectJS'>,
  getSession: () => RequestSession,
) {
  let currentAnalysis: AbortController | null = null
  const stop = () => {
    currentAnalysis?.abort()
    currentAnalysis = null
  }
  return {
    async answer({id, audioUrl}: {id: string; audioUrl: string}) {
      const {apiUrl, accessToken, fingerprint} = getSession()
      const request = resolveRemoteAudioAnalysisRequest(audioUrl, apiUrl, {
        ...(accessToken && {Authorization: `Bearer ${accessToken}`}),
        ...(fingerprint && {'x-fingerprint': fingerprint}),
      })
      if (!request) return editor.injectJS(setWaveformErrorScript(id))
      stop()
      const analysis = new AbortController()
      currentAnalysis = analysis
      const {url, headers} = request
      const result = await analyzeRemoteAudioFile(url, {headers, signal: analysis.signal})
      if (currentAnalysis === analysis) currentAnalysis = null
      // Always answer, because the player's button is disabled until it gets a result.
      editor.injectJS(
        result
          ? setWaveformScript(id, result.waveform, result.durationSeconds)
          : setWaveformErrorScript(id),
      )
    },
    stop,
  }
}
