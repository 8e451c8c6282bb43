/*
 * Shows text fields and a segmented control with local state.
 */
import {useState} from 'react'
import {View} from 'react-native'
import {Field} from '@/ui/kit/Field'
import {SegmentedControl} from '@/ui/kit/SegmentedControl'

export function FieldsSection() {
  // Shared by Name and Description, so typing in one also shows how the other displays the text.
  // The password is a constant and has no change handler.
  const [text, setText] = useState('')
  // The union must match the values of the options below, since setRange receives the chosen one.
  const [range, setRange] = useState<'day' | 'week' | 'month'>('day')
  return (
    <View>
      <Field label="Name" placeholder="Empty, with a hint" value={text} onChangeText={setText} />
      <Field label="Password" secureTextEntry value="secret" />
      <Field label="Description" multiline value={text} onChangeText={setText} />
      <SegmentedControl
        accessibilityLabel="Range"
        value={range}
        onChange={setRange}
        options={[
          {value: 'day', label: 'Day'},
          {value: 'week', label: 'Week'},
          {value: 'month', label: 'Month'},
        ]}
      />
    </View>
  )
}
