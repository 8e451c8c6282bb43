/** The folders of src/, lowest layer first. Each may import only from those before it. */
const layers = [
  'platform',
  'i18n',
  'ui',
  'auth',
  'data',
  // Features.
  'people',
  'voice',
  'editors',
  'agents',
  'notifications',
  'onboarding',
  'assistant',
  'search',
  'tasks',
  'note-editor',
  'meetings',
  'calendar',
  'notes',
  'today',
  'settings',
  'quick-create',
  'workspaces',
  // App frame and routes.
  'shell',
  'routes',
]

const wrappedComponents = {
  name: 'react-native',
  importNames: ['Text', 'TextInput', 'Alert'],
  message: 'Text and TextInput come from @/ui/Text, alerts from @/platform/alerts.',
}

/** The folders of src/data, lowest layer first. */
const dataLayers = [
  'model',
  'recurrence',
  'store',
  'outbox',
  'lists',
  'cache',
  'flush',
  'ai',
  'ops',
  'sync',
  'sheets',
]

const forbidden = (group: string[]) => ({
  group,
  message: 'Imports point to lower layers only.',
})

function importRules(folder: string, layer: number, others: object[] = []) {
  const patterns = [
    ...layers.slice(layer + 1).map(above => forbidden([`@/${above}/**`])),
    ...others,
  ]
  return {
    files: [`src/${folder}/**`],
    rules: {
      'no-restricted-imports': ['error', {patterns, paths: layer === 0 ? [] : [wrappedComponents]}],
    },
  }
}

/** Files that use randomness only for local names or pictures, where predictable values do no harm. */
const insecureRandomAllowed = [
  'src/people/randomAvatar.ts',
  'src/data/DataProvider.tsx',
  'src/note-editor/audio/analysis.ts',
  'src/note-editor/draftNote.ts',
  'src/note-editor/sheet/imageRequests.ts',
  'src/note-editor/sheet/useNoteMedia.ts',
  'src/note-editor/ai/reading.ts',
  'src/voice/realtime/sessionUpdates.ts',
]

const timers = ['setTimeout', 'setInterval', 'clearTimeout', 'clearInterval']

module.exports = {
  plugins: ['typescript', 'import', 'react', 'unicorn', 'oxc'],
  categories: {correctness: 'error'},
  rules: {
    'import/no-cycle': ['error', {ignoreTypes: false}],
    'typescript/no-floating-promises': 'error',
    'typescript/no-misused-promises': 'error',
    'typescript/require-array-sort-compare': 'error',
    'typescript/no-explicit-any': 'error',
    'react/react-in-jsx-scope': 'off',
    'react/set-state-in-effect': 'off',
    'react/exhaustive-deps': 'error',
    'react/rules-of-hooks': 'error',
  },
  overrides: [
    ...layers.map((folder, layer) => importRules(folder, layer)),
    ...dataLayers.map((folder, layer) => ({
      ...importRules(`data/${folder}`, layers.indexOf('data'), [
        forbidden(['../createDataStore', '../DataProvider']),
        ...dataLayers
          .slice(layer + 1)
          .map(above => forbidden([`../${above}/**`, `@/data/${above}/**`])),
      ]),
      excludeFiles: ['**/*.test.{ts,tsx}'],
    })),
    {files: ['src/ui/Text.tsx'], rules: {'no-restricted-imports': 'off'}},
    {
      files: ['src/**', 'service/**'],
      excludeFiles: ['**/*.test.{ts,tsx}', ...insecureRandomAllowed],
      rules: {
        'no-restricted-properties': [
          'error',
          {
            object: 'Math',
            property: 'random',
            message: 'Use deviceCrypto: predictable IDs, keys or salts are unsafe.',
          },
        ],
      },
    },
    {
      files: ['src/data/**/*.ts', 'src/auth/session/**/*.ts'],
      excludeFiles: ['**/*.test.ts'],
      rules: {
        'no-restricted-globals': [
          'error',
          ...timers.map(name => ({
            name,
            message: 'Use the injected clock, so that tests control time.',
          })),
        ],
        'no-restricted-properties': [
          'error',
          {
            object: 'Date',
            property: 'now',
            message: 'Use the injected clock, so that tests control time.',
          },
          {
            object: 'Math',
            property: 'random',
            message: 'Use the injected crypto, so that tests control randomness.',
          },
        ],
      },
    },
    // node:test awaits its tests itself.
    {
      files: ['e2e/**/*.journey.ts', 'e2e/longDay.ts'],
      rules: {'typescript/no-floating-promises': 'off'},
    },
  ],
  ignorePatterns: ['node_modules', 'android', 'dist', 'assets'],
}
