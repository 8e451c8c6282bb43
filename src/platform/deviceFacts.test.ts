test.each([
  [
    'from the server that an emulator reaches',
    'http://10.0.2.2:8081/index.bundle',
    '10.0.2.2:8081',
  ],
  ['from the app itself', 'assets://index.android.bundle', null],
])('the script came %s', (_place, scriptURL, devServerHost) => {
  jest.isolateModules(() => {
    const {TurboModuleRegistry} = require('react-native') as typeof import('react-native')
    jest.spyOn(TurboModuleRegistry, 'get').mockReturnValue({getConstants: () => ({scriptURL})})
    const {deviceFacts} = require('./deviceFacts') as typeof import('./deviceFacts')
    expect(deviceFacts.devServerHost).toBe(devServerHost)
  })
})
