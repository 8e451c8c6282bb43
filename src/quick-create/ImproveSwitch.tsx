import CircleHelp from 'lucide-react-native/icons/circle-question-mark'
import {useState} from 'react'
import {Pressable, StyleSheet, Switch, View} from 'react-native'
import {switchThumbProps} from '@/ui/kit/platformProps'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {quickCreateCopy} from './copy'

interface ImproveSwitchProps {
  value: boolean
  /** Set while recording: the setting can't change then. */
  disabled: boolean
  onChange: (value: boolean) => void
}

/** Switch for letting the AI improve the wording, with an explanation. */
export function ImproveSwitch({value, disabled, onChange}: ImproveSwitchProps) {
  const styles = useThemedStyles(switchStyles)
  const colors = useColors()
  const [isExplained, setExplained] = useState(false)
  const {improveWithAi, improveWithAiWhat, improveExplainer} = quickCreateCopy
  const {improveLockedHint, improveEnableHint} = quickCreateCopy
  return (
    <View>
      {isExplained && (
        <View style={styles.explainer} accessibilityLiveRegion="polite">
          <Text style={styles.explainerText}>{improveExplainer}</Text>
        </View>
      )}
      <View style={styles.row}>
        <Text style={[styles.label, disabled && styles.dimmed]}>{improveWithAi}</Text>
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={improveWithAiWhat}
          aria-expanded={isExplained}
          hitSlop={8}
          onPress={() => setExplained(!isExplained)}
          style={({pressed}) => [styles.help, pressed && styles.dimmed]}
        >
          <CircleHelp size={18} color={colors.muted} />
        </Pressable>
        <Switch
          accessibilityLabel={improveWithAi}
          accessibilityHint={disabled ? improveLockedHint : improveEnableHint}
          disabled={disabled}
          value={value}
          onValueChange={onChange}
          trackColor={{false: colors.creamStrong, true: colors.green}}
          {...switchThumbProps(colors.surface)}
        />
      </View>
    </View>
  )
}

const switchStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: {minHeight: 44, flexDirection: 'row', alignItems: 'center', gap: 4},
    label: {flexShrink: 1, fontSize: 15, fontWeight: '500', color: colors.ink},
    dimmed: {opacity: 0.5},
    help: {
      width: 32,
      height: 32,
      marginRight: 'auto',
      alignItems: 'center',
      justifyContent: 'center',
    },
    explainer: {
      padding: 12,
      borderRadius: 14,
      backgroundColor: colors.cream,
      pointerEvents: 'none',
    },
    explainerText: {fontSize: 13, lineHeight: 18, color: colors.text},
  })
