import Calendar from 'lucide-react-native/icons/calendar'
import CalendarCheck from 'lucide-react-native/icons/calendar-check'
import Target from 'lucide-react-native/icons/target'
import {EmptyState} from '@/ui/kit/EmptyState'
import {EmptyStateActions} from '@/ui/kit/EmptyStateActions'
import {todayCopy} from '../copy'

interface TodayEmptyStateProps {
  hasProjects: boolean
  canBuildPlan: boolean
  onAddTask: () => void
  onAddEvent: () => void
  onPlan: () => void
  onCreateProject: () => void
}

/** Without any projects, offers to create one instead of building a plan. */
export function TodayEmptyState({hasProjects, canBuildPlan, ...actions}: TodayEmptyStateProps) {
  const {title, text, addTask, event, buildPlan, createProject} = todayCopy.empty
  return (
    <EmptyState
      icon="calendar-blank-outline"
      title={title}
      text={text}
      action={
        <EmptyStateActions
          primary={{label: addTask, icon: 'add', onPress: actions.onAddTask}}
          secondary={[
            {label: event, icon: Calendar, onPress: actions.onAddEvent},
            hasProjects
              ? {
                  label: buildPlan,
                  icon: CalendarCheck,
                  disabled: !canBuildPlan,
                  onPress: actions.onPlan,
                }
              : {label: createProject, icon: Target, onPress: actions.onCreateProject},
          ]}
        />
      }
    />
  )
}
