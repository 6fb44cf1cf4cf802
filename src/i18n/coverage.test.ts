/*
 * Walks the source tree and checks that the Chinese texts written in the app have English. `files`
 * picks the sources, `textsOf` parses one and `chineseIn` walks its syntax tree, handing out each
 * text together with the translator that applies at that spot. The first test runs these
 * translators over the files that `withoutEnglish` doesn't exempt. The second looks only at
 * screens before the sign-in and uses a separate set of tables. The first test needs the tables
 * loaded and the language set to English, because the translators otherwise give the Chinese back
 * and everything would count as missing.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { parseSync } from 'vite'
import { expect, test } from 'vitest'
import { EnglishTexts } from './englishTexts.ts'
import { miniAppWord, notebookWord, prepareEnglish, setLocale, tr, translateViewerText } from './locale.ts'

/** Files and folders with Chinese that has no English, and why it needs none. */
const withoutEnglish = {
  'computers, relays and assistants write or read it': [
    'account/credits/topUp/cardChannel.ts',
    'agent/chat/sending/chooseRoute.ts',
    'agent/chat/sending/enclosures/meetingPrompt.ts',
    'agent/claude/chat/backgroundTaskPrompt.ts',
    'agent/claude/chat/toolSteps.ts',
    'agent/mirror/legacyMirror.ts',
    'agent/suggestions/suggestionContext.ts',
    'calls/audio/recordingStopText.ts',
    'calls/engine/callInstructions.ts',
    'calls/engine/callQuestion.ts',
    'calls/engine/callRecord',
    'calls/engine/callTaskProgress.ts',
    'calls/engine/callTranscript.ts',
    'calls/engine/coordinatorTexts.ts',
    'calls/engine/ledgerTexts.ts',
    'calls/engine/speakableRules.ts',
    'calls/engine/speechLabels.ts',
    'calls/engine/taskTexts.ts',
    'calls/engine/toolSpeech.ts',
    'calls/engine/withdrawDecision.ts',
    'files/preview/parsing/handlePreviewRequest.ts',
    'relay/socket/RelayConnection.ts',
    'shared/calls/openingLine.ts',
    'shared/calls/taskPrompts.ts',
    'shared/im/',
    'shared/mail/',
    'shared/sync/',
    'shared/tasks/errorCleaning.ts',
    'shared/text/aiLabels.ts',
    'shared/transcript/',
    'ui/texts/saveToNotebook.ts',
    'workbench/assistant/askAssistant.ts',
  ],
  'it is a name': [
    'calls/save/callSaveState.ts',
    'calls/ui/voices/callVoiceList.ts',
    'composer/tables/tablePictureName.ts',
    'i18n/locale.ts',
    'im/data/send/Sending.ts',
    'im/home/historyFileName.ts',
    'mail/icons/providers.ts',
    'media/audio/meeting/meetingCapture.ts',
    'pet/pets.ts',
    'shared/calls/callVoiceCatalogue.ts',
    'shared/calls/standardVoices.ts',
    'shared/models/tiers.ts',
  ],
  'it is the same in every language': [
    'agent/render/mapTools.ts',
    'agent/render/reasoning/ReasoningBlock.tsx',
    'agent/sessions/search/matching.ts',
    'attention/takeover/browserName.ts',
    'files/preview/workbook/',
    'im/bots/guides/agentGuide.ts',
    'im/bots/guides/connectionGuide.ts',
    'mail/reader/mailTexts.ts',
    'shared/names/',
    'voice/speech/speakableText.ts',
  ],
  'people find things by these words, in both languages': [
    'miniapps/centre/officialTools.tsx',
    'notebook/editor/menus/offers.ts',
  ],
  'the file has English of its own, or puts the text together first': [
    'me/guide/',
    'shared/account/aiConsentTexts.ts',
    'shared/calls/callTimes.ts',
    'shared/colleagues/profile.ts',
    'notebook/notes/',
    'shared/notebook/saveText.ts',
    'oa/forms/',
    'shared/text/changeTimes.ts',
    'ui/wheels/',
    'voice/interpret/languages.ts',
  ],
}

/**
 * Keyed by the name of the called function. Texts inside such a call are checked against that
 * function's own table instead of the file's usual translator.
 */
const translators: Record<string, (chinese: string) => string> = { translateViewerText }
/** Their arguments are compared, or written to the log. */
const silent = /^(startsWith|endsWith|includes|indexOf|split|replace|RegExp|log|info|warn|error)$/

/**
 * Paths are relative to `src`, which the prefixes in `withoutEnglish` and `beforeSignIn` rely on.
 * The pattern `i18n\/english` drops both the tables in `i18n/english/` and `i18n/englishTexts.ts`.
 */
const files = readdirSync('src', { recursive: true, encoding: 'utf8' }).filter(
  (file) => /\.tsx?$/.test(file) && !/\.test\.|\/test[A-Z]|kitPage|gallery|i18n\/english/.test(file),
)

/**
 * Just the fields that the walk reads. They are all optional, because the walk also passes through
 * arrays and plain objects that are no syntax nodes.
 */
interface Node {
  type?: string
  value?: unknown
  operator?: string
  callee?: { name?: string; property?: { name?: string } }
}

/** The Chinese texts in a part of a file, each with what translates it. */
function* chineseIn(part: unknown, translate = tr): Generator<{ chinese: string; translate: typeof tr }> {
  // Ends the walk at strings, numbers and null. Arrays go on, since `Object.values` gives their
  // elements.
  if (typeof part !== 'object' || part === null) return
  const { type = '', value, operator = '', callee } = part as Node
  // For `console.info('…')` this is `info`, for `tr('…')` it is `tr`, and for a node that is no
  // call it is empty.
  const called = callee?.property?.name ?? callee?.name ?? ''
  // Returning here leaves out everything below the node, not just its direct texts. The operator
  // test covers both `==` and `===`.
  if (silent.test(called) || operator.startsWith('==')) return
  // A template piece keeps its text one level deeper, in `cooked`, where escapes are already
  // resolved. A template with values in it gives one text for each piece between them.
  const text = type === 'TemplateElement' ? (value as { cooked: string }).cooked : value
  const isText = ['Literal', 'TemplateElement', 'JSXText'].includes(type) && typeof text === 'string'
  if (isText && /\p{Script=Han}/u.test(text)) yield { chinese: text, translate }
  // The translator is handed down the tree, so a text nested deeper in a `translateViewerText`
  // call is still checked with that function.
  for (const child of Object.values(part)) yield* chineseIn(child, translators[called] ?? translate)
}

/** Rooms that word some texts in their own way. */
const ownWords: Record<string, (chinese: string) => string> = {
  miniapps: miniAppWord,
  notebook: notebookWord,
}

function textsOf(file: string) {
  // The first folder of the path decides: `notebook/a.ts` asks `notebookWord` first, while
  // `mail/a.ts` has no entry and goes straight to `tr`.
  const wordOf = ownWords[file.split('/')[0]!]
  const translate = (chinese: string) => {
    const own = wordOf?.(chinese)
    // A room's translator gives the Chinese back when its table has nothing, so an unchanged text
    // means that the general tables must be asked.
    return own === undefined || own === chinese ? tr(chinese) : own
  }
  return [...chineseIn(parseSync(file, readFileSync(`src/${file}`, 'utf8')).program, translate)]
}

test('every Chinese text has its English', async () => {
  // Must be awaited: `setLocale` starts loading too, but doesn't wait for it, and the lookups
  // below run at once.
  await prepareEnglish()
  setLocale('en')
  // Entries are compared as beginnings of paths: `shared/im/` exempts the whole folder,
  // `calls/engine/callRecord` whatever starts that way.
  const exceptions = Object.values(withoutEnglish).flat()
  // A text counts as missing when its translation equals itself. An empty English text differs
  // from the Chinese and therefore passes.
  const missing = files
    .filter((file) => !exceptions.some((exception) => file.startsWith(exception)))
    .flatMap((file) =>
      textsOf(file).flatMap(({ chinese, translate }) =>
        translate(chinese) === chinese ? [`${file}: ${chinese}`] : [],
      ),
    )
  expect(missing).toEqual([])
})

/**
 * Anchored at the start of the path. The dot after `Sheet` limits that entry to files named
 * exactly so, while `EmptyState` also takes longer names.
 */
const beforeSignIn =
  /^(account\/(login|phone)\/|shell\/(boot\/|prompts\/AddToHomeScreen)|ui\/(sheets\/Sheet\.|confirmDialog|panes\/Fetched|kit\/EmptyState))/

test('what stands before the sign-in has its English in the tables that come first', async () => {
  // A fresh instance is needed, because the one behind `tr` may already hold every table and would
  // hide a text that stands only in a later one.
  const english = new EnglishTexts(() => {})
  await english.loadFirst()
  // The exemptions aren't applied here, and the translator found with each text is ignored: only
  // the merged first tables count. An empty English text is present, hence the comparison with
  // `undefined`.
  const missing = files
    .filter((file) => beforeSignIn.test(file))
    .flatMap((file) => textsOf(file).map(({ chinese }) => chinese))
    .filter((chinese) => english.get(chinese) === undefined)
  expect(missing).toEqual([])
})
