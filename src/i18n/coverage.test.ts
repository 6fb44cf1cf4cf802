import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { EnglishTexts } from './englishTexts.ts'
import { prepareEnglish, setLocale, tr, trAccount, trProviderSignIn } from './locale.ts'

const translators = { tr, trAccount, trProviderSignIn, translate: tr }
const call = /\b(tr|trAccount|trProviderSignIn|translate)\(\s*(['`])((?:(?!\2)[^\\$]|\\.)*)\2\s*[,)]/g

const files = readdirSync('src', { recursive: true, encoding: 'utf8' }).filter(
  (file) => /\.tsx?$/.test(file) && !/\.test\.|kitPage|gallery/.test(file),
)

const translatedIn = (file: string) =>
  [...readFileSync(`src/${file}`, 'utf8').matchAll(call)]
    .map(([, name = '', , text = '']) => ({
      name: name as keyof typeof translators,
      chinese: text.replace(/\\(['`\\])/g, '$1').replace(/\\n/g, '\n'),
    }))
    .filter(({ chinese }) => /\p{Script=Han}/u.test(chinese))

test('every text that the code translates has its English', async () => {
  await prepareEnglish()
  setLocale('en')
  const missing = files.flatMap((file) =>
    translatedIn(file).flatMap(({ name, chinese }) =>
      translators[name](chinese) === chinese ? [`${file}: ${chinese}`] : [],
    ),
  )
  expect(missing).toEqual([])
})

const beforeSignIn =
  /^(account\/(login|phone)\/|shell\/(boot\/|prompts\/AddToHomeScreen)|ui\/(sheets\/Sheet\.|confirmDialog))/

test('what stands before the sign-in has its English in the tables that come first', async () => {
  const english = new EnglishTexts(() => {})
  await english.loadFirst()
  const missing = files
    .filter((file) => beforeSignIn.test(file))
    .flatMap((file) => translatedIn(file).map(({ chinese }) => chinese))
    .filter((chinese) => english.get(chinese) === undefined)
  expect(missing).toEqual([])
})
