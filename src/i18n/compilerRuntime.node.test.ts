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
  ['a provider beside it keeps its memory', 'tasks/TitleProvider.tsx', 'react/compiler-runtime'],
  ['a hook beside it, too', 'tasks/useTitle.js', 'react/compiler-runtime'],
])('%s', (_situation, file, runtime) => {
  for (const platform of ['web', 'android'])
    expect(compile(file, platform)).toMatch(new RegExp(`from ?"${runtime}"`))
})
