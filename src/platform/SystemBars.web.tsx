import {useEffect} from 'react'
import type {SystemBarsProps} from './types'

export function SystemBars({content, background}: SystemBarsProps) {
  useEffect(() => {
    document.body.style.backgroundColor = background
    // Also sets the colours of scroll bars and native form controls.
    document.documentElement.style.colorScheme = content === 'light' ? 'dark' : 'light'
  }, [content, background])
  return null
}
