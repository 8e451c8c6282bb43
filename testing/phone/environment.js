const ReactNativeEnvironment = require('@react-native/jest-preset/jest/react-native-env')
const {require: requireTyped} = require('tsx/cjs/api')

/**
 * A phone's surroundings with a local service of their own. The service stands outside of what a phone
 * replaces, but in the same process, so that a journey can ask it what has arrived.
 */
module.exports = class PhoneEnvironment extends ReactNativeEnvironment {
  async setup() {
    await super.setup()
    this.service = await requireTyped('./service.ts', __filename).startService()
    const {env} = this.global.process
    env.EXPO_PUBLIC_API_URL = this.service.origin
    // As `.env` has it for the phone's build.
    env.EXPO_PUBLIC_USE_RN_FETCH = '1'
    env.EXPO_ROUTER_IMPORT_MODE = 'sync'
    // The app is loaded anew for each start, when it is too late to ask for a cleaning after each test.
    env.RNTL_SKIP_AUTO_CLEANUP = 'true'
    this.global.outside = {service: this.service, fetch, WebSocket}
  }

  async teardown() {
    await this.service?.close()
    await super.teardown()
  }
}
