const phonePreset = require('jest-expo/android/jest-preset')
const {writeEditorPage} = require('./scripts/editorPage.cjs')

// The note sheet imports the generated editor page.
writeEditorPage()

// Workers read the time zone when they start, so it must be set before.
process.env.TZ = 'Europe/Berlin'

/**
 * Three projects: "phone" renders components with the Android code, "engines" runs the session, the store
 * and the local service in plain Node (files named *.node.test.ts), "whole phone" runs the complete app.
 */
const shared = {
  moduleNameMapper: {'^@/(.*)$': '<rootDir>/src/$1'},
  // These packages are published uncompiled: @gorhom with worklets, the others as ES modules.
  transformIgnorePatterns: phonePreset.transformIgnorePatterns.map(pattern =>
    pattern.replace('(?!(', '(?!(@gorhom|@shopify|@noble|'),
  ),
  testPathIgnorePatterns: ['/node_modules/', '/android/', '/dist/'],
  modulePathIgnorePatterns: ['<rootDir>/android/', '<rootDir>/dist/'],
}

const phone = {
  ...shared,
  preset: 'jest-expo/android',
  moduleNameMapper: {
    ...shared.moduleNameMapper,
    // Only a bundler can load the icons' React Native build.
    '^lucide-react-native/icons/(.*)$':
      '<rootDir>/node_modules/lucide-react-native/dist/cjs/icons/$1.js',
  },
  // Jest has no native modules, so Reanimated runs its animations in JavaScript.
  resolver: 'react-native-reanimated/jest/resolver.js',
  setupFiles: ['<rootDir>/testing/setupNative.ts'],
}

/** Enables the React Compiler, as in every build. Without it, mounted screens ignore a change of language. */
const withCompiler = transform =>
  Object.fromEntries(
    Object.entries(transform).map(([files, transformerConfig]) => {
      const [transformer, options] = [transformerConfig].flat()
      return options?.caller
        ? [
            files,
            [transformer, {...options, caller: {...options.caller, supportsReactCompiler: true}}],
          ]
        : [files, transformerConfig]
    }),
  )

module.exports = {
  // Only ends tests that hang. Those that try hundreds of event orders take minutes on a busy machine.
  testTimeout: 1_200_000,
  projects: [
    {
      ...phone,
      displayName: 'phone',
      testMatch: ['<rootDir>/src/**/*.test.{ts,tsx}'],
      testPathIgnorePatterns: [...shared.testPathIgnorePatterns, '\\.node\\.test\\.ts$'],
    },
    {
      ...phone,
      displayName: 'whole phone',
      transform: withCompiler(phonePreset.transform),
      testEnvironment: '<rootDir>/testing/phone/environment.js',
      testMatch: ['<rootDir>/testing/phone/*.test.ts'],
      setupFiles: [...phone.setupFiles, '<rootDir>/testing/phone/mocks.ts'],
    },
    {
      ...shared,
      displayName: 'engines',
      preset: 'jest-expo/node',
      testEnvironment: 'node',
      testMatch: ['<rootDir>/{src,service,testing}/**/*.node.test.ts'],
    },
  ],
}
