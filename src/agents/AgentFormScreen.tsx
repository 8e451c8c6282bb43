/*
 * Shows the page on which an agent is created or edited. The field values, loading, submitting and
 * errors come from useAgentForm. Edits go back to it through `change`, while the page itself only
 * remembers which window is open. Loading and a failed load replace the form but keep the header,
 * so the user can leave in each of these states.
 */
import {useIsFocused, useLocalSearchParams, useRouter} from 'expo-router'
import ArrowLeft from 'lucide-react-native/icons/arrow-left'
import Ellipsis from 'lucide-react-native/icons/ellipsis'
import {type ComponentRef, type ReactNode, useEffect, useRef, useState} from 'react'
import {
  ActivityIndicator,
  Keyboard,
  KeyboardAvoidingView,
  Pressable,
  ScrollView,
  StyleSheet,
  View,
} from 'react-native'
import {SafeAreaView} from 'react-native-safe-area-context'
import {AgentAvatar} from '@/people/AgentAvatar'
import {firstRouteParam} from '@/platform/routeParameter'
import {subscribeToEscapeKey} from '@/ui/backKey'
import {IconButton} from '@/ui/kit/IconButton'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text, TextInput} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {ActionsMenu, DeleteConfirmation} from './AgentFormDialogs'
import {AvatarPicker} from './AvatarPicker'
import {agentsCopy} from './copy'
import {InstructionsField} from './InstructionsField'
import {useAgentForm} from './useAgentForm'

/** Edits an agent, or creates one if `agentId` isn't set. */
export const AgentFormScreen = ({agentId}: {agentId?: string}) => (
  <SafeAreaView style={styles.fill}>
    <AgentFormPage key={agentId} agentId={agentId || undefined} />
  </SafeAreaView>
)

/**
 * One value instead of a flag per window, so two of them can't be open at once.
 */
type OpenWindow = 'avatar' | 'actions' | 'delete'

/**
 * The key set by AgentFormScreen remounts this page when the id changes, so an open window doesn't
 * carry over from one agent to another. An empty id arrives here as undefined, which means a new
 * agent.
 */
function AgentFormPage({agentId: openedId}: {agentId: string | undefined}) {
  const {returnTo} = useLocalSearchParams()
  // Only the exact value 'tasks-agents' leads back to the tasks. A missing or different one leads
  // to the agents.
  const returnsToTasks = firstRouteParam(returnTo) === 'tasks-agents'
  const model = useAgentForm({agentId: openedId, returnsToTasks})
  // From here on, the model's `agentId` and not `openedId` decides between editing and creating:
  // it selects the title, the submit label and whether the actions button appears. While `isBusy`
  // is true, the submit button shows its loading state and isn't disabled, even if `canSubmit` is
  // false.
  const {agentId, form, change, isBusy, error} = model
  const themed = useThemedStyles(formStyles)
  const colors = useColors()
  // Null means that no window is open. The menu moves on to the confirmation by replacing
  // 'actions' with 'delete', with no closed state in between. The confirmation then stays until
  // the promise of `model.remove` is fulfilled.
  const [openWindow, setOpenWindow] = useState<OpenWindow | null>(null)
  const closeWindow = () => setOpenWindow(null)
  // Lets the instructions field scroll the page to its end through `onShowEnd`.
  const page = useRef<ComponentRef<typeof ScrollView>>(null)
  // Receives the focus when the user submits the name, so that typing can go on in the next field.
  const instructions = useRef<ComponentRef<typeof TextInput>>(null)

  // Hooks must stay above this return and the next one, since React needs the same hooks in the
  // same order on every render.
  if (model.isLoading) {
    return (
      <>
        <Header title={agentsCopy.editTitle} returnsToTasks={returnsToTasks} />
        <View style={styles.center}>
          <ActivityIndicator color={colors.muted} />
        </View>
      </>
    )
  }
  // Checked after loading, so the spinner takes the place of an earlier error whenever the model
  // reports both.
  if (model.loadError) {
    return (
      <>
        <Header title={agentsCopy.editTitle} returnsToTasks={returnsToTasks} />
        <View style={styles.center}>
          <Text style={themed.loadError}>{model.loadError}</Text>
          <PrimaryButton icon="refresh" label={agentsCopy.retry} onPress={model.reload} />
        </View>
      </>
    )
  }
  // Follows the name as it is typed: an agent called "Ada" has the title "Ada", and clearing the
  // field brings back the general edit title. A new agent keeps the create title whatever its name
  // is.
  const title = agentId ? form.name || agentsCopy.editTitle : agentsCopy.createTitle
  return (
    <KeyboardAvoidingView behavior="padding" style={styles.fill}>
      <Header title={title} returnsToTasks={returnsToTasks}>
        {agentId && (
          <IconButton
            round
            icon={Ellipsis}
            iconSize={22}
            accessibilityLabel={agentsCopy.actions}
            disabled={isBusy}
            onPress={() => setOpenWindow('actions')}
            style={styles.plain}
          />
        )}
      </Header>
      <ScrollView
        ref={page}
        style={styles.fill}
        contentContainerStyle={styles.page}
        keyboardShouldPersistTaps="handled"
        keyboardDismissMode="interactive"
        showsVerticalScrollIndicator={false}
      >
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={agentsCopy.change}
          onPress={() => {
            // The keyboard is told to close first, and the picker opens one frame later, so the
            // two changes don't start in the same frame.
            Keyboard.dismiss()
            requestAnimationFrame(() => setOpenWindow('avatar'))
          }}
          style={({pressed}) => [styles.avatar, pressed && styles.pressed]}
        >
          <AgentAvatar avatar={form.avatar} name={form.name} size={88} />
          <View style={styles.avatarWords}>
            {!agentId && <Text style={themed.random}>{agentsCopy.random}</Text>}
            <Text style={themed.change}>{agentsCopy.change}</Text>
          </View>
        </Pressable>
        <View style={styles.field}>
          <Text style={themed.label}>{agentsCopy.name}</Text>
          <TextInput
            accessibilityLabel={agentsCopy.name}
            value={form.name}
            onChangeText={name => change({name})}
            placeholder={agentsCopy.namePlaceholder}
            placeholderTextColor={colors.faint}
            autoCapitalize="sentences"
            autoCorrect
            returnKeyType="next"
            submitBehavior="submit"
            onSubmitEditing={() => instructions.current?.focus()}
            style={themed.name}
          />
        </View>
        <InstructionsField
          ref={instructions}
          value={form.instructions}
          onChange={text => change({instructions: text})}
          reportSpeech={model.reportSpeech}
          onShowEnd={() => page.current?.scrollToEnd({animated: true})}
        />
      </ScrollView>
      <View style={themed.bottomBar}>
        {error !== '' && (
          <TruncatedText role="alert" numberOfLines={2} style={themed.error}>
            {error}
          </TruncatedText>
        )}
        <PrimaryButton
          label={agentId ? agentsCopy.save : agentsCopy.create}
          disabled={!model.canSubmit && !isBusy}
          loading={isBusy}
          onPress={model.submit}
        />
      </View>
      <AvatarPicker
        visible={openWindow === 'avatar'}
        selected={form.avatar}
        onSelect={avatar => change({avatar})}
        onClose={closeWindow}
      />
      <ActionsMenu
        visible={openWindow === 'actions'}
        onClose={closeWindow}
        onDuplicate={() => {
          // The menu closes at once and doesn't wait for the duplication to end.
          closeWindow()
          model.duplicate()
        }}
        onDelete={() => setOpenWindow('delete')}
      />
      <DeleteConfirmation
        visible={openWindow === 'delete'}
        busy={isBusy}
        onCancel={closeWindow}
        onConfirm={() => void model.remove().then(closeWindow)}
      />
    </KeyboardAvoidingView>
  )
}

interface HeaderProps {
  title: string
  returnsToTasks: boolean
  /**
   * What stands to the right of the title. Without it, an empty view 40 wide takes that place,
   * which keeps the title from shifting to the right.
   */
  children?: ReactNode
}

/**
 * The back button and the Escape key both run `goBack`. For example, a page opened by its URL with
 * returnTo=tasks-agents has nothing to go back to, so it is replaced by the tasks tab.
 */
function Header({title, returnsToTasks, children}: HeaderProps) {
  const themed = useThemedStyles(formStyles)
  const router = useRouter()
  // There is no previous screen if the page was opened by its URL.
  const goBack = () =>
    router.canGoBack()
      ? router.back()
      : router.replace(returnsToTasks ? '/(tabs)/tasks' : '/(tabs)/agents')
  // A screen can stay mounted beneath another one. Listening only while focused keeps a covered
  // page from reacting to Escape too.
  const isFocused = useIsFocused()
  // `goBack` is a new function on every render, so the effect depends on this callback instead.
  const handleEscape = useLatestCallback(goBack)
  // What subscribeToEscapeKey returns serves as the effect's cleanup, which React runs when the
  // focus changes or the header unmounts.
  useEffect(
    () => (isFocused ? subscribeToEscapeKey(handleEscape) : undefined),
    [isFocused, handleEscape],
  )
  return (
    <View style={styles.header}>
      <IconButton
        round
        icon={ArrowLeft}
        iconSize={22}
        accessibilityLabel={agentsCopy.back}
        onPress={goBack}
        style={styles.plain}
      />
      <Text accessibilityRole="header" numberOfLines={1} style={themed.title}>
        {title}
      </Text>
      {children || <View style={styles.noButton} />}
    </View>
  )
}

/**
 * `page` limits the fields to a width of 640 and centers them on wide screens.
 */
const styles = StyleSheet.create({
  fill: {flex: 1},
  center: {flex: 1, alignItems: 'center', justifyContent: 'center', gap: 16, padding: 32},
  header: {height: 60, paddingHorizontal: 12, flexDirection: 'row', alignItems: 'center', gap: 8},
  plain: {backgroundColor: 'transparent'},
  noButton: {width: 40},
  pressed: {opacity: 0.7},
  page: {
    width: '100%',
    maxWidth: 640,
    alignSelf: 'center',
    paddingHorizontal: 16,
    paddingTop: 8,
    paddingBottom: 20,
    gap: 20,
  },
  avatar: {alignSelf: 'center', alignItems: 'center', gap: 8},
  avatarWords: {alignItems: 'center'},
  field: {gap: 7},
})

/**
 * `bottomBar` repeats the maximum width of 640 and the side padding of 16 from `page`, so the
 * submit button lines up with the fields. Change both together. `title` takes all the room between
 * the header's two sides.
 */
const formStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    title: {
      flex: 1,
      fontSize: 18,
      lineHeight: 24,
      fontWeight: '600',
      textAlign: 'center',
      color: colors.ink,
    },
    loadError: {fontSize: 15, lineHeight: 21, textAlign: 'center', color: colors.muted},
    random: {fontSize: 13, lineHeight: 18, color: colors.muted},
    change: {fontSize: 14, lineHeight: 20, fontWeight: '600', color: colors.amber},
    label: {fontSize: 13, lineHeight: 18, fontWeight: '600', color: colors.ink},
    name: {
      minHeight: 50,
      paddingHorizontal: 14,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      fontSize: 16,
      color: colors.ink,
    },
    bottomBar: {
      width: '100%',
      maxWidth: 640,
      alignSelf: 'center',
      paddingHorizontal: 16,
      paddingTop: 10,
      paddingBottom: 12,
      gap: 8,
      backgroundColor: colors.background,
    },
    error: {fontSize: 13, lineHeight: 18, textAlign: 'center', color: colors.rose},
  })
