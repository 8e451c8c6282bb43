import Check from 'lucide-react-native/icons/check'
import ChevronRight from 'lucide-react-native/icons/chevron-right'
import FileText from 'lucide-react-native/icons/file-text'
import RotateCw from 'lucide-react-native/icons/rotate-cw'
import TriangleAlert from 'lucide-react-native/icons/triangle-alert'
import type {ReactNode} from 'react'
import {StyleSheet, View} from 'react-native'
import type {TaskRun} from '@/data/model/aiTypes'
import {Button} from '@/ui/kit/Button'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {taskRunCopy} from './copy'

/** Panels for the outcome of a run, and for a run that waits without a question. */

interface PanelProps {
  icon: ReactNode
  title: string
  body: string
  /** How urgently screen readers announce the panel. */
  live: 'polite' | 'assertive'
  children?: ReactNode
}

function Panel({icon, title, body, live, children}: PanelProps) {
  const styles = useThemedStyles(panelStyles)
  return (
    <View aria-live={live} style={styles.panel}>
      <View style={styles.heading}>
        {icon}
        <Text accessibilityRole="header" style={styles.title}>
          {title}
        </Text>
      </View>
      <Text style={styles.body}>{body}</Text>
      {children}
    </View>
  )
}

function Warning() {
  const {rose} = useColors()
  return <TriangleAlert size={22} color={rose} />
}

export function CompletedPanel({children}: {children?: ReactNode}) {
  const styles = useThemedStyles(panelStyles)
  const colors = useColors()
  const disc = (
    <View style={styles.disc}>
      <Check size={15} color={colors.surface} strokeWidth={3} />
    </View>
  )
  return (
    <Panel
      icon={disc}
      title={taskRunCopy.completedTitle}
      body={taskRunCopy.completedBody}
      live="polite"
    >
      {children}
    </Panel>
  )
}

const REASSIGNED = 'TASK_ASSIGNMENT_CHANGED'

function getCancelTexts(reason: string | null) {
  const copy = taskRunCopy
  if (reason === 'INPUT_TIMED_OUT')
    return {title: copy.cancelledByTimeoutTitle, body: copy.cancelledByTimeoutBody}
  if (reason === REASSIGNED)
    return {title: copy.cancelledByReassignTitle, body: copy.cancelledByReassignBody}
  return {title: copy.cancelledTitle, body: copy.cancelledBody}
}

interface RestartProps {
  isBusy: boolean
  onRestart: () => void
}

export function CancelledPanel({run, ...restart}: RestartProps & {run: TaskRun}) {
  return (
    <Panel icon={<Warning />} {...getCancelTexts(run.cancelReason)} live="polite">
      {run.cancelReason !== REASSIGNED && <RestartButton {...restart} />}
    </Panel>
  )
}

export function FailedPanel({
  hasFailedAgain,
  ...restart
}: RestartProps & {hasFailedAgain: boolean}) {
  const styles = useThemedStyles(panelStyles)
  const {failedTitle, failedBody, retryFailed} = taskRunCopy
  return (
    <Panel icon={<Warning />} title={failedTitle} body={failedBody} live="assertive">
      {hasFailedAgain && (
        <Text role="alert" style={styles.error}>
          {retryFailed}
        </Text>
      )}
      <RestartButton {...restart} />
    </Panel>
  )
}

function RestartButton({isBusy, onRestart}: RestartProps) {
  const {restart, retrying} = taskRunCopy
  return <RepeatButton label={isBusy ? retrying : restart} isBusy={isBusy} onPress={onRestart} />
}

interface MissingRequestPanelProps {
  run: TaskRun
  isRefreshing: boolean
  onRefresh: () => void
}

export function MissingRequestPanel({run, isRefreshing, onRefresh}: MissingRequestPanelProps) {
  const styles = useThemedStyles(panelStyles)
  const {missingRequestTitle, missingRequestBody, refreshRun, refreshingRun} = taskRunCopy
  const message = run.publicMessage?.trim()
  return (
    <View style={styles.panel}>
      <Text accessibilityRole="header" style={styles.title}>
        {missingRequestTitle}
      </Text>
      {message ? <Text style={styles.message}>{message}</Text> : null}
      <Text style={styles.body}>{missingRequestBody}</Text>
      <RepeatButton
        label={isRefreshing ? refreshingRun : refreshRun}
        isBusy={isRefreshing}
        onPress={onRefresh}
      />
    </View>
  )
}

interface RepeatButtonProps {
  label: string
  isBusy: boolean
  onPress: () => void
}

function RepeatButton({label, isBusy, onPress}: RepeatButtonProps) {
  const styles = useThemedStyles(panelStyles)
  return (
    <Button
      tone="outline"
      icon={RotateCw}
      label={label}
      loading={isBusy}
      onPress={onPress}
      style={styles.button}
      labelStyle={styles.buttonLabel}
    />
  )
}

/** Opens the agent's result, which can be available before the run is over. */
export function OpenResultButton({onPress}: {onPress: () => void}) {
  const styles = useThemedStyles(panelStyles)
  const {faint} = useColors()
  return (
    <Button
      tone="outline"
      icon={FileText}
      label={taskRunCopy.openResult}
      onPress={onPress}
      style={styles.button}
      labelStyle={[styles.buttonLabel, styles.grows]}
    >
      <ChevronRight size={18} color={faint} />
    </Button>
  )
}

const panelStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    panel: {
      padding: 16,
      gap: 10,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
    },
    heading: {flexDirection: 'row', alignItems: 'center', gap: 10},
    disc: {
      width: 26,
      height: 26,
      borderRadius: 13,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.green,
    },
    title: {
      flexShrink: 1,
      fontSize: 17,
      lineHeight: 22,
      fontWeight: '600',
      color: colors.ink,
    },
    message: {fontSize: 18, lineHeight: 25, fontWeight: '500', color: colors.ink},
    body: {fontSize: 14, lineHeight: 20, color: colors.muted},
    error: {fontSize: 14, lineHeight: 20, fontWeight: '500', color: colors.rose},
    button: {minHeight: 48, marginTop: 2, backgroundColor: colors.background},
    buttonLabel: {fontSize: 15, fontWeight: '500'},
    grows: {flex: 1, textAlign: 'left'},
  })
