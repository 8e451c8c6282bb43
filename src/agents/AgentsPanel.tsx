import {BottomSheetScrollView} from '@gorhom/bottom-sheet'
import ArrowLeft from 'lucide-react-native/icons/arrow-left'
import Plus from 'lucide-react-native/icons/plus'
import RotateCw from 'lucide-react-native/icons/rotate-cw'
import {type ReactNode, useCallback, useEffect, useState} from 'react'
import {
  ActivityIndicator,
  Image,
  Pressable,
  ScrollView,
  StyleSheet,
  useWindowDimensions,
  View,
} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {useDataSelector} from '@/data/context'
import type {AiAgent} from '@/data/types'
import {IconButton} from '@/ui/kit/IconButton'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {StateMessage} from '@/ui/kit/StateMessage'
import {AIIcon} from '@/ui/marks/AIIcon'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {AGENT_ROW_HEIGHT, AgentRow} from './AgentRow'
import {agentsCopy} from './copy'

interface AgentsPanelProps {
  /** ID of the agent whose row is highlighted for a moment. */
  highlightedId?: string | null
  onClose: () => void
  onCreate: () => void
  onOpenAgent: (agent: AiAgent) => void
  presentation?: 'screen' | 'sheet'
}

const ROW_GAP = 12
const HEADER_HEIGHT = 64
const SHEET_HANDLE = 24
const EMPTY_HEIGHT = 320

/** Returns the height that shows the whole list, up to 80% of the window. */
function getAgentsSheetHeight(agentCount: number, windowHeight: number, bottomInset: number) {
  const content =
    agentCount > 0 ? 4 + AGENT_ROW_HEIGHT * agentCount + ROW_GAP * (agentCount - 1) : EMPTY_HEIGHT
  const preferredHeight = SHEET_HANDLE + HEADER_HEIGHT + content + Math.max(bottomInset, 16)
  return Math.min(Math.round(windowHeight * 0.8), preferredHeight)
}

export function useAgentsSheetHeight() {
  const count = useDataSelector(data => data.aiAgents.length)
  return getAgentsSheetHeight(count, useWindowDimensions().height, useSafeAreaInsets().bottom)
}

/** Lists the account's agents, on a separate screen or in a sheet. */
export function AgentsPanel({
  highlightedId,
  onClose,
  onCreate,
  onOpenAgent,
  presentation = 'screen',
}: AgentsPanelProps) {
  const {agents, isLoading, hasFailed, retry} = useAgents()
  const {muted} = useColors()
  const isSheet = presentation === 'sheet'
  return (
    <View style={styles.panel}>
      <Header onBack={isSheet ? undefined : onClose} onCreate={onCreate} />
      {agents.length > 0 ? (
        <Rows isSheet={isSheet}>
          {hasFailed && <FailureRow onRetry={retry} />}
          {agents.map(agent => (
            <AgentRow
              key={agent.id}
              agent={agent}
              highlighted={agent.id === highlightedId}
              onPress={onOpenAgent}
            />
          ))}
        </Rows>
      ) : isLoading ? (
        <View style={styles.center}>
          <ActivityIndicator color={muted} />
        </View>
      ) : hasFailed ? (
        <StateMessage
          style={styles.center}
          title={agentsCopy.loadingFailed}
          text={agentsCopy.loadingFailedBody}
        >
          <PrimaryButton icon="refresh" label={agentsCopy.retry} onPress={retry} />
        </StateMessage>
      ) : (
        <StateMessage
          style={styles.center}
          picture={isSheet ? <Artwork /> : <AIIcon size={84} />}
          title={agentsCopy.emptyTitle}
          text={agentsCopy.emptyBody}
        >
          <PrimaryButton label={agentsCopy.create} onPress={onCreate} />
        </StateMessage>
      )}
    </View>
  )
}

function useAgents() {
  const agents = useDataSelector(data => data.aiAgents)
  const loadAccountAiAgents = useDataSelector(data => data.loadAccountAiAgents)
  const [isLoading, setLoading] = useState(agents.length === 0)
  const [hasFailed, setFailed] = useState(false)
  const load = useCallback(
    async (force: boolean) => {
      setFailed(false)
      setLoading(true)
      try {
        await loadAccountAiAgents({force})
      } catch {
        setFailed(true)
      }
      setLoading(false)
    },
    [loadAccountAiAgents],
  )
  useEffect(() => void load(false), [load])
  return {agents, isLoading, hasFailed, retry: () => void load(true)}
}

function Header({onBack, onCreate}: {onBack?: () => void; onCreate: () => void}) {
  const themed = useThemedStyles(panelStyles)
  return (
    <View style={styles.header}>
      {onBack ? (
        <IconButton
          round
          icon={ArrowLeft}
          iconSize={22}
          accessibilityLabel={agentsCopy.back}
          onPress={onBack}
          style={styles.plain}
        />
      ) : (
        <View style={styles.noButton} />
      )}
      <Text accessibilityRole="header" numberOfLines={1} style={themed.heading}>
        {agentsCopy.title}
      </Text>
      <IconButton
        round
        icon={Plus}
        iconSize={20}
        accessibilityLabel={agentsCopy.create}
        onPress={onCreate}
      />
    </View>
  )
}

function Rows({isSheet, children}: {isSheet: boolean; children: ReactNode}) {
  const bottom = Math.max(useSafeAreaInsets().bottom, 16)
  const Scroll = isSheet ? BottomSheetScrollView : ScrollView
  return (
    <Scroll
      bounces={!isSheet}
      showsVerticalScrollIndicator={false}
      style={styles.scroll}
      contentContainerStyle={[
        styles.rows,
        {paddingBottom: isSheet ? bottom : TAB_BAR_HEIGHT + bottom},
      ]}
    >
      {children}
    </Scroll>
  )
}

/** Shown above the list if refreshing it failed. */
function FailureRow({onRetry}: {onRetry: () => void}) {
  const themed = useThemedStyles(panelStyles)
  const {amber} = useColors()
  return (
    <Pressable
      accessibilityRole="button"
      onPress={onRetry}
      style={({pressed}) => [themed.failure, pressed && styles.pressed]}
    >
      <TruncatedText numberOfLines={2} style={themed.failureText}>
        {agentsCopy.loadingFailedBody}
      </TruncatedText>
      <RotateCw size={18} color={amber} />
    </Pressable>
  )
}

/** Crops the image, which has wide empty margins. */
function Artwork() {
  const {ink} = useColors()
  return (
    <View style={styles.artwork}>
      <Image
        source={require('../../assets/images/agent-actions/agents-empty.png')}
        resizeMode="contain"
        tintColor={ink}
        style={styles.picture}
      />
    </View>
  )
}

const TAB_BAR_HEIGHT = 84

const styles = StyleSheet.create({
  panel: {flex: 1, width: '100%', maxWidth: 760, alignSelf: 'center'},
  header: {
    height: HEADER_HEIGHT,
    paddingHorizontal: 16,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
  },
  plain: {backgroundColor: 'transparent'},
  noButton: {width: 40},
  pressed: {opacity: 0.7},
  scroll: {flex: 1},
  rows: {paddingTop: 4, paddingHorizontal: 16, gap: ROW_GAP},
  center: {
    flex: 1,
    paddingHorizontal: 32,
    paddingBottom: 40,
    alignItems: 'center',
    justifyContent: 'center',
  },
  artwork: {
    width: 84,
    height: 84,
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
  },
  picture: {width: 182, height: 182},
})

const panelStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    heading: {
      flex: 1,
      fontSize: 20,
      lineHeight: 26,
      fontWeight: '600',
      textAlign: 'center',
      color: colors.ink,
    },
    failure: {
      paddingHorizontal: 14,
      paddingVertical: 11,
      borderRadius: radii.lg,
      backgroundColor: colors.amberSoft,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 10,
    },
    failureText: {flex: 1, fontSize: 13, lineHeight: 18, color: colors.text},
  })
