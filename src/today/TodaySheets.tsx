import {useDataSelector} from '@/data/context'
import {TaskAndEventEditors} from '@/editors/TaskAndEventEditors'
import {lazyComponent} from '@/ui/lazyComponent'
import type {TodayScreenModel} from './useTodayScreen'

const TodayAiMenu = lazyComponent(() => import('./TodayAiMenu'), 'TodayAiMenu')
const TodayPlanSheet = lazyComponent(() => import('./plan/TodayPlanSheet'), 'TodayPlanSheet')
const NextStepsSheet = lazyComponent(() => import('./nextSteps/NextStepsSheet'), 'NextStepsSheet')
const HelpTaskSheet = lazyComponent(
  () => import('@/agents/taskHelp/HelpTaskSheet'),
  'HelpTaskSheet',
)
const EventPreparationSheet = lazyComponent(
  () => import('@/meetings/preparation/EventPreparationSheet'),
  'EventPreparationSheet',
)

/** All sheets and editors of the Today screen. */
export function TodaySheets({model}: {model: TodayScreenModel}) {
  const {layer, day, plan, close} = model
  const tasks = useDataSelector(data => data.tasks)
  const workspaces = useDataSelector(data => data.workspaces)
  const createTask = useDataSelector(data => data.createTask)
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
      <TaskAndEventEditors
        task={layer?.kind === 'task' ? layer : null}
        event={layer?.kind === 'event' ? layer : null}
        model={model}
      />
      <HelpTaskSheet
        visible={layer?.kind === 'help'}
        task={layer?.kind === 'help' ? layer.task : null}
        onClose={() => close('help')}
      />
      {layer?.kind === 'preparation' && (
        <EventPreparationSheet visible event={layer.event} onClose={() => close('preparation')} />
      )}
    </>
  )
}
