import {StyleSheet, View} from 'react-native'
import type {WorkspaceType} from '@/data/types'
import {Text} from '@/ui/Text'
import {useColors} from '@/ui/theme/ThemeProvider'
import {workspacesCopy} from '../copy'
import {ProjectTypeOptions} from '../ProjectTypeOptions'

interface WorkspaceTypeControlProps {
  value: WorkspaceType | undefined
  onChange: (type: WorkspaceType) => void
}

/** Lets the user choose the type of the new workspace. */
export function WorkspaceTypeControl({value, onChange}: WorkspaceTypeControlProps) {
  const {ink, muted} = useColors()
  const {typeLabel, typeDescription} = workspacesCopy.proposal
  return (
    <View style={styles.field}>
      <Text style={[styles.label, {color: ink}]}>{typeLabel}</Text>
      <Text style={[styles.hint, {color: muted}]}>{typeDescription}</Text>
      <ProjectTypeOptions label={typeLabel} type={value} onChoose={onChange} />
    </View>
  )
}

const styles = StyleSheet.create({
  field: {gap: 4},
  label: {
    fontSize: 13,
    lineHeight: 18,
    fontWeight: '600',
    letterSpacing: 0.3,
    textTransform: 'uppercase',
  },
  hint: {marginBottom: 6, fontSize: 13, lineHeight: 18},
})
