/*
 * Compiles a one-line component under different file names and checks which module its compiler
 * cache is imported from. The source is the same in each case, so only the file name decides.
 */
import {join} from 'node:path'
import {transformSync} from '@babel/core'

function compile(file: string, platform: string) {
  // Babel passes this to its config and plugins, which can choose their output by platform.
  const caller = {
    name: 'metro',
    platform,
    supportsReactCompiler: true,
    supportsStaticESM: true,
  }
  return transformSync('export const Title = ({text}) => <b title={text}>{text}</b>', {
    cwd: join(__dirname, '../..'),
    filename: join(__dirname, '..', file),
    caller,
  })?.code
}

test.each([
  [
    'a component uses the cache that is cleared with the language',
    'tasks/Title.tsx',
    '@/i18n/compilerRuntime',
  ],
  ['a hook does, too', 'tasks/useTitle.js', '@/i18n/compilerRuntime'],
  ['a provider does, too', 'tasks/TitleProvider.tsx', '@/i18n/compilerRuntime'],
  [
    'a module that the cache depends on uses React’s own',
    'platform/title.js',
    'react/compiler-runtime',
  ],
])('%s', (_situation, file, runtime) => {
  // The optional space accepts compact output, too.
  for (const platform of ['web', 'android'])
    expect(compile(file, platform)).toMatch(new RegExp(`from ?"${runtime}"`))
})
