import {createContext, type ReactNode, use, useEffect, useState} from 'react'
import {StyleSheet, View} from 'react-native'

/** Marks the panel as covered until the returned function is called. */
const PanelOverlayContext = createContext<(() => () => void) | null>(null)

/** For components in a panel's overlay: while active, hides the panel from screen readers. */
export function useHidePanelFromScreenReader(active: boolean) {
  const cover = use(PanelOverlayContext)
  useEffect(() => (active ? cover?.() : undefined), [active, cover])
}

/** Tracks what covers a panel. Spread `panelProps` on the panel. */
export function usePanelOverlay() {
  const [covers, setCovers] = useState(0)
  const [cover] = useState(() => () => {
    setCovers(count => count + 1)
    return () => setCovers(count => count - 1)
  })
  return {
    cover,
    // On the overlay, `accessibilityViewIsModal` works only on iOS, so Android hides the panel.
    panelProps: {importantForAccessibility: covers > 0 ? 'no-hide-descendants' : 'auto'} as const,
  }
}

interface PanelOverlayProps {
  cover: () => () => void
  children: ReactNode
}

/** Container for pickers and popovers that open above a panel. */
export const PanelOverlay = ({cover, children}: PanelOverlayProps) => (
  <View style={styles.layer}>
    <PanelOverlayContext value={cover}>{children}</PanelOverlayContext>
  </View>
)

const styles = StyleSheet.create({
  layer: {
    ...StyleSheet.absoluteFill,
    // Android orders views by elevation first, so this must be above the elevation of the sheet's panel.
    elevation: 31,
    pointerEvents: 'box-none',
  },
})
