import {StatusBar} from 'expo-status-bar'
import {setBackgroundColorAsync} from 'expo-system-ui'
import {useEffect} from 'react'
import {Appearance} from 'react-native'
import type {SystemBarsProps} from './types'

export function SystemBars({content, background, scheme}: SystemBarsProps) {
  useEffect(() => Appearance.setColorScheme(scheme), [scheme])
  // The startup error screen has no theme, so it follows the device's.
  useEffect(() => () => Appearance.setColorScheme('auto'), [])
  useEffect(() => {
    // The background is only visible behind the app's views, so errors are ignored.
    setBackgroundColorAsync(background).catch(() => {})
  }, [background])
  return <StatusBar style={content} />
}
