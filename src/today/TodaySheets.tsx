import {useDataSelector} from '@/data/context'
import {EventEditorSheet, TaskEditorSheet} from '@/editors/sheets'
import {whenNeeded} from '@/ui/whenNeeded'
import type {TodayScreenModel} from './useTodayScreen'

const TodayAiMenu = whenNeeded(() => import('./TodayAiMenu'), 'TodayAiMenu')
const TodayPlanSheet = whenNeeded(() => import('./plan/TodayPlanSheet'), 'TodayPlanSheet')
const NextStepsSheet = whenNeeded(() => import('./nextSteps/NextStepsSheet'), 'NextStepsSheet')
const HelpTaskSheet = whenNeeded(() => import('@/agents/HelpTaskSheet'), 'HelpTaskSheet')
const EventPreparationSheet = whenNeeded(
  () => import('@/meetings/preparation/EventPreparationSheet'),
  'EventPreparationSheet',
)

/** Nobody sees the day of a closed editor. */
const anyDay = new Date(0)

/** Everything that opens over the day. */
export function TodaySheets({model}: {model: TodayScreenModel}) {
  const {layer, day, plan, taskEdits, close} = model
  const tasks = useDataSelector(data => data.tasks)
  const workspaces = useDataSelector(data => data.workspaces)
  const createTask = useDataSelector(data => data.createTask)
  const taskLayer = layer?.kind === 'task' ? layer : null
  const eventLayer = layer?.kind === 'event' ? layer : null
  return (
    <>
      <TodayAiMenu
        visible={layer?.kind === 'aiMenu'}
        hasPlanInput={day.canBuildPlan}
        hasNextStepsInput={day.hasNextStepsInput}
        onClose={() => close('aiMenu')}
        onPlan={model.openPlan}
        onNextStep={model.openNextSteps}
      />
      <TodayPlanSheet
        visible={layer?.kind === 'plan'}
        todayPlan={plan.plan}
        tasks={tasks}
        workspaces={workspaces}
        onClose={() => {
          close('plan')
          plan.readDraft()
        }}
        onApplied={plan.apply}
        onReset={model.deletePlan}
      />
      <NextStepsSheet
        visible={layer?.kind === 'nextSteps'}
        workspaces={workspaces}
        onClose={() => close('nextSteps')}
        onCreateTask={createTask}
      />
      <TaskEditorSheet
        visible={taskLayer !== null}
        task={taskLayer?.task ?? null}
        defaultScheduledAt={taskLayer?.at}
        defaultScheduledHasTime={false}
        workspaces={workspaces}
        onClose={() => close('task')}
        onSubmit={model.submitTask}
        onSubmitSeries={model.submitTaskSeries}
        onDelete={({id}) => taskEdits.deleteTask(id)}
        onComplete={taskEdits.toggleTaskDone}
      />
      <HelpTaskSheet
        visible={layer?.kind === 'help'}
        task={layer?.kind === 'help' ? layer.task : null}
        onClose={() => close('help')}
      />
      <EventEditorSheet
        visible={eventLayer !== null}
        event={eventLayer?.event}
        selectedDate={eventLayer?.at ?? anyDay}
        workspaces={workspaces}
        onClose={() => close('event')}
        onSubmit={model.submitEvent}
        onSubmitSeries={model.submitEventSeries}
        onDelete={({id}) => model.deleteEvent(id)}
      />
      {layer?.kind === 'preparation' && (
        <EventPreparationSheet visible event={layer.event} onClose={() => close('preparation')} />
      )}
    </>
  )
}
