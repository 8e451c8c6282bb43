/** Runs the whole app on a simulated phone and operates it through its controls, like a user. */
import {device, getTestEnvironment, toLocale} from './device'
import {
  findStackingErrors,
  findLooseText,
  type HostNode,
  isNotDisplayed,
  styleOf,
  textOf,
} from './stackingOrder'
import {compileApp, loadApp, WINDOW} from './loadApp'
import {loadPage, type PageProps} from './notePage'

type TextPattern = string | RegExp

/** How long to wait for an element before the test fails. */
const WAIT_TIMEOUT_MS = 40_000

const sleep = (ms: number) => new Promise(done => setTimeout(done, ms))

const matches = (text: unknown, words: TextPattern) =>
  typeof text === 'string' &&
  (typeof words === 'string' ? text.replace(/\s+/g, ' ').trim() === words : words.test(text))

const isField = ({type}: HostNode) => type === 'TextInput'
const namesOfField = ({accessibilityLabel, placeholder}: HostNode['props']) =>
  [accessibilityLabel, placeholder].filter(name => name !== undefined)

export type Phone = ReturnType<typeof createPhone>

function createPhone() {
  let {app, native, library} = loadApp()
  const faults = new Set<string>()
  /** Open modals, in the order in which they were opened. */
  let windows: HostNode[] = []
  let measured = new WeakSet<object>()

  const nodes = (root: HostNode, test: (node: HostNode) => unknown): HostNode[] => {
    const found: HostNode[] = []
    const visit = (node: HostNode | string) => {
      if (typeof node === 'string' || isNotDisplayed(node)) return
      if (test(node)) found.push(node)
      node.children.forEach(visit)
    }
    visit(root)
    return found
  }
  const screen = () => library.screen.container as unknown as HostNode
  /** Only the top modal is visible and accepts input. */
  const topWindow = () => windows.at(-1) ?? screen()

  /** Sends layout events to new views, because there is no real layout. */
  function sendLayoutEvents() {
    const isNew = (node: HostNode) => !measured.has(node) && measured.add(node)
    const layout = {x: 0, y: 0, ...WINDOW}
    for (const node of nodes(screen(), ({props}) => props.onLayout || props.onContentSizeChange)) {
      if (!isNew(node)) continue
      const {onLayout, onContentSizeChange} = node.props as {
        onLayout?: (event: object) => void
        onContentSizeChange?: (width: number, height: number) => void
      }
      onLayout?.({nativeEvent: {layout, target: 1}, currentTarget: null, persist() {}})
      onContentSizeChange?.(WINDOW.width, 500)
    }
    for (const page of nodes(screen(), ({type}) => type === 'WebView')) {
      if (isNew(page)) loadPage(page.props as PageProps)
    }
  }

  async function waitForUpdates(ms = 30) {
    await library.act(async () => {
      sendLayoutEvents()
      await sleep(ms)
    })
    const open = nodes(screen(), ({type, props}) => type === 'Modal' && props.visible !== false)
    windows = [
      ...windows.filter(window => open.includes(window)),
      ...open.filter(window => !windows.includes(window)),
    ]
    for (const fault of [...findStackingErrors(screen()), ...findLooseText(screen())])
      faults.add(fault)
  }

  async function waitFor<Found>(find: () => Found, what: string) {
    const end = Date.now() + WAIT_TIMEOUT_MS
    for (;;) {
      const found = find()
      if (found) return found
      if (Date.now() > end) {
        const alerts = device.alerts.map(({title}) => `Alert: ${title}`)
        const fields = nodes(topWindow(), isField).map(
          ({props}) => `Field: ${namesOfField(props).join()}`,
        )
        const seen = [...controls().map(nameOf), ...fields, '', ...texts(), ...alerts]
        throw new Error(`Timed out waiting for ${what}. Visible:\n${seen.join('\n')}`)
      }
      await waitForUpdates()
    }
  }

  /** Returns whether the node or one of its ancestors passes the test. */
  const isWithin = (node: HostNode, test: (around: HostNode) => boolean) => {
    for (let at: HostNode | null | undefined = node; at; at = at.parent) if (test(at)) return true
    return false
  }
  const ignoresTouches = (node: HostNode) =>
    (styleOf(node).pointerEvents ?? node.props.pointerEvents) === 'none'
  /** Returns whether the view is off-screen or covered, which the app marks for screen readers. */
  const isHidden = ({props}: HostNode) => props.importantForAccessibility === 'no-hide-descendants'
  const nameOf = (node: HostNode) => node.props.accessibilityLabel ?? textOf(node)
  const controls = () =>
    nodes(
      topWindow(),
      node =>
        (node.props.onClick || node.props.accessibilityRole) &&
        !isWithin(node, around => ignoresTouches(around) || isHidden(around)),
    )
  const findControl = (name: TextPattern) =>
    controls()
      .filter(node => matches(nameOf(node), name))
      .at(-1)
  const texts = () =>
    nodes(topWindow(), node => node.type === 'Text' && !isWithin(node, isHidden)).map(textOf)

  return {
    /** Problems that only occur on a phone, not in a browser. */
    faults: () => [...faults],
    texts,
    waitForUpdates,
    /** Waits until the button is visible and can be pressed. */
    findButton: (name: TextPattern) => waitFor(() => findControl(name), `the button ${name}`),
    waitUntilGone: (name: TextPattern) => waitFor(() => !findControl(name), `${name} to disappear`),
    findText: (words: TextPattern) =>
      waitFor(() => texts().some(text => matches(text, words)), `the text ${words}`),
    async press(name: TextPattern) {
      if (device.alerts.length > 0)
        throw new Error(`The alert “${device.alerts.at(-1)!.title}” is open`)
      const control = await waitFor(() => findControl(name), `the button ${name}`)
      await library.fireEvent.press(control as never)
      await waitForUpdates()
    },
    async turnOn(name: TextPattern) {
      const control = await waitFor(() => findControl(name), `the switch ${name}`)
      await library.fireEvent(control as never, 'valueChange', true)
      await waitForUpdates()
    },
    async type(field: TextPattern, text: string) {
      const input = await waitFor(
        () =>
          nodes(
            topWindow(),
            node => isField(node) && namesOfField(node.props).some(name => matches(name, field)),
          ).at(-1),
        `the field ${field}`,
      )
      await library.fireEvent.changeText(input as never, text)
    },
    /** Presses a button of a system alert. */
    async answerAlert(title: TextPattern, button: string) {
      const alert = await waitFor(
        () => device.alerts.find(shown => matches(shown.title, title)),
        `the alert ${title}`,
      )
      device.alerts.splice(device.alerts.indexOf(alert), 1)
      const chosen = alert.buttons.find(({text}) => text === button)
      if (!chosen) throw new Error(`No “${button}” in ${JSON.stringify(alert.buttons)}`)
      await library.act(async () => void chosen.onPress?.())
      await waitForUpdates()
    },
    /** Presses Android's Back key, which is handled by the top modal, or else by the app. */
    async back() {
      // A view that is still opening doesn't handle the Back key yet.
      await waitForUpdates(150)
      const [window] = windows.slice(-1)
      await library.act(async () => {
        if (window)
          (window.props as {onRequestClose?: (event: object) => void}).onRequestClose?.({})
        else native.DeviceEventEmitter.emit('hardwareBackPress')
      })
      await waitForUpdates()
    },
    async openUrl(url: string) {
      await library.act(async () => device.linkListeners.forEach(listener => listener({url})))
      await waitForUpdates()
    },
    async setAppState(state: 'active' | 'background') {
      native.AppState.currentState = state
      await library.act(async () => device.appStateListeners.forEach(listener => listener(state)))
      await waitForUpdates()
    },
    /** Changes the system language while the app is in the background. */
    async changeLanguage(languageTag: string) {
      await this.setAppState('background')
      device.locales = [toLocale(languageTag)]
      await library.act(async () => device.localeListeners.forEach(listener => listener()))
      await this.setAppState('active')
    },
    async open() {
      await library.render(app)
      await waitForUpdates()
    },
    async close() {
      await library.cleanup()
      // Prevents the app from preloading screens after the test has ended.
      globalThis.requestIdleCallback = () => 0
      await sleep(200)
    },
    /** Kills and restarts the app. Its storage keeps the values from before. */
    async restart() {
      const stored = [...device.stored]
      await library.cleanup()
      device.stored.clear()
      for (const [key, value] of stored) device.stored.set(key, value)
      windows = []
      measured = new WeakSet()
      ;({app, native, library} = loadApp())
      await this.open()
    },
  }
}

/** Signs in as the account's owner, by default without a PIN. */
export async function signIn(phone: Phone, choosePin = () => phone.press('Not now')) {
  const {email, password} = getTestEnvironment().service
  await phone.turnOn('Accept the terms of service and privacy policy')
  await phone.press('Sign in with email')
  await phone.type('Email', email)
  await phone.type('Password', password)
  await phone.press('Sign in')
  await phone.findText('Stay up to date')
  await phone.press('Not now')
  await phone.findText('Create a PIN')
  await choosePin()
}

// Waiting for a screen must not include its compilation.
beforeAll(compileApp)

/** Defines a test that uses the app, and fails if views were covered or text was outside `Text`. */
export const testOnPhone = (name: string, walk: (phone: Phone) => Promise<void>) =>
  test(name, async () => {
    const phone = createPhone()
    try {
      await phone.open()
      await walk(phone)
    } finally {
      await phone.close()
    }
    expect(phone.faults()).toEqual([])
  })
