/** Measures how fast the Today tab shows a full day at startup, compared with the tasks tab. */
import {randomUUID} from 'node:crypto'
import {signIn, startWorld, type World} from '../../e2e/world'
import {demoAccount} from '../../service/demo'
import {median} from './median'
import {measureStartupTime} from './start'

const ROUNDS = 9
const TASKS = 5000
const OVERDUE = 300

function fill(world: World) {
  const daysOn = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString()
  for (let at = 0; at < TASKS; at++)
    world.service.control!.requestAs({
      account: demoAccount.email,
      method: 'PUT',
      path: `/tasks/${randomUUID()}`,
      body: {
        title: `Задача ${at}`,
        scheduledAt: daysOn(at < OVERDUE ? -1 - at : at % 60),
        updatedAt: null,
      },
    })
}

export async function bench() {
  const world = await startWorld()
  try {
    fill(world)
    const page = await world.open('/')
    await signIn(page)
    await page.getByRole('checkbox').first().waitFor()
    await world.settled()
    // The account cache is written only when the app is idle.
    await page.waitForTimeout(15_000)
    const context = page.context()
    // Keeps one page open, as the browser closes with its last one.
    await page.goto('about:blank')

    const timeOf = (path: string) =>
      measureStartupTime(context, world.appOrigin + path, [`${world.serviceOrigin}/*`])
    const rounds: {today: number; tasks: number}[] = []
    for (let round = 0; round < ROUNDS; round++)
      rounds.push({today: await timeOf('/'), tasks: await timeOf('/tasks')})
    const today = median(rounds.map(round => round.today))
    const ratio = median(rounds.map(round => round.today / round.tasks))
    console.log(
      `A start with ${TASKS} tasks, ${OVERDUE} of them overdue: ${today.toFixed(0)} ms to the painted day, ${ratio.toFixed(2)} times the tasks tab (goal 1.1)`,
    )
  } finally {
    await world.close()
  }
}
