/*
 * Draws the tab highlight with the registered native lens and chooses its glass settings from the
 * color scheme.
 */
import {type LensAppearance, nativeLenses, type TabLensProps} from './nativeLenses'

export const LIQUID_LENS_AVAILABLE = nativeLenses.tabs !== undefined

const LIGHT_APPEARANCE: LensAppearance = {
  style: 'clear',
  tintGray: 0.72,
  tintAlpha: 0.28,
  shadowOpacity: 0.25,
  opticalStrength: 2.5,
}

/**
 * Used for every color scheme except 'light'. The tint is darker and denser and the shadow twice
 * as strong; the optical strength is equal.
 */
export const LENS_APPEARANCE: LensAppearance = {
  style: 'clear',
  tintGray: 0.55,
  tintAlpha: 0.4,
  shadowOpacity: 0.5,
  opticalStrength: 2.5,
}

/** The tab bar's highlight where the platform has a lens; nothing elsewhere. */
export function LiquidSelectionLens(props: TabLensProps) {
  const Lens = nativeLenses.tabs
  if (!Lens) return null
  return (
    <Lens
      {...props}
      appearance={props.colorScheme === 'light' ? LIGHT_APPEARANCE : LENS_APPEARANCE}
    />
  )
}
