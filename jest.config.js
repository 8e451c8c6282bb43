const phonePreset = require('jest-expo/android/jest-preset')
const {writeEditorPage} = require('./scripts/editorPage.cjs')

// Whatever draws a note's sheet imports it.
writeEditorPage()

// Jest's own setting of the zone comes too late, so it is set before the workers start.
process.env.TZ = 'Europe/Berlin'

/**
 * Three kinds of tests: "phone" draws components as Android would, "engines" runs the session, the
 * store and the local service together in plain Node, "whole phone" uses the whole app as a person does.
 * A file named *.node.test.ts is of the second kind.
 */
const shared = {
  moduleNameMapper: {'^@/(.*)$': '<rootDir>/src/$1'},
  // The sheet package leaves its animations, the others their imports to the app's own compiler.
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
    // The phone's build of the icons is one that only a bundler can read.
    '^lucide-react-native/icons/(.*)$':
      '<rootDir>/node_modules/lucide-react-native/dist/cjs/icons/$1.js',
  },
  // Animations run in plain JavaScript where there is no native side.
  resolver: 'react-native-reanimated/jest/resolver.js',
  setupFiles: ['<rootDir>/testing/setupNative.ts'],
}

/** As every build has it: without the compiler, a change of language reaches no mounted screen. */
const withCompiler = transform =>
  Object.fromEntries(
    Object.entries(transform).map(([files, use]) => {
      const [transformer, options] = [use].flat()
      return options?.caller
        ? [
            files,
            [transformer, {...options, caller: {...options.caller, supportsReactCompiler: true}}],
          ]
        : [files, use]
    }),
  )

module.exports = {
  // Tests that try hundreds of orders take long where much else runs beside them.
  testTimeout: 120_000,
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
