import Check from 'lucide-react-native/icons/check'
import {Pressable, StyleSheet, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {useTranslation} from '@/i18n/i18n'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {TASK_SORT_OPTIONS, type TaskSortKey} from './constants'
import {tasksScreenCopy} from './copy'
import {SheetFrame} from './SheetFrame'

interface SortSheetProps {
  visible: boolean
  sort: TaskSortKey
  onChoose: (sort: TaskSortKey) => void
  onClose: () => void
}

export function SortSheet({visible, sort, onChoose, onClose}: SortSheetProps) {
  const {t} = useTranslation()
  const styles = useThemedStyles(sortStyles)
  const colors = useColors()
  const {bottom} = useSafeAreaInsets()
  return (
    <SheetFrame fitContent visible={visible} onClose={onClose} title={tasksScreenCopy.sorting}>
      <View role="radiogroup" style={[styles.body, {paddingBottom: Math.max(bottom, 12) + 8}]}>
        <Text accessibilityRole="header" style={styles.title}>
          {tasksScreenCopy.sorting}
        </Text>
        {TASK_SORT_OPTIONS.map(({value, labelKey}) => (
          <Pressable
            key={value}
            role="radio"
            aria-checked={value === sort}
            onPress={() => onChoose(value)}
            style={({pressed}) => [
              styles.row,
              value === sort && styles.current,
              pressed && styles.pressed,
            ]}
          >
            <Text numberOfLines={1} style={styles.label}>
              {t(labelKey)}
            </Text>
            {value === sort && <Check size={18} color={colors.ink} strokeWidth={2.3} />}
          </Pressable>
        ))}
      </View>
    </SheetFrame>
  )
}

const sortStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    body: {paddingHorizontal: 16, gap: 2},
    title: {paddingBottom: 10, fontSize: 20, fontWeight: '600', color: colors.ink},
    row: {
      minHeight: 48,
      paddingHorizontal: 14,
      borderRadius: 14,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 10,
    },
    current: {backgroundColor: colors.cream},
    label: {flex: 1, fontSize: 15, fontWeight: '500', color: colors.ink},
    pressed: {opacity: 0.7},
  })
