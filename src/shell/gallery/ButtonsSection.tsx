/*
 * Shows the kit's buttons in their variants and states, for checking them by eye and by touch. A
 * row per variant holds the plain, small, loading and disabled forms; icon buttons and the empty
 * state's actions follow. One press counter is shared by all of them and shown in the label of the
 * last small button.
 */
import {useState} from 'react'
import {StyleSheet, View} from 'react-native'
import {IconButton} from '@/ui/kit/IconButton'
import {type ButtonVariant, PrimaryButton} from '@/ui/kit/PrimaryButton'
import {EmptyStateActions} from '@/ui/kit/EmptyStateActions'

/**
 * The type rejects a name that isn't a variant, but a variant added to the type appears here only
 * when it is listed too.
 */
const VARIANTS: ButtonVariant[] = ['dark', 'soft', 'outline', 'danger']

export function ButtonsSection() {
  const [presses, setPresses] = useState(0)
  // Loading and disabled buttons get this handler as well, so the counter would reveal a press
  // that they let through.
  const press = () => setPresses(presses + 1)
  return (
    <View style={styles.section}>
      {VARIANTS.map(variant => (
        <View key={variant} style={styles.row}>
          <PrimaryButton label={variant} icon="checkmark" variant={variant} onPress={press} />
          <PrimaryButton label="small" icon="add" small variant={variant} onPress={press} />
          <PrimaryButton label="loading" loading variant={variant} onPress={press} />
          <PrimaryButton label="disabled" disabled variant={variant} onPress={press} />
        </View>
      ))}
      <View style={styles.row}>
        <IconButton icon="close" accessibilityLabel="Close" onPress={press} />
        <IconButton
          icon="trash-outline"
          color="#bd4a57"
          accessibilityLabel="Delete"
          onPress={press}
        />
        <PrimaryButton label={`Pressed ${presses} times`} variant="soft" small onPress={press} />
      </View>
      <EmptyStateActions primary={{label: 'New task', icon: 'add', onPress: press}} />
      <EmptyStateActions
        primary={{label: 'New task', icon: 'add', onPress: press}}
        secondary={[
          {label: 'Voice', icon: 'mic-outline', onPress: press},
          {label: 'Import from another calendar', icon: 'download-outline', onPress: press},
        ]}
      />
    </View>
  )
}

const styles = StyleSheet.create({
  section: {gap: 14},
  row: {flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8},
})
