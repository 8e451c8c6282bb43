/*
 * Lets the consent prompts be tried against a simulated account. ConsentSection replaces the
 * session's user and apiFetch for the tree below it, and mounts an AiConsentProvider of its own
 * there. Requests then asks that provider for consent and shows the outcome as text. A button
 * switches the simulated saving between success and failure.
 */
import {useState} from 'react'
import {StyleSheet, View} from 'react-native'
import {AuthContext, useAuth} from '@/auth/AuthProvider'
import {aiConsentCopyFor} from '@/auth/consent/aiConsentCopy'
import {AiConsentDisclosure} from '@/auth/consent/AiConsentDisclosure'
import {AiConsentProvider} from '@/auth/consent/AiConsentProvider'
import {useAiConsent} from '@/auth/consent/context'
import {AI_CONSENT_DATA} from '@/data/store/core'
import {useTranslation} from '@/i18n/i18n'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {Text} from '@/ui/Text'
import {useColors} from '@/ui/theme/ThemeProvider'

/**
 * Kept outside the component so that the object stays the same across renders; a new one each time
 * would look like a change of user to code that compares it.
 */
const user = {id: 'gallery', email: '', name: ''}

/** The real prompts for an account that exists only here, and whose choices nobody keeps. */
export function ConsentSection() {
  const session = useAuth()
  const [isBroken, setBroken] = useState(false)
  // Stands in for the network: it takes 700 ms, long enough to see a pending state, then resolves
  // with nothing or throws. Each render makes a new function with its own isBroken, so a call
  // already waiting keeps the outcome it started with.
  async function apiFetch() {
    await new Promise(resolve => setTimeout(resolve, 700))
    if (isBroken) throw new Error()
  }
  return (
    <AuthContext value={{...session, user, isAuthenticated: true, apiFetch}}>
      <AiConsentProvider>
        <Requests />
        <PrimaryButton
          variant="outline"
          label={isBroken ? 'Saving fails' : 'Saving works'}
          onPress={() => setBroken(!isBroken)}
        />
      </AiConsentProvider>
    </AuthContext>
  )
}

/**
 * A component of its own, because a hook called in ConsentSection would read the context above the
 * provider that ConsentSection renders.
 */
function Requests() {
  const consent = useAiConsent()
  const {language} = useTranslation()
  const colors = useColors()
  const [answer, setAnswer] = useState('not asked yet')
  // The keys serve as both button labels and React keys, so they must differ.
  const requests = {
    'Consent to AI': () => consent.requestAiConsent({dataLabel: AI_CONSENT_DATA}),
    'Consent to voice': () => consent.requestVoiceConsent(),
    'Consent to recording a call': () => consent.requestVoiceConsent({voiceMode: 'callRecording'}),
  }
  // Shows 'waiting' until the request's promise settles; true then reads as 'allowed' and false as
  // 'declined'.
  async function ask(request: () => Promise<boolean>) {
    setAnswer('waiting')
    setAnswer((await request()) ? 'allowed' : 'declined')
  }
  return (
    <View style={styles.requests}>
      {Object.entries(requests).map(([label, request]) => (
        <PrimaryButton key={label} variant="soft" label={label} onPress={() => void ask(request)} />
      ))}
      <PrimaryButton
        variant="soft"
        label="Withdraw both"
        onPress={() => consent.markAiConsentMissing()}
      />
      <Text style={{color: colors.muted}}>{`Answer: ${answer}`}</Text>
      <AiConsentDisclosure copy={aiConsentCopyFor(language)} compact />
    </View>
  )
}

const styles = StyleSheet.create({requests: {gap: 10, marginBottom: 10}})
