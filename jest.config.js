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
      testMatch: ['<rootDir>/src/**/*.test.{ts,tsx}'],
      testPathIgnorePatterns: [...shared.testPathIgnorePatterns, '\\.node\\.test\\.ts$'],
      setupFiles: ['<rootDir>/testing/setupPhone.ts'],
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
