import type {ReactNode} from 'react'
import {GestureHandlerRootView} from 'react-native-gesture-handler'
import {SafeAreaProvider} from 'react-native-safe-area-context'
import {ThemeProvider} from '@/ui/theme/ThemeProvider'

const metrics = {
  frame: {x: 0, y: 0, width: 750, height: 1334},
  insets: {top: 0, right: 0, bottom: 0, left: 0},
}

/** The providers that every screen needs: gestures, safe area and theme. */
export const ScreenFrame = ({children}: {children: ReactNode}) => (
  <GestureHandlerRootView>
    <SafeAreaProvider initialMetrics={metrics}>
      <ThemeProvider>{children}</ThemeProvider>
    </SafeAreaProvider>
  </GestureHandlerRootView>
)
