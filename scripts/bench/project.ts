/** Measures how fast a project's task list opens, compared with the tasks tab, and how it scrolls. */
import {randomUUID} from 'node:crypto'
import {signIn, startWorld, type World} from '../../e2e/world'
import {demoAccount} from '../../service/demo'
import {CPU_THROTTLING_RATE} from './cpuThrottlingRate'
import {measureInteractionLatency} from './measureInteractionLatency'
import {reportScrolling} from './longestFrame'
import {median} from './median'

const ROUNDS = 7
const TASKS = 1000

/** Adds tasks to a project of the demo account and returns the project's name. */
function fill(world: World): string {
  const request = (method: string, path: string, body?: object) =>
    world.service.control!.requestAs({account: demoAccount.email, method, path, body}).body
  const [project] = request('GET', '/workspaces') as {id: string; name: string}[]
  for (let at = 0; at < TASKS; at++)
    request('PUT', `/tasks/${randomUUID()}`, {
      title: `Задача ${at}`,
      scheduledAt: new Date(Date.now() + (1 + (at % 60)) * 86_400_000).toISOString(),
      workspaceId: project!.id,
      updatedAt: null,
    })
  return project!.name
}

export async function bench() {
  const world = await startWorld()
  try {
    const name = fill(world)
    const page = await world.open('/')
    await signIn(page)
    await world.settled()
    const client = await page.context().newCDPSession(page)
    const tab = (label: string) =>
      page.getByRole('tab', {name: label, exact: true}).and(page.locator(':not([inert] *)'))
    const card = page.getByRole('button', {name: new RegExp(`^${name}`)})
    const firstTask = {selector: '[role="checkbox"]'}

    const rounds: {project: number; tasks: number}[] = []
    for (let round = 0; round < ROUNDS; round++) {
      // Visited tabs stay mounted, so each round reloads the page.
      const open = async () => {
        await client.send('Emulation.setCPUThrottlingRate', {rate: 1})
        await page.goto(`${world.appOrigin}/workspaces`)
        await card.waitFor()
        await world.settled()
        await page.waitForTimeout(2000)
        await client.send('Emulation.setCPUThrottlingRate', {rate: CPU_THROTTLING_RATE})
      }
      await open()
      const tasks = await measureInteractionLatency(page, tab('Задачи'), firstTask)
      await open()
      const opened = await measureInteractionLatency(page, card, {
        selector: '[aria-label="Поделиться проектом"]',
      })
      const listed = await measureInteractionLatency(page, tab('Задачи').first(), firstTask)
      rounds.push({tasks, project: Math.max(opened, listed)})
    }
    await client.send('Emulation.setCPUThrottlingRate', {rate: 1})
    await page.waitForTimeout(2000)
    const project = median(rounds.map(round => round.project))
    const ratio = median(rounds.map(round => round.project / round.tasks))
    console.log(
      `A project with ${TASKS} tasks: ${project.toFixed(0)} ms from a press to the painted answer, processor slowed ${CPU_THROTTLING_RATE} times, ${ratio.toFixed(2)} times the tasks tab (goal 1.1)`,
    )
    await reportScrolling(page, 'Its list')
  } finally {
    await world.close()
  }
}
