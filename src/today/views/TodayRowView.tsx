import CalendarDays from 'lucide-react-native/icons/calendar-days'
import ClockAlert from 'lucide-react-native/icons/clock-alert'
import Hourglass from 'lucide-react-native/icons/hourglass'
import {relativeDayLabel} from '@/i18n/dates'
import {GroupHeading} from '@/ui/listTools/GroupHeading'
import {todayCopy} from '../copy'
import type {CollapsedSection, TodayRow} from '../todayRows'
import {DayItemCard, type DayItemCardContext} from './DayItemCard'
import {GapRow} from './GapRow'
import {QuietSectionState} from './QuietSectionState'
import {RevealMoreAction} from './RevealMoreAction'
import {TimelineSubsectionLabel} from './TimelineSubsectionLabel'

const SECTION_ICONS = {byTime: Hourglass, noTime: CalendarDays, overdue: ClockAlert}

interface TodayRowViewProps {
  row: TodayRow
  cards: DayItemCardContext
  onReveal: (part: CollapsedSection) => void
}

export function TodayRowView({row, cards, onReveal}: TodayRowViewProps) {
  const {timeline} = todayCopy
  switch (row.kind) {
    case 'card':
      return <DayItemCard row={row} cards={cards} />
    case 'gap':
      return <GapRow {...row.gap} />
    case 'section':
      return (
        <GroupHeading
          label={timeline[row.key]}
          count={row.count}
          icon={SECTION_ICONS[row.key]}
          danger={row.key === 'overdue'}
          isFirst={row.key === 'byTime'}
        />
      )
    case 'earlier':
      return <TimelineSubsectionLabel label={relativeDayLabel('earlier')} />
    case 'quiet':
      return <QuietSectionState text={timeline.noTimedItems} />
    case 'reveal':
      return <Reveal part={row.part} count={row.count} onPress={() => onReveal(row.part)} />
  }
}

interface RevealProps {
  part: CollapsedSection
  count: number
  onPress: () => void
}

function Reveal({part, count, onPress}: RevealProps) {
  const {showPast, showMore, showMoreTasks} = todayCopy.timeline
  switch (part) {
    case 'earlier':
      return <RevealMoreAction compact direction="up" label={showPast(count)} onPress={onPress} />
    case 'current':
      return <RevealMoreAction label={showMore(count)} onPress={onPress} />
    case 'overdue':
      return <RevealMoreAction tone="danger" label={showMoreTasks(count)} onPress={onPress} />
  }
}
