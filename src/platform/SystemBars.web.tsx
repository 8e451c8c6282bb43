import {useEffect} from 'react'
import type {SystemBarsProps} from './types'

export function SystemBars({content, background}: SystemBarsProps) {
  useEffect(() => {
    document.body.style.backgroundColor = background
    // Scroll bars and the browser's own controls follow.
    document.documentElement.style.colorScheme = content === 'light' ? 'dark' : 'light'
  }, [content, background])
  return null
}
