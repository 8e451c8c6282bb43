/** Measures scrolling and interaction latency on the tasks tab with thousands of tasks, in Chromium. */
import type {Page} from 'playwright-core'
import {demoAccount} from '../../service/demo'
import {signIn, startWorld, type World} from '../../e2e/world'
import {CPU_THROTTLING_RATE} from './cpuThrottlingRate'
import {measureInteractionLatency} from './measureInteractionLatency'
import {reportScrolling} from './longestFrame'
import {median} from './median'

const ACCOUNTS = [
  {tasks: 5000, goalMs: 100, isScrolled: true},
  {tasks: 20_000, goalMs: 200, isScrolled: false},
]
const ROUNDS = 7

function fill(world: World, tasks: number) {
  const now = Date.now()
  for (let i = 0; i < tasks; i++) {
    const id = `00000000-0000-4000-8000-${String(i).padStart(12, '0')}`
    world.service.control!.requestAs({
      account: demoAccount.email,
      method: 'PUT',
      path: `/tasks/${id}`,
      body: {
        title: `Задача ${i}`,
        priority: ['none', 'low', 'medium', 'high'][i % 4],
        scheduledAt: new Date(now + ((i % 60) + 1) * 86_400_000).toISOString(),
        scheduledHasTime: i % 3 === 0,
        deadline: null,
        deadlineHasTime: false,
        durationMinutes: i % 5 === 0 ? 30 : null,
        workspaceId: null,
        updatedAt: null,
      },
    })
  }
}

export async function bench() {
  for (const account of ACCOUNTS) await benchAccount(account)
}

/** Groups show only their first tasks until expanded. */
async function expandGroups(page: Page) {
  const button = page.getByRole('button', {name: /^Показать ещё \d+/}).first()
  for (let clicks = 0; clicks < 10 && (await button.isVisible()); clicks++) await button.click()
}

async function benchAccount({tasks, goalMs, isScrolled}: (typeof ACCOUNTS)[number]) {
  const world = await startWorld()
  try {
    fill(world, tasks)
    const page = await world.open('/')
    await signIn(page)
    await page.getByRole('tab', {name: 'Задачи'}).click()
    await page.getByRole('checkbox').first().waitFor()
    await world.settled()
    const client = await page.context().newCDPSession(page)

    if (isScrolled) {
      await expandGroups(page)
      await reportScrolling(page, `Tasks tab with ${tasks} tasks`)
    }

    await page.reload()
    await page.getByRole('checkbox').first().waitFor()
    await world.settled()
    await client.send('Emulation.setCPUThrottlingRate', {rate: CPU_THROTTLING_RATE})
    const times: Record<string, number[]> = {
      'a tick': [],
      'a tab switch': [],
      'an opened task': [],
      'an opened picker': [],
    }
    for (let round = 0; round < ROUNDS; round++) {
      const tabs = page.getByRole('tab', {name: /^(Сегодня|Предстоящие|Все): /})
      const tab = tabs.nth((round + 1) % 2)
      const name = await tab.getAttribute('aria-label')
      times['a tab switch']!.push(
        await measureInteractionLatency(page, tab, {
          selector: `[aria-label="${name}"][aria-selected="true"]`,
        }),
      )
      await page.waitForTimeout(1500)

      // Occurrences of a series share their name, so pick a unique one.
      const names = await page
        .getByRole('checkbox', {checked: false})
        .evaluateAll(boxes => boxes.map(box => box.getAttribute('aria-label')!))
      const task = names.findLast(one => names.filter(other => other === one).length === 1)!
      const box = page.getByRole('checkbox', {name: task, exact: true})
      times['a tick']!.push(
        await measureInteractionLatency(page, box, {
          selector: `[aria-label="${task}"][aria-checked="false"]`,
          isGone: true,
        }),
      )
      await page.waitForTimeout(2500)

      const card = page.getByRole('button', {name: /^Открыть задачу: /}).nth(1)
      times['an opened task']!.push(
        await measureInteractionLatency(page, card, {selector: '[aria-modal="true"], dialog'}),
      )
      await page.waitForTimeout(1500)
      const priority = page.getByRole('dialog').getByRole('button', {name: /^Приоритет/})
      times['an opened picker']!.push(
        // Only rows in a picker have aria-pressed.
        await measureInteractionLatency(page, priority, {selector: '[aria-pressed="true"]'}),
      )
      await page.waitForTimeout(1500)
      for (const _ of ['picker', 'task']) {
        await page.keyboard.press('Escape')
        await page.waitForTimeout(1500)
      }
    }
    for (const [answer, latencies] of Object.entries(times))
      console.log(
        `${answer}: ${median(latencies).toFixed(0)} ms to the painted answer, processor slowed ${CPU_THROTTLING_RATE} times (goal ${goalMs}; worst ${Math.max(...latencies).toFixed(0)})`,
      )
  } finally {
    await world.close()
  }
}
