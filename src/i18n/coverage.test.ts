import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { prepareEnglish, setLocale, tr, trAccount, trProviderSignIn } from './locale.ts'

const translators = { tr, trAccount, trProviderSignIn, translate: tr }
const call = /\b(tr|trAccount|trProviderSignIn|translate)\(\s*(['`])((?:(?!\2)[^\\$]|\\.)*)\2\s*[,)]/g

test('every text that the code translates has its English', async () => {
  await prepareEnglish()
  setLocale('en')
  const missing = readdirSync('src', { recursive: true, encoding: 'utf8' })
    .filter((file) => /\.tsx?$/.test(file) && !/\.test\.|kitPage|gallery/.test(file))
    .flatMap((file) =>
      [...readFileSync(`src/${file}`, 'utf8').matchAll(call)].flatMap(([, name, , text = '']) => {
        const chinese = text.replace(/\\(['`\\])/g, '$1').replace(/\\n/g, '\n')
        const english = translators[name as keyof typeof translators](chinese)
        return /\p{Script=Han}/u.test(chinese) && english === chinese ? [`${file}: ${chinese}`] : []
      }),
    )
  expect(missing).toEqual([])
})
