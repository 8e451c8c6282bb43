/*
 * Draws a small rounded label with an optional icon, where one tone decides both the background
 * and the color of text and icon.
 */
import {View} from 'react-native'
import {Text} from '../Text'
import type {ThemePalette} from '../theme/palettes'
import {useColors, useThemedStyles} from '../theme/ThemeProvider'
import {Ionicon, type IoniconName} from './Ionicon'
import {kitStyles} from './kitStyles'

type PillTone = 'neutral' | 'blue' | 'green' | 'amber' | 'rose' | 'violet'

interface PillProps {
  label: string
  tone?: PillTone
  icon?: IoniconName
}

export function Pill({label, tone = 'neutral', icon}: PillProps) {
  const styles = useThemedStyles(kitStyles)
  const {fill, ink} = pillColors(useColors(), tone)
  return (
    <View style={[styles.pill, {backgroundColor: fill}]}>
      {icon && <Ionicon name={icon} size={12} color={ink} />}
      <Text style={[styles.pillLabel, {color: ink}]}>{label}</Text>
    </View>
  )
}

/**
 * Builds palette keys from the tone: "rose" gives roseSoft as fill and rose as ink. A new tone
 * therefore needs both keys in the palette, or its own case like neutral.
 */
const pillColors = (colors: ThemePalette, tone: PillTone) =>
  tone === 'neutral'
    ? {fill: colors.cream, ink: colors.muted}
    : {fill: colors[`${tone}Soft`], ink: colors[tone]}
