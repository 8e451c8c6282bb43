import type {LucideIcon} from 'lucide-react-native'
import BriefcaseBusiness from 'lucide-react-native/icons/briefcase-business'
import Calendar from 'lucide-react-native/icons/calendar'
import CalendarCheck from 'lucide-react-native/icons/calendar-check'
import {type ComponentRef, type ComponentType, type ReactNode, use, useRef} from 'react'
import {Pressable, type StyleProp, View, type ViewStyle} from 'react-native'
import type {Workspace} from '@/data/types'
import {safeDate} from '@/i18n/dates'
import {measureAnchor} from '@/ui/measureAnchor'
import {useIsWideScreen} from '@/ui/rows/useIsWideScreen'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import {useProjectColors} from '@/ui/theme/projectColors'
import {useColors, useTaskCompletionColors} from '@/ui/theme/ThemeProvider'
import {useLargeText} from '@/ui/useLargeText'
import {getTaskOverdueCardLabel} from '../cardLabels'
import {tasksScreenCopy} from '../copy'
import {getTimeText} from '../dateTexts'
import {getTaskDate, isTaskOverdue} from '../listLogic'
import {getCardDayLabel, hasCardTime} from './taskCardDetails'
import {TaskCardOverlayContext, type TaskCardOverlayProps} from './taskCardOverlays'
import type {TaskListCardProps} from './cardProps'
import {useCardStyles} from './cardStyles'
import {CardDatePopover, CardWorkspacePopover} from './lazyCardOverlays'

interface CardAsideProps {
  card: TaskListCardProps
  now: number
  project: Workspace | null
  isEditable: boolean
  isCompleted: boolean
  /** Leaves space for the assignee badge in the card's corner. */
  hasBadgeSpace: boolean
}

/** The right side of a row: project and due date, each a button that opens its picker. */
export function CardAside({
  card,
  now,
  project,
  isEditable,
  isCompleted,
  hasBadgeSpace,
}: CardAsideProps) {
  const {task, showWorkspace = true, allowDateEditing = false, deleteOnly = false} = card
  const styles = useCardStyles()
  const colors = useColors()
  const isLarge = useLargeText()
  const isRoomy = useIsWideScreen()
  const pickProject = {card, layer: CardWorkspacePopover, disabled: !isEditable}
  const isOverdue = !isCompleted && isTaskOverdue(task, new Date(now))
  // Overdue tasks show how late they are instead of the time of day.
  const showsTime = !isCompleted && !isOverdue && hasCardTime(task)
  return (
    <View
      style={[
        styles.aside,
        showsTime && styles.wideAside,
        isRoomy && styles.roomyAside,
        hasBadgeSpace && !isLarge && styles.asideOfBadge,
        isLarge && styles.largeAside,
      ]}
    >
      {showWorkspace && project && (
        <ProjectButton
          {...pickProject}
          label={`${tasksScreenCopy.pickWorkspace}: ${project.name}`}
          project={project}
        />
      )}
      {isCompleted ? (
        <CompletedDate completedAt={task.completedAt} now={now} />
      ) : (
        <View style={styles.dateRow}>
          {showWorkspace && !project && (
            <PickerButton
              {...pickProject}
              label={tasksScreenCopy.pickWorkspace}
              style={styles.noProject}
            >
              <BriefcaseBusiness size={13} color={colors.faint} />
            </PickerButton>
          )}
          <DateButton
            card={card}
            now={now}
            isOverdue={isOverdue}
            showsTime={showsTime}
            disabled={!isEditable && (!allowDateEditing || deleteOnly)}
          />
        </View>
      )}
    </View>
  )
}

interface ProjectButtonProps extends Omit<PickerButtonProps, 'style' | 'children'> {
  project: Workspace
}

function ProjectButton({project, ...button}: ProjectButtonProps) {
  const styles = useCardStyles()
  const {muted, cream} = useColors()
  const isLarge = useLargeText()
  const isRoomy = useIsWideScreen()
  const {color = muted, bgColor = cream} = useProjectColors(project)
  return (
    <PickerButton
      {...button}
      style={[
        styles.project,
        isRoomy && styles.roomyProject,
        isLarge && styles.largeProject,
        {backgroundColor: bgColor},
      ]}
    >
      <View style={[styles.projectDot, {backgroundColor: color}]} />
      <TruncatedText numberOfLines={1} style={[styles.projectName, {color}]}>
        {project.name}
      </TruncatedText>
    </PickerButton>
  )
}

interface PickerButtonProps {
  card: TaskListCardProps
  layer: ComponentType<TaskCardOverlayProps>
  label: string
  disabled?: boolean
  style: StyleProp<ViewStyle>
  children: ReactNode
}

export function PickerButton({card, layer, label, disabled, style, children}: PickerButtonProps) {
  const overlays = use(TaskCardOverlayContext)!
  const button = useRef<ComponentRef<typeof View>>(null)
  return (
    <Pressable
      ref={button}
      accessibilityRole="button"
      accessibilityLabel={label}
      disabled={disabled}
      hitSlop={6}
      onPress={() => overlays.open(layer, card, measureAnchor(button.current))}
      style={style}
    >
      {children}
    </Pressable>
  )
}

interface DateButtonProps {
  card: TaskListCardProps
  now: number
  isOverdue: boolean
  showsTime: boolean
  disabled: boolean
}

function DateButton({card, now, isOverdue, showsTime, disabled}: DateButtonProps) {
  const {task} = card
  const styles = useCardStyles()
  const colors = useColors()
  const isLarge = useLargeText()
  const date = getTaskDate(task)
  const day = isOverdue ? getTaskOverdueCardLabel(task, now) : date && getCardDayLabel(date, now)
  const time = date && showsTime ? getTimeText(date) : ''
  const tone = isOverdue ? colors.rose : date ? colors.muted : colors.faint
  const {date: noDate, pickDate} = tasksScreenCopy
  return (
    <PickerButton
      card={card}
      layer={CardDatePopover}
      label={day ? `${pickDate}: ${[day, time].filter(Boolean).join(' ')}` : pickDate}
      disabled={disabled}
      style={[
        styles.date,
        time !== '' && !isLarge && styles.timedDate,
        isOverdue && styles.overdueDate,
      ]}
    >
      <Day icon={Calendar} text={day || noDate} color={tone} />
      {time !== '' && (
        <Text numberOfLines={1} style={styles.time}>
          {time}
        </Text>
      )}
    </PickerButton>
  )
}

interface CompletedDateProps {
  completedAt: string | null | undefined
  now: number
}

function CompletedDate({completedAt, now}: CompletedDateProps) {
  const styles = useCardStyles()
  const {completedMeta} = useTaskCompletionColors()
  const date = safeDate(completedAt)
  if (!date) return null
  return (
    <View style={styles.date}>
      <Day icon={CalendarCheck} text={getCardDayLabel(date, now)} color={completedMeta} />
    </View>
  )
}

function Day({icon: Icon, text, color}: {icon: LucideIcon; text: string; color: string}) {
  const styles = useCardStyles()
  return (
    <View style={styles.day}>
      <Icon size={12} color={color} />
      <Text numberOfLines={1} style={[styles.dayText, {color}]}>
        {text}
      </Text>
    </View>
  )
}
