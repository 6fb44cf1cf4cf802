/*
 * Draws the attention entries, the speed badges and, in two cases, the rename sheet on one page,
 * and saves a screenshot of each case. Theme, language and texts are set before the render, and
 * the picture comes last. Nothing is compared, so a case fails just when one of its steps does.
 */
import { test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale, textsReady, prepareEnglish } from '#i18n/locale.ts'
import { setTheme } from '#ui/theme/themes.ts'
import { AttentionBadge } from '#ui/attention/AttentionBadge.tsx'
import { AttentionEntry } from '#ui/attention/AttentionEntry.tsx'
import { AttentionInboxContext } from '#ui/attention/attentionInbox.ts'
import { ElsewhereAttentionBanner } from '#ui/attention/ElsewhereAttentionBanner.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { SessionRenameSheet } from './SessionRenameSheet.tsx'
import { SpeedBadge } from './SpeedBadge.tsx'

const ask = (sessionId: string) => ({
  host: 'mac',
  item: { sessionId, state: 'pending', world: 'workspace', kind: 'permission', label: '周末去莫干山的安排，订三间房' },
})

// The columns are theme, locale, width, height and whether the rename sheet is open. The title
// prints the first two alone, so two cases share each title.
test.each([
  ['lark', 'zh', 390, 844, false],
  ['dark', 'en', 390, 844, false],
  ['lark', 'zh', 390, 844, true],
  ['dark', 'en', 1024, 768, true],
] as const)('%s %s', async (theme, locale, width, height, sheet) => {
  await page.viewport(width, height)
  setTheme(theme as never)
  setLocale(locale)
  await textsReady()
  await prepareEnglish()
  await render(
    <AttentionInboxContext value={{ count: 2, entries: [ask('a')], open() {} }}>
      <div style={{ background: 'var(--bg-soft)', minHeight: height, padding: 16 }}>
        <AttentionEntry />
        <Card><AttentionEntry variant="settings" /></Card>
        <ElsewhereAttentionBanner host="mac" sessionId="here" onOpenSession={() => {}} />
        <p><SpeedBadge speed={{ read: () => ({ generating: false, waiting: true, waitingSince: Date.now() - 8000 }) }} /></p>
        <p><SpeedBadge speed={{ read: () => ({ generating: true, tokensPerSecond: 48, source: 'live' }) }} /></p>
        <p><SpeedBadge speed={{ read: () => ({ generating: false, tokensPerSecond: 48, source: 'call' }) }} /></p>
        <AttentionBadge otherCount={3} />
        {sheet && <SessionRenameSheet title="周末去莫干山的安排" where="书房台式机" onSave={async () => {}} onClose={() => {}} />}
      </div>
    </AttentionInboxContext>,
  )
  // A fixed wait of 600 ms lies between the render and the picture; nothing here checks that the
  // page has come to rest.
  await new Promise((r) => setTimeout(r, 600))
  // Width and sheet belong in the name: without them, the two lark cases would write to the same
  // path.
  await page.screenshot({ path: `/work/main/node_modules/.look/${theme}-${locale}-${width}-${sheet}.png` })
})
