import Check from 'lucide-react-native/icons/check'
import Shuffle from 'lucide-react-native/icons/shuffle'
import {useCallback, useEffect, useRef} from 'react'
import {FlatList, Pressable, StyleSheet, View} from 'react-native'
import {AGENT_AVATAR_KEYS, getAgentAvatarKey} from '@/data/ai/avatarKeys'
import {AgentAvatar} from '@/people/AgentAvatar'
import {randomAgentAvatar} from '@/people/randomAvatar'
import {CloseButton} from '@/ui/kit/CloseButton'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {BottomWindow} from './AgentFormDialogs'
import {agentsCopy} from './copy'

interface AvatarPickerProps {
  /** Key of a built-in avatar, or another value such as an image URL. */
  selected: string
  visible: boolean
  onClose: () => void
  onSelect: (key: string) => void
}

const CIRCLE_SIZE = 62
const GAP = 10
const ITEM_WIDTH = CIRCLE_SIZE + GAP
const LAST_INDEX = AGENT_AVATAR_KEYS.length - 1
/** Time until the window has been laid out. */
const LAYOUT_DELAY_MS = 80

export function AvatarPicker({selected, visible, onClose, onSelect}: AvatarPickerProps) {
  const themed = useThemedStyles(pickerStyles)
  const {ink} = useColors()
  const selectedKey = getAgentAvatarKey(selected, selected)
  const choose = (key: string) => {
    onSelect(key)
    onClose()
  }
  return (
    <BottomWindow visible={visible} title={agentsCopy.avatar} animation="slide" onClose={onClose}>
      <View style={styles.header}>
        <Text accessibilityRole="header" style={themed.title}>
          {agentsCopy.avatar}
        </Text>
        <CloseButton label={agentsCopy.closeAvatar} onPress={onClose} />
      </View>
      <AvatarRow selectedKey={selectedKey} onChoose={choose} />
      <Pressable
        accessibilityRole="button"
        onPress={() => choose(randomAgentAvatar(selectedKey))}
        style={({pressed}) => [themed.shuffle, pressed && styles.pressed]}
      >
        <Shuffle size={18} color={ink} />
        <Text style={themed.shuffleLabel}>{agentsCopy.randomAvatar}</Text>
      </Pressable>
    </BottomWindow>
  )
}

interface AvatarRowProps {
  selectedKey: string
  onChoose: (key: string) => void
}

function AvatarRow({selectedKey, onChoose}: AvatarRowProps) {
  const list = useRef<FlatList<string>>(null)
  const selectedIndex = AGENT_AVATAR_KEYS.indexOf(selectedKey)
  const showSelected = useCallback(() => {
    if (selectedIndex === LAST_INDEX) list.current?.scrollToEnd({animated: false})
    else list.current?.scrollToIndex({index: selectedIndex, viewPosition: 0.5, animated: false})
  }, [selectedIndex])
  useEffect(() => {
    const frame = requestAnimationFrame(showSelected)
    const timer = setTimeout(showSelected, LAYOUT_DELAY_MS)
    return () => {
      cancelAnimationFrame(frame)
      clearTimeout(timer)
    }
  }, [showSelected])
  return (
    <FlatList
      ref={list}
      horizontal
      data={AGENT_AVATAR_KEYS}
      keyExtractor={key => key}
      getItemLayout={(_data, index) => ({length: ITEM_WIDTH, offset: ITEM_WIDTH * index, index})}
      initialScrollIndex={selectedIndex}
      onLayout={() => selectedIndex === LAST_INDEX && list.current?.scrollToEnd({animated: false})}
      onScrollToIndexFailed={({index}) =>
        list.current?.scrollToOffset({
          offset: Math.max(0, ITEM_WIDTH * index - 20),
          animated: false,
        })
      }
      showsHorizontalScrollIndicator={false}
      ListFooterComponent={<View style={styles.end} />}
      style={styles.list}
      renderItem={({item, index}) => (
        <AvatarItem
          avatar={item}
          number={index + 1}
          isSelected={item === selectedKey}
          onPress={() => onChoose(item)}
        />
      )}
    />
  )
}

interface AvatarItemProps {
  avatar: string
  /** Position in the list, starting at 1. */
  number: number
  isSelected: boolean
  onPress: () => void
}

function AvatarItem({avatar, number, isSelected, onPress}: AvatarItemProps) {
  const themed = useThemedStyles(pickerStyles)
  const {surface} = useColors()
  return (
    <View style={styles.item}>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={agentsCopy.avatarOf(number, AGENT_AVATAR_KEYS.length)}
        aria-pressed={isSelected}
        onPress={onPress}
        style={({pressed}) => [
          styles.circle,
          isSelected && themed.selected,
          pressed && styles.pressed,
        ]}
      >
        <AgentAvatar avatar={avatar} size={52} />
        {isSelected && (
          <View style={themed.badge}>
            <Check size={11} color={surface} strokeWidth={3} />
          </View>
        )}
      </Pressable>
    </View>
  )
}

const styles = StyleSheet.create({
  header: {flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between'},
  pressed: {opacity: 0.72},
  list: {flexGrow: 0, marginVertical: 16, marginHorizontal: -20, paddingHorizontal: 20},
  end: {width: 56},
  item: {width: ITEM_WIDTH},
  circle: {
    width: CIRCLE_SIZE,
    height: CIRCLE_SIZE,
    borderRadius: CIRCLE_SIZE / 2,
    borderWidth: 2,
    borderColor: 'transparent',
    alignItems: 'center',
    justifyContent: 'center',
  },
})

const pickerStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    title: {fontSize: 18, lineHeight: 24, fontWeight: '600', color: colors.ink},
    selected: {borderColor: colors.amber},
    badge: {
      position: 'absolute',
      top: -1,
      right: -1,
      width: 18,
      height: 18,
      borderRadius: 9,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.amber,
    },
    shuffle: {
      minHeight: 48,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'center',
      gap: 9,
    },
    shuffleLabel: {fontSize: 15, fontWeight: '600', color: colors.ink},
  })
