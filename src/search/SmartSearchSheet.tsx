import type {LucideIcon} from 'lucide-react-native'
import CalendarDays from 'lucide-react-native/icons/calendar-days'
import FileText from 'lucide-react-native/icons/file-text'
import ListChecks from 'lucide-react-native/icons/list-checks'
import RefreshCw from 'lucide-react-native/icons/refresh-cw'
import Search from 'lucide-react-native/icons/search'
import {type ReactNode, useState} from 'react'
import {ActivityIndicator, Pressable, StyleSheet, View} from 'react-native'
import type {Workspace} from '@/data/types'
import {Button} from '@/ui/kit/Button'
import {AIIcon} from '@/ui/marks/AIIcon'
import {Sheet} from '@/ui/Sheet'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text, TextInput} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {searchCopy} from './copy'
import type {SearchedRecord, SmartSearchResult} from './results'
import {type SmartSearchParams, useSmartSearch} from './useSmartSearch'

export interface SearchSheetProps {
  visible: boolean
  /** Initial text of the field. It isn't searched automatically. */
  initialQuery?: string
  workspaces: readonly Workspace[]
  onClose: () => void
}

type SmartSearchSheetProps<Item> = SearchSheetProps & SmartSearchParams<Item>

const LOOKS = {
  tasks: {icon: ListChecks, height: '78%', bottomSpace: 96},
  notes: {icon: FileText, height: '82%', bottomSpace: 144},
  events: {icon: CalendarDays, height: '82%', bottomSpace: 144},
}

/** AI search by meaning in all projects. Each opening has new state. */
export function SmartSearchSheet<Item extends SearchedRecord>(props: SmartSearchSheetProps<Item>) {
  const {visible} = props
  const {name} = props.kind
  const {height, bottomSpace} = LOOKS[name]
  const [showing, setShowing] = useState({visible, number: 0})
  if (showing.visible !== visible) {
    setShowing({visible, number: showing.number + Number(visible)})
  }
  return (
    <Sheet
      visible={visible}
      title={searchCopy[name].title}
      onClose={props.onClose}
      snapPoints={[height]}
      // Fixed height, because the states have different heights and the sheet would jump.
      fillSnapPoint
      contentPaddingBottom={bottomSpace}
    >
      <SearchBody key={showing.number} {...props} />
    </Sheet>
  )
}

function SearchBody<Item extends SearchedRecord>(props: SmartSearchSheetProps<Item>) {
  const {initialQuery = ''} = props
  const {name} = props.kind
  const {icon: Icon} = LOOKS[name]
  const themed = useThemedStyles(searchStyles)
  const colors = useColors()
  const texts = searchCopy[name]
  const [query, setQuery] = useState(initialQuery)
  const {outcome, openingId, find, retry, open} = useSmartSearch(props)
  const isLoading = outcome.status === 'loading'
  const canSearch = query.trim() !== '' && !isLoading
  const testID = (part: string) => `${name}-smart-search-${part}`
  return (
    <View testID={testID('sheet')} style={styles.body}>
      <View style={styles.line}>
        <AIIcon size={30} />
        <Text style={themed.subtitle}>{texts.subtitle}</Text>
      </View>
      <View style={themed.field}>
        <Search size={18} color={colors.muted} />
        <TextInput
          testID={testID('input')}
          accessibilityLabel={texts.queryLabel}
          value={query}
          onChangeText={setQuery}
          editable={!isLoading}
          placeholder={texts.placeholder}
          placeholderTextColor={colors.faint}
          autoCapitalize="sentences"
          returnKeyType="search"
          enterKeyHint="search"
          onSubmitEditing={() => find(query)}
          style={themed.input}
        />
      </View>
      <Button
        testID={testID('submit')}
        label={searchCopy.findBySense}
        icon={AIIcon}
        iconSize={20}
        loading={isLoading}
        disabled={!canSearch}
        disabledOpacity={0.46}
        onPress={() => find(query)}
      />

      <View aria-live="polite">
        {outcome.status === 'initial' && (
          <Message picture={<Icon size={22} color={colors.muted} />} text={texts.hint} />
        )}
        {isLoading && (
          <Message
            testID={testID('loading')}
            picture={<ActivityIndicator color={colors.muted} />}
            text={texts.searching}
          />
        )}
        {outcome.status === 'empty' && (
          <Message
            testID={testID('empty')}
            picture={<AIIcon size={30} />}
            title={texts.empty}
            text={searchCopy.tryOtherQuery}
          />
        )}
        {outcome.status === 'error' && (
          <Message
            testID={testID('error')}
            title={searchCopy.searchFailed}
            text={searchCopy.checkConnection}
          >
            <Button
              testID={testID('retry')}
              tone="soft"
              label={searchCopy.retry}
              accessibilityLabel={texts.retryLabel}
              icon={RefreshCw}
              onPress={retry}
            />
          </Message>
        )}
        {outcome.status === 'results' && (
          <Text testID={testID('count')} style={themed.count}>
            {texts.found(outcome.results.length)}
          </Text>
        )}
      </View>

      {outcome.status === 'results' &&
        outcome.results.map(result => (
          <ResultCard
            key={result.id}
            testID={testID(`result-${result.id}`)}
            result={result}
            icon={Icon}
            isOpening={result.id === openingId}
            disabled={openingId !== null}
            onPress={() => open(result)}
          />
        ))}
    </View>
  )
}

interface ResultCardProps {
  result: SmartSearchResult<unknown>
  icon: LucideIcon
  isOpening: boolean
  disabled: boolean
  testID: string
  onPress: () => void
}

function ResultCard({result, icon: Icon, isOpening, disabled, testID, onPress}: ResultCardProps) {
  const themed = useThemedStyles(searchStyles)
  const {muted} = useColors()
  const {title, workspaceName, dateLabel, snippet} = result
  return (
    <Pressable
      testID={testID}
      accessibilityRole="button"
      accessibilityLabel={searchCopy.openResult(title)}
      aria-busy={isOpening}
      disabled={disabled}
      onPress={onPress}
      style={({pressed}) => [themed.card, pressed && styles.pressed]}
    >
      <View style={themed.cardIcon}>
        {isOpening ? (
          <ActivityIndicator size="small" color={muted} />
        ) : (
          <Icon size={18} color={muted} />
        )}
      </View>
      <View style={styles.words}>
        <TruncatedText numberOfLines={2} style={themed.cardTitle}>
          {title}
        </TruncatedText>
        <TruncatedText numberOfLines={1} style={themed.cardLine}>
          {workspaceName}
        </TruncatedText>
        {dateLabel !== '' && (
          <TruncatedText numberOfLines={1} style={themed.cardLine}>
            {dateLabel}
          </TruncatedText>
        )}
        {snippet !== '' && (
          <TruncatedText numberOfLines={3} style={themed.snippet}>
            {snippet}
          </TruncatedText>
        )}
      </View>
    </Pressable>
  )
}

interface MessageProps {
  picture?: ReactNode
  title?: string
  text: string
  testID?: string
  children?: ReactNode
}

function Message({picture, title, text, testID, children}: MessageProps) {
  const themed = useThemedStyles(searchStyles)
  return (
    <View testID={testID} style={styles.message}>
      {picture}
      {title !== undefined && <Text style={themed.messageTitle}>{title}</Text>}
      <Text style={themed.messageText}>{text}</Text>
      {children}
    </View>
  )
}

const styles = StyleSheet.create({
  body: {gap: 12},
  line: {flexDirection: 'row', alignItems: 'center', gap: 10},
  pressed: {opacity: 0.72},
  words: {flex: 1, minWidth: 0, gap: 2},
  message: {alignItems: 'center', gap: 8, paddingHorizontal: 16, paddingVertical: 24},
})

const searchStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    subtitle: {flex: 1, fontSize: 14, lineHeight: 19, color: colors.muted},
    field: {
      minHeight: 48,
      paddingHorizontal: 14,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 10,
    },
    input: {flex: 1, minWidth: 0, minHeight: 46, fontSize: 15, color: colors.ink},
    count: {fontSize: 13, fontWeight: '600', color: colors.muted},
    card: {
      padding: 14,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      flexDirection: 'row',
      gap: 12,
    },
    cardIcon: {
      width: 34,
      height: 34,
      borderRadius: radii.md,
      backgroundColor: colors.cream,
      alignItems: 'center',
      justifyContent: 'center',
    },
    cardTitle: {fontSize: 15, fontWeight: '600', color: colors.ink},
    cardLine: {fontSize: 12, color: colors.muted},
    snippet: {marginTop: 4, fontSize: 13, lineHeight: 18, color: colors.text},
    messageTitle: {fontSize: 16, fontWeight: '600', textAlign: 'center', color: colors.ink},
    messageText: {fontSize: 14, lineHeight: 20, textAlign: 'center', color: colors.muted},
  })
