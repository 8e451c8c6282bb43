import {useCallback, useState} from 'react'
import {StyleSheet} from 'react-native'
import {useTheme} from '../theme/ThemeProvider'
import {
  nativeLenses,
  type SegmentedLensProps,
  type SegmentLayout,
  type SegmentOption,
} from './nativeLenses'

export const SEGMENTED_LENS_AVAILABLE = nativeLenses.segments !== undefined

/** The highlight of a row of segments where the platform has a lens; nothing elsewhere. */
export function NativeSegmentedSelectionLens(props: SegmentedLensProps) {
  const Lens = nativeLenses.segments
  return Lens ? <Lens {...props} /> : null
}

/** The highlight's fill, and what stands on it. */
export function useUpperSegmentedLensColors() {
  const {colors, mode} = useTheme()
  return {
    fill: mode === 'dark' ? colors.raisedFill : colors.selectedFill,
    foreground: colors.selectedInk,
  }
}

type SegmentLayouts = Readonly<Record<string, SegmentLayout>>

/** Layout events repeat themselves with rounding noise, which must not redraw the row. */
const isSameLayout = (a: SegmentLayout, b: SegmentLayout) =>
  (['x', 'y', 'width', 'height'] as const).every(side => Math.abs(a[side] - b[side]) < 0.5)

export function withSegmentLayout(
  layouts: SegmentLayouts,
  key: string,
  layout: SegmentLayout,
): SegmentLayouts {
  const known = layouts[key]
  return known && isSameLayout(known, layout) ? layouts : {...layouts, [key]: layout}
}

interface SegmentedSelection<Key extends string> {
  options: readonly (SegmentOption & {key: Key})[]
  value: Key
  onChange: (key: Key) => void
}

/**
 * Measures a row's segments. While `ready` is false the caller draws the highlight itself, from
 * `layouts`; else it draws the lens from `props` and leaves touches to it.
 */
export function useSegmentedSelectionLens<Key extends string>({
  options,
  value,
  onChange,
}: SegmentedSelection<Key>) {
  const {mode} = useTheme()
  const treatment = useUpperSegmentedLensColors()
  const [layouts, setLayouts] = useState<SegmentLayouts>({})
  const onLayout = useCallback(
    (key: string, layout: SegmentLayout) =>
      setLayouts(current => withSegmentLayout(current, key, layout)),
    [],
  )

  const items = options.flatMap(option => {
    const layout = layouts[option.key]
    return layout ? [{...option, ...layout}] : []
  })
  const ready =
    SEGMENTED_LENS_AVAILABLE &&
    options.length > 0 &&
    items.length === options.length &&
    items.every(({width, height}) => width > 0 && height > 0)

  const props: SegmentedLensProps = {
    style: StyleSheet.absoluteFill,
    items,
    selectedKey: value,
    inkColor: treatment.fill,
    colorScheme: mode,
    onSelect: event => {
      const chosen = options.find(({key}) => key === event.nativeEvent.key)
      if (chosen) onChange(chosen.key)
    },
  }
  return {
    ready,
    layouts,
    onLayout,
    rowStyle: ready ? ({overflow: 'visible'} as const) : undefined,
    treatment,
    props,
  }
}
