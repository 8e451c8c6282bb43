import {useEffect, useState} from 'react'
import {StyleSheet, View} from 'react-native'
import {TandeoOrbLoader} from '@/ui/loaders/TandeoOrbLoader'
import {Text} from '@/ui/Text'
import {useColors} from '@/ui/theme/ThemeProvider'
import {AI_BUILDER_TEXT} from '../copy'

const LINE_MS = 1200

const LINES = {
  processing: ['processingUnderstanding', 'processingPreparing', 'processingFinding'],
  creating: ['creatingWorkspace', 'creatingRoadmap', 'creatingTasks', 'creatingEvents'],
} as const

const BELOW = {processing: 'analyzingRequest', creating: 'creatingSuggestions'} as const

/** What the AI is at while the user waits. */
export function JourneyLoader({mode}: {mode: keyof typeof LINES}) {
  const {ink, muted} = useColors()
  const [turn, setTurn] = useState(0)
  useEffect(() => {
    const timer = setInterval(() => setTurn(last => last + 1), LINE_MS)
    return () => clearInterval(timer)
  }, [])
  const lines = LINES[mode]
  return (
    <View style={styles.loader}>
      <TandeoOrbLoader size={156} accessible={false} />
      <Text aria-live="polite" style={[styles.title, {color: ink}]}>
        {AI_BUILDER_TEXT[lines[turn % lines.length]!]}
      </Text>
      <Text style={[styles.text, {color: muted}]}>{AI_BUILDER_TEXT[BELOW[mode]]}</Text>
    </View>
  )
}

const styles = StyleSheet.create({
  loader: {flex: 1, padding: 32, alignItems: 'center', justifyContent: 'center', gap: 8},
  title: {marginTop: 20, fontSize: 20, lineHeight: 26, fontWeight: '600', textAlign: 'center'},
  text: {fontSize: 14, lineHeight: 20, textAlign: 'center'},
})
