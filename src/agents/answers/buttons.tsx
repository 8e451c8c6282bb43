import Send from 'lucide-react-native/icons/send'
import {StyleSheet} from 'react-native'
import {Button, type ButtonProps} from '@/ui/kit/Button'

type FooterButtonProps = Pick<
  ButtonProps,
  'label' | 'disabled' | 'loading' | 'icon' | 'onPress' | 'testID'
>

/** The main button in a sheet's footer. */
export const FooterButton = ({icon = Send, ...rest}: FooterButtonProps) => (
  <Button
    {...rest}
    icon={icon}
    disabledOpacity={0.46}
    style={styles.filled}
    labelStyle={styles.filledLabel}
  />
)

/** A less prominent button in a sheet's footer. */
export const SecondaryFooterButton = (props: FooterButtonProps) => (
  <Button
    {...props}
    tone="plain"
    disabledOpacity={0.46}
    style={styles.plain}
    labelStyle={styles.plainLabel}
  />
)

const styles = StyleSheet.create({
  filled: {minHeight: 48, borderRadius: 16},
  filledLabel: {fontSize: 15},
  plain: {minHeight: 40},
  plainLabel: {fontWeight: '500'},
})
