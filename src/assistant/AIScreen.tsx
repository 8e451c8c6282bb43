import {useIsFocused, useLocalSearchParams, useRouter} from 'expo-router'
import MessageCircle from 'lucide-react-native/icons/message-circle'
import {Pressable, ScrollView, StyleSheet, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {AuthBanner} from '@/auth/AuthBanner'
import {useAuth} from '@/auth/AuthProvider'
import {useAiConsent} from '@/auth/consent/context'
import {TEXT_CONSENT_REQUEST} from '@/auth/consent/textConsentRequest'
import {useDataSelector} from '@/data/context'
import {firstRouteParam} from '@/platform/routeParameter'
import {Screen} from '@/ui/kit/Screen'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useBackKey} from '@/ui/useBackKey'
import {useKeyboardLift} from '@/ui/useKeyboardLift'
import {ViewSwitch} from '@/ui/ViewSwitch'
import {AiConsentDisabledScreen} from './AiConsentDisabledScreen'
import type {Conversation, ConversationState} from './chat/conversation'
import {ProjectManagerChat} from './chat/ProjectManagerChat'
import {aiScreenCopy} from './copy'
import {PmProjectDashboard} from './pm/PmProjectDashboard'
import {PmProjectDetail} from './pm/PmProjectDetail'
import {PmScreenErrorBoundary} from './pm/PmScreenErrorBoundary'
import {useProjectManager} from './pm/useProjectManager'
import {ChatMenuSheet} from './sheets/ChatMenuSheet'
import {ChatScopeSheet, scopeContextsOf} from './sheets/ChatScopeSheet'
import {HistorySheet} from './sheets/HistorySheet'
import {useConversation} from './useConversation'

/** The AI tab. It sends no requests until the user has given AI consent. */
export function AIScreen() {
  const {user} = useAuth()
  const {hasAiConsent, requestAiConsent} = useAiConsent()
  if (hasAiConsent) return <AIScreenContent key={user?.id ?? 'signed-out'} />
  return <AiConsentDisabledScreen onEnable={() => void requestAiConsent(TEXT_CONSENT_REQUEST)} />
}

function AIScreenContent() {
  const {conversation, state} = useConversation()
  const router = useRouter()
  const givenId = firstRouteParam(useLocalSearchParams().pmProjectId)?.trim() || null
  // A project created on this device gets a new ID from the service while its page is open.
  const selectedId = useDataSelector(data => givenId && data.getCurrentId(givenId))
  const select = (workspaceId: string | null) =>
    router.setParams({pmProjectId: workspaceId ?? undefined})
  const manager = useProjectManager(selectedId)

  const isFocused = useIsFocused()
  useBackKey(isFocused && selectedId !== null, () => select(null))
  useBackKey(isFocused && state.isOpen, conversation.close)
  return (
    <ViewSwitch view={state.isOpen ? 'chat' : (selectedId ?? 'projects')}>
      {state.isOpen ? (
        <ChatView conversation={conversation} state={state} />
      ) : (
        <ProjectManagerView
          conversation={conversation}
          manager={manager}
          selectedId={selectedId}
          onSelect={select}
        />
      )}
    </ViewSwitch>
  )
}

function ChatView({conversation, state}: {conversation: Conversation; state: ConversationState}) {
  const {bottom} = useSafeAreaInsets()
  const lift = useKeyboardLift()
  const workspaces = useDataSelector(data => data.workspaces)
  const closeSheet = () => conversation.showSheet(null)
  return (
    <Screen scroll={false} showHeader={false} footerSpace={false}>
      <AuthBanner />
      <View style={[styles.chat, {paddingBottom: lift > 0 ? lift : Math.max(bottom + 96, 112)}]}>
        <ProjectManagerChat conversation={conversation} state={state} />
      </View>
      <HistorySheet
        visible={state.sheet === 'history'}
        onClose={closeSheet}
        onDelete={conversation.deleteSession}
        onSelect={conversation.openSession}
      />
      <ChatMenuSheet
        visible={state.sheet === 'menu'}
        hasActiveChat={state.sessionId !== null}
        onClose={closeSheet}
        onDelete={() => void conversation.deleteActive()}
        onNewChat={conversation.startNew}
      />
      <ChatScopeSheet
        visible={state.sheet === 'scope'}
        contexts={scopeContextsOf(workspaces)}
        selected={state.scopeId}
        onClose={closeSheet}
        onSelect={conversation.pickScope}
      />
    </Screen>
  )
}

interface ProjectManagerViewProps {
  conversation: Conversation
  manager: ReturnType<typeof useProjectManager>
  selectedId: string | null
  onSelect: (workspaceId: string | null) => void
}

function ProjectManagerView({
  conversation,
  manager,
  selectedId,
  onSelect,
}: ProjectManagerViewProps) {
  const workspaces = useDataSelector(data => data.workspaces)
  const isLoading = useDataSelector(data => data.isLoading)
  const portfolio = useDataSelector(data => data.aiState.pm.portfolio)
  const project = useDataSelector(data =>
    selectedId === null ? undefined : data.aiState.pm.projectsByWorkspaceId[selectedId],
  )
  const selected = workspaces.find(({id}) => id === selectedId)
  const {bottom} = useSafeAreaInsets()
  const buttonBottom = selectedId === null ? Math.max(bottom + 84, 108) : null
  return (
    <Screen scroll={false} showHeader={false} footerSpace={false}>
      <AuthBanner />
      <ScrollView
        key={selected?.id}
        showsVerticalScrollIndicator={false}
        style={styles.page}
        contentContainerStyle={[
          styles.pageContent,
          // Extra space, so that the chat button doesn't cover the last project's switch.
          buttonBottom !== null && {paddingBottom: buttonBottom + CHAT_BUTTON_SIZE + 6},
        ]}
      >
        <PmScreenErrorBoundary>
          {selected ? (
            <PmProjectDetail
              workspace={selected}
              state={project}
              onBack={() => onSelect(null)}
              onRefresh={() => manager.refreshProject(selected.id)}
              onRetryLoad={() => manager.retryProject(selected.id)}
              onOpenChat={() => conversation.discussProject(selected.id)}
            />
          ) : (
            <PmProjectDashboard
              workspaces={workspaces}
              isWorkspacesLoading={isLoading}
              portfolioState={portfolio}
              onRefreshSummary={manager.refreshSummary}
              onRetryLoad={manager.retryPortfolio}
              onSelectProject={({id}) => onSelect(id)}
              onAutoPmChange={manager.setAutoPm}
            />
          )}
        </PmScreenErrorBoundary>
      </ScrollView>
      {buttonBottom !== null && <ChatButton bottom={buttonBottom} onPress={conversation.reopen} />}
    </Screen>
  )
}

const CHAT_BUTTON_SIZE = 68

function ChatButton({bottom, onPress}: {bottom: number; onPress: () => void}) {
  const themed = useThemedStyles(buttonStyles)
  const colors = useColors()
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={aiScreenCopy.openChat}
      hitSlop={6}
      onPress={onPress}
      style={({pressed}) => [styles.chatButton, {bottom}, pressed && styles.pressed]}
    >
      <View style={themed.face}>
        <MessageCircle size={22} color={colors.ink} />
      </View>
    </Pressable>
  )
}

const styles = StyleSheet.create({
  chat: {flex: 1, minHeight: 0},
  page: {flex: 1},
  pageContent: {paddingTop: 6, paddingBottom: 112},
  chatButton: {
    position: 'absolute',
    right: 16,
    width: CHAT_BUTTON_SIZE,
    height: CHAT_BUTTON_SIZE,
    alignItems: 'center',
    justifyContent: 'center',
    // Rounds the keyboard focus ring.
    borderRadius: 24,
  },
  pressed: {opacity: 0.78},
})

const buttonStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    face: {
      width: 54,
      height: 54,
      borderRadius: 18,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      alignItems: 'center',
      justifyContent: 'center',
      boxShadow: '0 6px 18px rgba(17, 24, 39, 0.16)',
    },
  })
