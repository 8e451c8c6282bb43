import {join} from 'node:path'
import {transformSync} from '@babel/core'

function compile(file: string, platform: string) {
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
  ['a view forgets its texts with the language', 'tasks/Title.tsx', '@/i18n/compilerRuntime'],
  ['so does a hook beside it', 'tasks/useTitle.js', '@/i18n/compilerRuntime'],
  ['and a provider', 'tasks/TitleProvider.tsx', '@/i18n/compilerRuntime'],
  [
    'what the memory itself is made of keeps its own',
    'platform/title.js',
    'react/compiler-runtime',
  ],
])('%s', (_situation, file, runtime) => {
  for (const platform of ['web', 'android'])
    expect(compile(file, platform)).toMatch(new RegExp(`from ?"${runtime}"`))
})
