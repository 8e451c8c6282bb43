/*
 * Cycles through a fixed set of messages on a timer while the caller waits. The messages aren't
 * tied to real progress: they start over after the last one until the component is unmounted.
 */
import {useEffect, useState} from 'react'
import {StyleSheet, View} from 'react-native'
import {TandeoOrbLoader} from '@/ui/loaders/TandeoOrbLoader'
import {Text} from '@/ui/Text'
import {useColors} from '@/ui/theme/ThemeProvider'
import {AI_BUILDER_TEXT} from '../copy'

const MESSAGE_MS = 1200

/**
 * Keys into AI_BUILDER_TEXT. The const assertion keeps them as literal types, so the lookup below
 * is type-checked.
 */
const MESSAGES = {
  processing: ['processingUnderstanding', 'processingPreparing', 'processingFinding'],
  creating: ['creatingWorkspace', 'creatingRoadmap', 'creatingTasks', 'creatingEvents'],
} as const

/**
 * Needs an entry for each mode in MESSAGES, because both are read with the same key.
 */
const SUBTITLES = {processing: 'analyzingRequest', creating: 'creatingSuggestions'} as const

/** Shows progress messages while the AI works. */
export function JourneyLoader({mode}: {mode: keyof typeof MESSAGES}) {
  const {ink, muted} = useColors()
  const [messageCount, setMessageCount] = useState(0)
  // The updater function reads the latest count. With the empty dependency list, using
  // messageCount directly would stay at its first value and stop at the second message. The
  // cleanup stops the timer on unmount.
  useEffect(() => {
    const timer = setInterval(() => setMessageCount(last => last + 1), MESSAGE_MS)
    return () => clearInterval(timer)
  }, [])
  // The counter only grows and the remainder picks the message. With three processing messages,
  // count 4 gives 4 % 3 = 1, the second one, after about 4.8 seconds.
  const messages = MESSAGES[mode]
  return (
    <View style={styles.loader}>
      <TandeoOrbLoader size={156} accessible={false} />
      <Text aria-live="polite" style={[styles.title, {color: ink}]}>
        {AI_BUILDER_TEXT[messages[messageCount % messages.length]!]}
      </Text>
      <Text style={[styles.text, {color: muted}]}>{AI_BUILDER_TEXT[SUBTITLES[mode]]}</Text>
    </View>
  )
}

const styles = StyleSheet.create({
  loader: {flex: 1, padding: 32, alignItems: 'center', justifyContent: 'center', gap: 8},
  title: {marginTop: 20, fontSize: 20, lineHeight: 26, fontWeight: '600', textAlign: 'center'},
  text: {fontSize: 14, lineHeight: 20, textAlign: 'center'},
})
