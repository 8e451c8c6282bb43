/*
 * Lays out the two actions under a draft, with all state and handlers supplied by the parent.
 * Saving locks the back button and puts the create button into its loading state.
 */
import {StyleSheet, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {useColors} from '@/ui/theme/ThemeProvider'
import {workspacesCopy} from '../copy'

interface BuilderFooterProps {
  backLabel: string
  /**
   * Whether the draft may be created; ignored for the disabled state while saving.
   */
  canCreate: boolean
  isSaving: boolean
  onBack: () => void
  onCreate: () => void
}

/** Buttons below a workspace draft: back and create. */
export function BuilderFooter({
  backLabel,
  canCreate,
  isSaving,
  onBack,
  onCreate,
}: BuilderFooterProps) {
  const {border} = useColors()
  // The larger of the safe-area inset and 12 is used as bottom padding: an inset of 34 gives 34,
  // an inset of 0 gives 12.
  const {bottom} = useSafeAreaInsets()
  // While saving, the create button is marked as loading and not as disabled, even if canCreate
  // turns false in the meantime.
  return (
    <View style={[styles.footer, {borderTopColor: border, paddingBottom: Math.max(bottom, 12)}]}>
      <PrimaryButton
        variant="soft"
        icon="arrow-back"
        label={backLabel}
        disabled={isSaving}
        onPress={onBack}
        style={styles.back}
      />
      <PrimaryButton
        label={workspacesCopy.proposal.createProject}
        disabled={!canCreate && !isSaving}
        loading={isSaving}
        onPress={onCreate}
        style={styles.create}
      />
    </View>
  )
}

/**
 * The create button takes the remaining width, and a long back label may shrink.
 */
const styles = StyleSheet.create({
  footer: {
    paddingHorizontal: 16,
    paddingTop: 10,
    borderTopWidth: StyleSheet.hairlineWidth,
    flexDirection: 'row',
    gap: 10,
  },
  back: {flexShrink: 1},
  create: {flex: 1},
})
