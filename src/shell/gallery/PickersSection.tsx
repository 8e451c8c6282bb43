import {type ComponentRef, type ReactNode, useRef, useState} from 'react'
import {Modal, StyleSheet, View} from 'react-native'
import {startOfDay} from '@/calendar/dates'
import type {RecurringRule} from '@/data/types'
import {DatePickerPopover} from '@/editors/datePicker/DatePickerPopover'
import {measureAnchor} from '@/editors/measureAnchor'
import {PickerLayer} from '@/editors/PickerLayer'
import {RecurringPickerContent} from '@/editors/pickers/RecurringPicker'
import {SIMPLE_RECURRENCE_MODES} from '@/editors/recurrenceUi'
import type {AnchorRect, DateRangeSelection} from '@/editors/types'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {Text} from '@/ui/Text'
import {useColors} from '@/ui/theme/ThemeProvider'

/** Each picker beside its button, as the editors open it. */
export function PickersSection() {
  const {muted} = useColors()
  const [date, setDate] = useState(() => new Date())
  const [hasTime, setHasTime] = useState(true)
  const [range, setRange] = useState<DateRangeSelection>({startDate: null, endDate: null})
  const [rule, setRule] = useState<RecurringRule | null>(null)
  const onRangeChange = (startDate: Date | null, endDate: Date | null) =>
    setRange({startDate, endDate})
  return (
    <View style={styles.section}>
      <PickerButton label="Day">
        {close => (
          <DatePickerPopover
            selectedDate={date}
            onClose={close}
            onSelectDate={day => {
              setDate(day)
              close()
            }}
          />
        )}
      </PickerButton>
      <PickerButton label="Day and time, from today on">
        {close => (
          <DatePickerPopover
            showTime
            selectedDate={date}
            selectedHasTime={hasTime}
            minimumDate={new Date()}
            onClose={close}
            onSelectDate={(day, timed) => {
              setDate(day)
              setHasTime(timed)
              close()
            }}
          />
        )}
      </PickerButton>
      <PickerButton label="Range of days">
        {close => (
          <DatePickerPopover
            selectionMode="range"
            {...range}
            onRangeChange={onRangeChange}
            onClose={close}
          />
        )}
      </PickerButton>
      <PickerButton label="Repeat">
        {close => (
          <RecurringPickerContent
            value={rule}
            eventDate={date}
            onChange={setRule}
            onClose={close}
          />
        )}
      </PickerButton>
      <PickerButton label="Simple repeat">
        {close => (
          <RecurringPickerContent
            value={rule}
            eventDate={date}
            availableModes={SIMPLE_RECURRENCE_MODES}
            simpleRange={{...range, minimumDate: startOfDay(new Date()), onRangeChange}}
            onChange={setRule}
            onClose={close}
          />
        )}
      </PickerButton>
      <Text style={{color: muted}}>
        {[date, range.startDate, range.endDate].map(day => day?.toLocaleString('en')).join(' · ')}
      </Text>
      <Text style={{color: muted}}>{rule?.rrule ?? 'No repeat'}</Text>
    </View>
  )
}

interface PickerButtonProps {
  label: string
  children: (close: () => void) => ReactNode
}

function PickerButton({label, children}: PickerButtonProps) {
  const control = useRef<ComponentRef<typeof View>>(null)
  const [opened, setOpened] = useState<{anchor: AnchorRect | null} | null>(null)
  const close = () => setOpened(null)
  const open = async () => setOpened({anchor: await measureAnchor(control.current)})
  return (
    <View ref={control} collapsable={false}>
      <PrimaryButton variant="soft" label={label} onPress={() => void open()} />
      <Modal
        visible={opened !== null}
        transparent
        statusBarTranslucent
        navigationBarTranslucent
        onRequestClose={close}
      >
        <PickerLayer anchor={opened?.anchor ?? null} closeLabel="Close picker" onClose={close}>
          {children(close)}
        </PickerLayer>
      </Modal>
    </View>
  )
}

const styles = StyleSheet.create({section: {gap: 8}})
