import Check from 'lucide-react-native/icons/check'
import RotateCw from 'lucide-react-native/icons/rotate-cw'
import X from 'lucide-react-native/icons/x'
import type {ReactNode} from 'react'
import {StyleSheet, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {miscCopy} from '@/i18n/miscCopy'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {FooterButton, SecondaryFooterButton} from '../../answers/buttons'
import {isTaskHelpRunActive} from '../taskHelpStatus'
import type {TaskHelpModel} from '../useTaskHelp'

interface HelpFooterProps {
  model: TaskHelpModel
  onClose: () => void
}

/** The footer of the task-help sheet, with the actions for the run's status. */
export function HelpFooter({model, onClose}: HelpFooterProps) {
  const styles = useThemedStyles(footerStyles)
  const {bottom} = useSafeAreaInsets()
  return (
    <View style={[styles.footer, {paddingBottom: Math.max(bottom, 12)}]}>
      <NextStep model={model} onClose={onClose} />
    </View>
  )
}

function NextStep({model, onClose}: HelpFooterProps) {
  const {help, view, canSend} = model
  const {run, selection, isSending, isCreating, inputError, createError} = view
  const copy = miscCopy.helpTask
  switch (run.status) {
    case 'READY':
      return (
        <>
          {createError && <Problem testID="task-help-create-error">{createError}</Problem>}
          <FooterButton
            label={copy.createSubtasks(selection.length)}
            disabled={selection.length === 0 || isCreating}
            loading={isCreating}
            icon={Check}
            onPress={() => void help.createSelected()}
            testID="task-help-create-subtasks"
          />
        </>
      )
    case 'CREATING_SUBTASKS':
      return <Busy label={copy.creatingSubtasks} testID="task-help-creating" />
    case 'COMPLETED':
      return (
        <View aria-live="polite">
          <FooterButton label={copy.done} icon={Check} onPress={onClose} testID="task-help-done" />
        </View>
      )
    case 'FAILED':
      return (
        <FooterButton
          label={copy.retry}
          icon={RotateCw}
          onPress={() => void help.retry()}
          testID="task-help-retry"
        />
      )
    case 'CANCELLED':
      return (
        <FooterButton
          label={copy.close}
          icon={X}
          onPress={onClose}
          testID="task-help-cancelled-close"
        />
      )
    default:
      return (
        <>
          {run.status === 'WAITING_FOR_INPUT' && run.inputRequest ? (
            <FooterButton
              label={isSending ? copy.sending : inputError ? copy.retry : copy.sendAnswer}
              disabled={isSending || !canSend}
              loading={isSending}
              onPress={() => model.send()}
              testID="task-help-submit"
            />
          ) : (
            <Busy label={copy.statuses[run.status]} testID="task-help-pending" />
          )}
          <CancelHelp model={model} />
        </>
      )
  }
}

const Busy = ({label, testID}: {label: string; testID: string}) => (
  <FooterButton label={label} disabled loading onPress={() => {}} testID={testID} />
)

function CancelHelp({model: {help, view}}: Pick<HelpFooterProps, 'model'>) {
  const {run, followedRunId, isCancelling, cancelError} = view
  const {cancel, cancelling} = miscCopy.helpTask
  return (
    <>
      {cancelError && <Problem>{cancelError}</Problem>}
      {followedRunId !== null && isTaskHelpRunActive(run.status) && (
        <SecondaryFooterButton
          label={isCancelling ? cancelling : cancel}
          disabled={isCancelling}
          onPress={() => void help.cancelRun()}
          testID="task-help-cancel"
        />
      )}
    </>
  )
}

function Problem({children, testID}: {children: ReactNode; testID?: string}) {
  const styles = useThemedStyles(footerStyles)
  return (
    <Text role="alert" testID={testID} style={styles.problem}>
      {children}
    </Text>
  )
}

const footerStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    footer: {
      paddingHorizontal: 20,
      paddingTop: 10,
      gap: 6,
      borderTopWidth: StyleSheet.hairlineWidth,
      borderTopColor: colors.border,
      backgroundColor: colors.background,
    },
    problem: {fontSize: 13, lineHeight: 18, textAlign: 'center', color: colors.rose},
  })
