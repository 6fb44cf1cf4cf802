/*
 * Shows a finished mini app: the tool result describes it with kind 'miniapp', an id, a title and
 * a description, and a sentence then points to the card.
 */
import type { Demo } from './demo.ts'

export const miniAppDemos: readonly Demo[] = [
  {
    words: /小程序|mini ?app/i,
    zh: ['小程序', '一张能打开小程序的卡片'],
    en: ['mini app', 'a card that opens a mini app'],
    async play(turn) {
      const title = turn.text('四子棋', 'Four in a row')
      // The appId stands in the input and in the details; both have to name the same app.
      await turn.use({
        name: 'miniapp_status',
        input: { appId: 'four-in-a-row' },
        result: {
          content: turn.text('已上架', 'Published'),
          details: {
            kind: 'miniapp',
            appId: 'four-in-a-row',
            title,
            description: turn.text('先连成四个的赢。', 'Four in a row wins.'),
          },
        },
      })
      await turn.say(turn.text('做好了，点卡片就能玩。', 'It is ready. Tap the card to play.'))
    },
  },
]
