const ReactNativeEnvironment = require('@react-native/jest-preset/jest/react-native-env')
const {require: requireTyped} = require('tsx/cjs/api')

/**
 * Jest environment of the simulated phone, with its own local service. The service runs in the same process
 * but outside the mocked modules, so that tests can query it.
 */
module.exports = class PhoneEnvironment extends ReactNativeEnvironment {
  async setup() {
    await super.setup()
    this.service = await requireTyped('./service.ts', __filename).startService()
    const {env} = this.global.process
    env.EXPO_PUBLIC_API_URL = this.service.origin
    // The same as in `.env` for the phone's build.
    env.EXPO_PUBLIC_USE_RN_FETCH = '1'
    env.EXPO_ROUTER_IMPORT_MODE = 'sync'
    // React Native Testing Library would register its cleanup when the app is loaded, which is too late
    // during a test.
    env.RNTL_SKIP_AUTO_CLEANUP = 'true'
    this.global.testEnvironment = {service: this.service, fetch, WebSocket}
  }

  async teardown() {
    await this.service?.close()
    await super.teardown()
  }
}
