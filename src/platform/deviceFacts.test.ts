test.each([
  [
    'the development server, as seen from an emulator',
    'http://10.0.2.2:8081/index.bundle',
    '10.0.2.2:8081',
  ],
  ['the app’s own bundle', 'assets://index.android.bundle', null],
])('devServerHost when the script was loaded from %s', (_source, scriptURL, devServerHost) => {
  jest.isolateModules(() => {
    const {TurboModuleRegistry} = require('react-native') as typeof import('react-native')
    jest.spyOn(TurboModuleRegistry, 'get').mockReturnValue({getConstants: () => ({scriptURL})})
    const {deviceFacts} = require('./deviceFacts') as typeof import('./deviceFacts')
    expect(deviceFacts.devServerHost).toBe(devServerHost)
  })
})
