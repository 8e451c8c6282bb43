/*
 * Puts the parts of a task row on one screen with made-up data: swipe actions, run footers,
 * assignee marks and picker, agent avatars and the search sheet. Most callbacks end in `last`,
 * whose text is shown in both swipeable rows, so an action taken further down is read off at the
 * top. The assignee, the folding of the runs and the search sheet have states of their own.
 * Nothing here reads or writes stored tasks.
 */
import ListChecks from 'lucide-react-native/icons/list-checks'
import {useState} from 'react'
import {Pressable, StyleSheet, View} from 'react-native'
import {TaskAssigneeAddIcon, TaskAssigneeAvatar} from '@/agents/TaskAssigneeAvatar'
import {TaskAssigneePopover} from '@/agents/TaskAssigneeChooser'
import {AGENT_AVATAR_KEYS, AgentAvatar} from '@/agents/AgentAvatar'
import {AgentExecutionFooter, HelpExecutionFooter} from '@/agents/RunProgressFooter'
import {SmartSearchSheet} from '@/calendar/search/SmartSearchSheet'
import type {AiAgent, TaskRun, WorkspaceMember} from '@/data/types'
import {TaskSwipeableRow} from '@/tasks/TaskSwipeableRow'
import {CollapsibleContent} from '@/ui/CollapsibleContent'
import {Card} from '@/ui/kit/Card'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {AnimatedChevron} from '@/ui/kit/AnimatedChevron'
import {Text} from '@/ui/Text'
import {useColors} from '@/ui/theme/ThemeProvider'
import {PickerButton} from './PickerButton'

/**
 * The cast lets an agent be built from three fields only; the others are undefined at run time.
 * The name doubles as the id, so the two names must differ.
 */
const AGENTS = ['Scout', 'Editor'].map(
  name => ({id: name, name, description: `${name} works for you`}) as AiAgent,
)
/**
 * The two members differ in the name fields they carry: one has a full `name`, the other only a
 * `firstName`. The id 'me' has to match the `currentUserId` given to the popover below.
 */
const PEOPLE: WorkspaceMember[] = [
  {userId: 'me', role: 'owner', user: {id: 'me', name: 'Anna Berg'}},
  {userId: 'olaf', role: 'viewer', user: {id: 'olaf', firstName: 'Olaf'}},
]

/**
 * The status is also used as the run's id and React key, so it may appear only once in this list.
 * The second value is the last active status, given here for the runs that need input or have
 * failed.
 */
const RUNS: [status: string, lastActiveStatus: string | null][] = [
  ['QUEUED', null],
  ['WORKING', null],
  ['NEEDS_INPUT', 'REVIEWING'],
  ['FAILED', 'WORKING'],
  ['COMPLETED', null],
]

/** What a task's row is put together from. */
export function TaskRowSection() {
  const {text} = useColors()
  // Shared by both swipeable rows as title and text, so deleting in one changes both to 'Deleted'.
  // The priority action shows the rounded x of its anchor, for example 12.6 as 13, or -1 when it
  // gets no anchor.
  const [last, setLast] = useState('Swipe me either way')
  const [expanded, setExpanded] = useState(true)
  const [searching, setSearching] = useState(false)
  // One id stands for either a person or an agent and is passed to the popover as both selections.
  // That works because the two sets of ids don't overlap: 'me' and 'olaf' against 'Scout' and
  // 'Editor'.
  const [assignee, setAssignee] = useState<string | null>(null)
  return (
    <View style={styles.section}>
      {[false, true].map(deleteOnly => (
        <TaskSwipeableRow
          key={String(deleteOnly)}
          title={last}
          completed={false}
          deleteOnly={deleteOnly}
          onToggleTask={() => setLast('Completed')}
          onDeleteTask={() => setLast('Deleted')}
          onHelpTask={() => setLast('Helped')}
          onOpenSubtasks={() => setLast('Subtasks')}
          onOpenPriority={anchor => setLast(`Priority at ${Math.round(anchor?.x ?? -1)}`)}
        >
          <Card>
            <Text style={{color: text}}>{last}</Text>
          </Card>
        </TaskSwipeableRow>
      ))}

      <Pressable
        accessibilityRole="button"
        aria-expanded={expanded}
        style={styles.row}
        onPress={() => setExpanded(!expanded)}
      >
        <AnimatedChevron expanded={expanded} />
        <Text style={{color: text}}>Runs</Text>
      </Pressable>
      <CollapsibleContent expanded={expanded}>
        {RUNS.map(([status, lastActiveStatus]) => (
          <AgentExecutionFooter
            key={status}
            run={{id: status, sequence: 1, status, lastActiveStatus} as TaskRun}
            onPress={() => setLast(status)}
          />
        ))}
        <HelpExecutionFooter task={{helpRun: {id: 'help', status: 'planning'}}} onPress={setLast} />
      </CollapsibleContent>

      <View style={styles.row}>
        <TaskAssigneeAvatar user={PEOPLE[0]!.user} size={30} />
        <TaskAssigneeAddIcon members={PEOPLE} />
        <TaskAssigneeAddIcon members={[]} agents={AGENTS} />
      </View>
      <PickerButton label="Assignee">
        {close => (
          <TaskAssigneePopover
            members={PEOPLE}
            agents={AGENTS}
            currentUserId="me"
            selectedAssigneeId={assignee}
            selectedAgentId={assignee}
            onChooseAssignee={member => {
              // A call without a member stores null, which clears the choice, including an agent
              // chosen before.
              setAssignee(member?.userId ?? null)
              close()
            }}
            onChooseAgent={agent => {
              // Replaces a chosen person as well, since both kinds share the one state.
              setAssignee(agent.id)
              close()
            }}
          />
        )}
      </PickerButton>
      <View style={styles.agents}>
        {AGENT_AVATAR_KEYS.map(key => (
          <AgentAvatar key={key} avatar={key} />
        ))}
      </View>

      <PrimaryButton variant="soft" label="Search by meaning" onPress={() => setSearching(true)} />
      <SmartSearchSheet<string>
        visible={searching}
        kind="tasks"
        icon={ListChecks}
        height="78%"
        bottomSpace={96}
        onClose={() => setSearching(false)}
        search={async query => {
          // Keeps the search pending for 600 ms, so the sheet's waiting state can be seen before
          // results or an error arrive.
          await new Promise(resolve => setTimeout(resolve, 600))
          // Typing exactly 'error' rejects the search after the delay; 'error now' doesn't match
          // and returns two results.
          if (query === 'error') throw new Error('As asked')
          // Makes one result per word: 'buy milk' gives the ids 'buy' and 'milk'. The word is also
          // the record, which is why `readRecord` can hand back the id it is given.
          return query.split(' ').map(word => ({
            id: word,
            record: word,
            isStored: true,
            title: word,
            workspaceName: 'Home',
            snippet: 'What it is about',
            dateLabel: 'Tomorrow',
          }))
        }}
        readRecord={async id => id}
        onOpen={setLast}
      />
    </View>
  )
}

/**
 * The avatars wrap onto further lines, because their number comes from the key list and may not
 * fit in one row.
 */
const styles = StyleSheet.create({
  section: {gap: 8},
  row: {flexDirection: 'row', alignItems: 'center', gap: 12, minHeight: 48},
  agents: {flexDirection: 'row', flexWrap: 'wrap', gap: 8},
})
