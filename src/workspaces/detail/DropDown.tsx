/*
 * Builds a menu card anchored to its trigger, plus the rows such a card can hold. The caller
 * attaches the returned ref to the trigger, calls open on press and places the result of render in
 * its own tree. Opening first measures the trigger and then stores the resulting rectangle; that
 * stored value serves both as the open flag and as the card's position.
 */
import type {LucideIcon} from 'lucide-react-native'
import {type ComponentRef, type ReactNode, useRef, useState} from 'react'
import {Pressable, StyleSheet, View} from 'react-native'
import {useTranslation} from '@/i18n/i18n'
import {CardPopover} from '@/tasks/card/CardPopover'
import {type AnchorRect, measureAnchor} from '@/ui/measureAnchor'
import {PICKER_CARD_WIDTH, pickerCard} from '@/ui/pickerCard'
import {Text} from '@/ui/Text'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'

/** State of a drop-down menu that opens beside its trigger. */
export function useDropDown(title: string) {
  const {t} = useTranslation()
  const card = useThemedStyles(pickerCard)
  const trigger = useRef<ComponentRef<typeof View>>(null)
  // Null means closed. An object with a null anchor still means open, just without a known
  // position, so test opened and not opened.anchor.
  const [opened, setOpened] = useState<{anchor: AnchorRect | null} | null>(null)
  const close = () => setOpened(null)
  return {
    trigger,
    isOpen: opened !== null,
    open: () => void measureAnchor(trigger.current).then(anchor => setOpened({anchor})),
    close,
    // Returns a press handler instead of running anything now. It closes the menu before act, so a
    // sheet that act opens comes after the closing.
    closeAnd: (act: () => void) => () => {
      close()
      act()
    },
    render: (content: ReactNode) =>
      opened && (
        <CardPopover
          title={title}
          anchor={opened.anchor}
          fallbackSize={{width: PICKER_CARD_WIDTH, height: 120}}
          closeLabel={t('common.close')}
          onClose={close}
        >
          <View style={card}>{content}</View>
        </CardPopover>
      ),
  }
}

interface MenuRowProps {
  Icon: LucideIcon
  label: string
  color?: string
  onPress: () => void
}

export function MenuRow({Icon, label, color, onPress}: MenuRowProps) {
  const {ink} = useColors()
  return (
    <Pressable
      accessibilityRole="button"
      onPress={onPress}
      style={({pressed}) => [styles.row, pressed && styles.pressed]}
    >
      <Icon size={18} color={color ?? ink} />
      <Text style={[styles.label, {color: color ?? ink}]}>{label}</Text>
    </Pressable>
  )
}

const styles = StyleSheet.create({
  row: {minHeight: 46, paddingHorizontal: 8, flexDirection: 'row', alignItems: 'center', gap: 11},
  label: {flex: 1, fontSize: 15, fontWeight: '500'},
  pressed: {opacity: 0.7},
})
