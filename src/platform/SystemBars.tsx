import {StatusBar} from 'expo-status-bar'
import {setBackgroundColorAsync} from 'expo-system-ui'
import {useEffect} from 'react'
import type {SystemBarsProps} from './types'

export function SystemBars({content, background}: SystemBarsProps) {
  useEffect(() => {
    // The window's colour shows only behind our own views, so nobody waits for it.
    setBackgroundColorAsync(background).catch(() => {})
  }, [background])
  return <StatusBar style={content} />
}
