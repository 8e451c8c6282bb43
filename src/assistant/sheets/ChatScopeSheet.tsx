/*
 * Shows a sheet with a radio group in which the user picks all work or a single project as the
 * scope of the chat. The parent turns workspaces into entries with scopeContextsOf and passes them
 * in with the selected id. A press just reports the id through onSelect; the sheet neither stores
 * the choice nor closes itself, so the parent has to do both. Each row takes its accent from its
 * entry and uses it for the dot or icon and, when selected, for the label and the check mark.
 */
import type {LucideIcon} from 'lucide-react-native'
import Briefcase from 'lucide-react-native/icons/briefcase'
import Check from 'lucide-react-native/icons/check'
import {Pressable, ScrollView, StyleSheet, View} from 'react-native'
import type {Workspace} from '@/data/types'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {aiScreenCopy} from '../copy'
import {ALL_WORK, type ScopeId, getWorkspaceScopeId} from '../chat/chatScope'
import {hexToRgb} from '@/ui/theme/hexColors'
import {DragSheet} from './DragSheet'
import {SheetHead} from './SheetHead'

/**
 * A slow drag of 76 points still springs back; one beyond that slides the sheet down by 520 points
 * before it closes.
 */
const DRAG = {closeDistance: 76, exitDistance: 520, exitMs: 180}
const ALL_COLOR = '#F47A1F'
/**
 * Used for projects whose own colour is missing or can't be parsed.
 */
const PROJECT_COLOR = '#C8752A'

/**
 * One selectable project. The id is a scope id, not the plain workspace id, so it can be compared
 * with the selected scope directly.
 */
interface ScopeContext {
  id: ScopeId
  label: string
  group: 'projects'
  color: string
}

/**
 * Keeps the order of the workspaces. The check on the colour doesn't narrow its type, hence the
 * assertion; a missing colour takes the other branch.
 */
export const scopeContextsOf = (workspaces: readonly Workspace[]): ScopeContext[] =>
  workspaces.map(({id, name, color}) => ({
    id: getWorkspaceScopeId(id),
    label: name,
    group: 'projects',
    color: hexToRgb(color) ? color! : PROJECT_COLOR,
  }))

interface ChatScopeSheetProps {
  /**
   * The projects alone. The row for all work is built in, so it is there even if this list is
   * empty.
   */
  contexts: readonly ScopeContext[]
  /**
   * If this matches neither all work nor an entry, no row is checked.
   */
  selected: ScopeId
  visible: boolean
  onClose: () => void
  onSelect: (id: ScopeId) => void
}

/** Selects the assistant's scope: all work or one project. */
export function ChatScopeSheet({
  contexts,
  selected,
  visible,
  onClose,
  onSelect,
}: ChatScopeSheetProps) {
  const {scopeSheetTitle, scopeSheetSubtitle, general, allWork} = aiScreenCopy
  return (
    <DragSheet
      visible={visible}
      title={scopeSheetTitle}
      drag={DRAG}
      maxHeight="82%"
      onClose={onClose}
      head={<SheetHead icon={Briefcase} title={scopeSheetTitle} subtitle={scopeSheetSubtitle} />}
    >
      <ScrollView style={styles.list} showsVerticalScrollIndicator={false}>
        <View role="radiogroup" aria-label={scopeSheetTitle}>
          <Heading>{general}</Heading>
          <ChatScopeRow
            accent={ALL_COLOR}
            icon={Briefcase}
            label={allWork}
            selected={selected === ALL_WORK}
            onPress={() => onSelect(ALL_WORK)}
          />
          {contexts.length > 0 && <Heading>Workspace</Heading>}
          {contexts.map(({id, label, color}, index) => (
            <ChatScopeRow
              key={id}
              accent={color}
              label={label}
              selected={selected === id}
              separated={index < contexts.length - 1}
              onPress={() => onSelect(id)}
            />
          ))}
        </View>
      </ScrollView>
    </DragSheet>
  )
}

/**
 * Has the header role so that screen readers can tell the group titles from the options.
 */
function Heading({children}: {children: string}) {
  const themed = useThemedStyles(rowStyles)
  return (
    <Text accessibilityRole="header" style={themed.heading}>
      {children}
    </Text>
  )
}

/**
 * Without an icon, the row shows a dot in the accent colour, which is how projects are told from
 * all work.
 */
interface ChatScopeRowProps {
  accent: string
  icon?: LucideIcon
  label: string
  selected: boolean
  /**
   * Adds a small gap below the row. The sheet sets it for all projects but the last, so with three
   * projects for the first two.
   */
  separated?: boolean
  onPress: () => void
}

/**
 * The radio role and aria-checked tell screen readers what sighted users see from the colours and
 * the check mark. Later styles win, so the selected style overrides the row's border and
 * background.
 */
function ChatScopeRow({
  accent,
  icon: Icon,
  label,
  selected,
  separated = false,
  onPress,
}: ChatScopeRowProps) {
  const themed = useThemedStyles(rowStyles)
  const colors = useColors()
  return (
    <Pressable
      role="radio"
      aria-checked={selected}
      onPress={onPress}
      style={({pressed}) => [
        themed.row,
        selected && themed.selected,
        separated && styles.separated,
        pressed && styles.pressed,
      ]}
    >
      <View style={themed.tile}>
        {Icon ? (
          <Icon size={17} color={accent} />
        ) : (
          <View style={[styles.dot, {backgroundColor: accent}]} />
        )}
      </View>
      <TruncatedText numberOfLines={1} style={[themed.label, selected && {color: accent}]}>
        {label}
      </TruncatedText>
      <View style={[themed.circle, selected && {borderColor: accent, backgroundColor: accent}]}>
        {selected && <Check size={13} strokeWidth={2.6} color={colors.selectedInk} />}
      </View>
    </Pressable>
  )
}

/**
 * Styles that don't depend on the theme. The list may shrink but not grow, so a short list keeps
 * the sheet low and a long one scrolls within its maximum height.
 */
const styles = StyleSheet.create({
  list: {flexGrow: 0, flexShrink: 1},
  separated: {marginBottom: 2},
  pressed: {opacity: 0.72},
  dot: {width: 12, height: 12, borderRadius: 6},
})

/**
 * Styles that depend on the palette. The row has a transparent border from the start, so selecting
 * it colours the border without moving the content. The label takes the remaining width, which
 * keeps the circles aligned at the right edge.
 */
const rowStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    heading: {
      paddingTop: 8,
      paddingBottom: 6,
      fontSize: 12,
      lineHeight: 16,
      fontWeight: '500',
      color: colors.muted,
    },
    row: {
      minHeight: 48,
      paddingHorizontal: 10,
      paddingVertical: 6,
      borderRadius: 14,
      borderWidth: 1,
      borderColor: 'transparent',
      flexDirection: 'row',
      alignItems: 'center',
      gap: 10,
    },
    selected: {borderColor: colors.amberSoft, backgroundColor: colors.amberSoft},
    tile: {
      width: 30,
      height: 30,
      borderRadius: 9,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.cream,
    },
    label: {flex: 1, fontSize: 15, lineHeight: 20, color: colors.ink},
    circle: {
      width: 21,
      height: 21,
      borderRadius: 10.5,
      borderWidth: 1.5,
      borderColor: colors.creamStrong,
      alignItems: 'center',
      justifyContent: 'center',
    },
  })
