import {StatusBar} from 'expo-status-bar'
import {setBackgroundColorAsync} from 'expo-system-ui'
import {useEffect} from 'react'
import {Appearance} from 'react-native'
import type {SystemBarsProps} from './types'

export function SystemBars({content, background, scheme}: SystemBarsProps) {
  useEffect(() => Appearance.setColorScheme(scheme), [scheme])
  // The screen that tells of a failed start knows of no choice.
  useEffect(() => () => Appearance.setColorScheme('auto'), [])
  useEffect(() => {
    // The window's colour shows only behind our own views, so nobody waits for it.
    setBackgroundColorAsync(background).catch(() => {})
  }, [background])
  return <StatusBar style={content} />
}
