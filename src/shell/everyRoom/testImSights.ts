/*
 * Sets up two searches to be run one after the other over the same two messages, with `seen`
 * reading what the search shows at that moment.
 */
import { ConvSearch } from '#im/data/search/ConvSearch.ts'
import { ImSearch } from '#im/data/search/ImSearch.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import type { Somebody } from './testLine.ts'
import { noPause, type Sight } from './testSights.ts'

const surroundings = { clock: noPause }

/** What Lin has written; the answer is where. */
function wordsOfLin({ control }: Somebody) {
  const write = (text: string) => control({ action: 'message', account: 'demo', from: 'lin', text })
  // Both messages are written; the chat is read from the first answer. Each search word occurs in
  // one text only: 帐篷 finds the tent and never the lantern, so it shows whose results are on
  // display.
  return ['帐篷在车里', '灯笼在家里'].map(write)[0]!.conv!
}

/** What Demo looks for, one after the other. */
export const imSights: Record<string, (who: Somebody) => Promise<Sight> | Sight> = {
  'a search of chats'(who) {
    wordsOfLin(who)
    const search = new ImSearch({ signIn: signedInTo(who.ctl), surroundings })
    return {
      first: () => search.runImSearch('帐篷'),
      second: () => search.runImSearch('灯笼'),
      seen: () => search.snapshot().chats,
    }
  },
  'a search in a chat'(who) {
    const search = new ConvSearch({ signIn: signedInTo(who.ctl), surroundings }, wordsOfLin(who))
    return {
      first: () => search.start('帐篷'),
      second: () => search.start('灯笼'),
      seen: () => search.snapshot().rows.map(({ body }) => body),
    }
  },
}
