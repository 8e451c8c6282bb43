import Check from 'lucide-react-native/icons/check'
import TriangleAlert from 'lucide-react-native/icons/triangle-alert'
import {StyleSheet} from 'react-native'
import {miscCopy} from '@/i18n/miscCopy'
import {StateMessage} from '@/ui/kit/StateMessage'
import {radii} from '@/ui/theme/palettes'
import {useColors} from '@/ui/theme/ThemeProvider'

/** Cards for the outcome of a help run. */

export function CompletedCard({count}: {count: number}) {
  const {green, greenSoft} = useColors()
  const {subtasksCreated, subtasksCreatedCount} = miscCopy.helpTask
  return (
    <StateMessage
      testID="task-help-completed"
      picture={<Check size={26} color={green} strokeWidth={2.4} />}
      title={subtasksCreated}
      text={subtasksCreatedCount(count)}
      style={[styles.card, {backgroundColor: greenSoft}]}
    />
  )
}

export function FailedCard({message}: {message: string | null}) {
  const {rose, roseSoft} = useColors()
  const {failedTitle, checkConnection} = miscCopy.helpTask
  return (
    <StateMessage
      role="alert"
      testID="task-help-failed"
      picture={<TriangleAlert size={26} color={rose} />}
      title={failedTitle}
      text={message ?? checkConnection}
      style={[styles.card, {backgroundColor: roseSoft}]}
    />
  )
}

export function CancelledCard() {
  const {cream} = useColors()
  const {cancelledTitle, cancelledText} = miscCopy.helpTask
  return (
    <StateMessage
      testID="task-help-cancelled"
      title={cancelledTitle}
      text={cancelledText}
      style={[styles.card, {backgroundColor: cream}]}
    />
  )
}

const styles = StyleSheet.create({card: {padding: 20, borderRadius: radii.xl}})
