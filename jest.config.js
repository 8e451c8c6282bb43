// Jest's own setting of the zone comes too late, so it is set before the workers start.
process.env.TZ = 'Europe/Berlin'

/**
 * Two kinds of tests: "phone" draws components as Android would, "engines" runs the session, the
 * store and the local service together in plain Node. A file named *.node.test.ts is of the second kind.
 */
const shared = {
  moduleNameMapper: {'^@/(.*)$': '<rootDir>/src/$1'},
  testPathIgnorePatterns: ['/node_modules/', '/android/', '/dist/'],
  modulePathIgnorePatterns: ['<rootDir>/android/', '<rootDir>/dist/'],
}

module.exports = {
  projects: [
    {
      ...shared,
      displayName: 'phone',
      preset: 'jest-expo/android',
      // Animations run in plain JavaScript where there is no native side.
      resolver: 'react-native-reanimated/jest/resolver.js',
      testMatch: ['<rootDir>/src/**/*.test.{ts,tsx}'],
      testPathIgnorePatterns: [...shared.testPathIgnorePatterns, '\\.node\\.test\\.ts$'],
      setupFiles: ['<rootDir>/testing/setupNative.ts'],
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
