import {createContext, type ReactNode, use, useEffect, useState} from 'react'
import {StyleSheet, View} from 'react-native'

/** Says that something stands over the panel, until the returned function is called. */
const PanelOverlayContext = createContext<(() => () => void) | null>(null)

/** For what stands in a panel's overlay: while active, a screen reader finds nothing in that panel. */
export function useHidePanelFromScreenReader(active: boolean) {
  const cover = use(PanelOverlayContext)
  useEffect(() => (active ? cover?.() : undefined), [active, cover])
}

/** Counts what stands over a panel. The panel itself takes `panelProps`. */
export function usePanelOverlay() {
  const [covers, setCovers] = useState(0)
  const [cover] = useState(() => () => {
    setCovers(count => count + 1)
    return () => setCovers(count => count - 1)
  })
  return {
    cover,
    // `accessibilityViewIsModal` on what lies above does this on iPhones only.
    panelProps: {importantForAccessibility: covers > 0 ? 'no-hide-descendants' : 'auto'} as const,
  }
}

interface PanelOverlayProps {
  cover: () => () => void
  children: ReactNode
}

/** Room for what opens over a panel, in front of it. */
export const PanelOverlay = ({cover, children}: PanelOverlayProps) => (
  <View style={styles.layer}>
    <PanelOverlayContext value={cover}>{children}</PanelOverlayContext>
  </View>
)

const styles = StyleSheet.create({
  layer: {
    ...StyleSheet.absoluteFill,
    // Android draws by elevation before it asks for the order: this has to be above a sheet's panel.
    elevation: 31,
    pointerEvents: 'box-none',
  },
})
