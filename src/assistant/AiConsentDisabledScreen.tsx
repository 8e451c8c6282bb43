import {StyleSheet} from 'react-native'
import {AuthBanner} from '@/auth/AuthBanner'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {Screen} from '@/ui/kit/Screen'
import {StateMessage} from '@/ui/kit/StateMessage'
import {AIIcon} from '@/ui/marks/AIIcon'
import {aiScreenCopy} from './copy'

/** Shown instead of the AI tab until the user gives AI consent. */
export const AiConsentDisabledScreen = ({onEnable}: {onEnable: () => void}) => (
  <Screen scroll={false} showHeader={false}>
    <AuthBanner />
    <StateMessage
      picture={<AIIcon size={74} />}
      title={aiScreenCopy.consentDisabledTitle}
      text={aiScreenCopy.consentDisabledText}
      style={styles.invitation}
    >
      <PrimaryButton label={aiScreenCopy.consentEnable} onPress={onEnable} />
    </StateMessage>
  </Screen>
)

const styles = StyleSheet.create({invitation: {flex: 1, justifyContent: 'center', padding: 24}})
