import {analyzeRemoteAudioFile, resolveRemoteAudioAnalysisRequest} from '../audio/analysis'
import {setWaveformErrorScript, setWaveformScript} from '../audio/runtimeScripts'
import type {EditorHandle} from '../kit/types'

interface SessionFacts {
  apiUrl: string
  accessToken: string | null
  fingerprint: string
}

/** Works out the waveform of the recording whose player asked last. */
export function createWaveformAnalyzer(
  editor: Pick<EditorHandle, 'injectJS'>,
  getSession: () => SessionFacts,
) {
  let running: AbortController | null = null
  const stop = () => {
    running?.abort()
    running = null
  }
  return {
    async answer({id, audioUrl}: {id: string; audioUrl: string}) {
      const {apiUrl, accessToken, fingerprint} = getSession()
      const wanted = resolveRemoteAudioAnalysisRequest(audioUrl, apiUrl, {
        ...(accessToken && {Authorization: `Bearer ${accessToken}`}),
        ...(fingerprint && {'x-fingerprint': fingerprint}),
      })
      if (!wanted) return editor.injectJS(setWaveformErrorScript(id))
      stop()
      const analysis = new AbortController()
      running = analysis
      const {url, headers} = wanted
      const result = await analyzeRemoteAudioFile(url, {headers, signal: analysis.signal})
      if (running === analysis) running = null
      // A player that gets no answer at all could never be played.
      editor.injectJS(
        result
          ? setWaveformScript(id, result.waveform, result.durationSeconds)
          : setWaveformErrorScript(id),
      )
    },
    stop,
  }
}
