/*
 * Sends videos, photos, files and speech from a simulated iPhone while the app is hidden or ended
 * around the tap, then compares what arrived in the sandbox with exact lists, so that a loss or a
 * duplicate fails. Each event runs the steps of a place in its own order, and there is one test
 * per event, played over several places. The places of a test share one page and one account, and
 * the full lists are compared only after the last of them has played.
 */
import type { Locator, Page } from '@playwright/test'
import { assistantOf } from '../sandbox/assistant/assistantOf.ts'
import { relayFilesOf } from '../sandbox/services/files/relayFiles.ts'
import { chatsOf } from '../sandbox/services/messaging/Chats.ts'
import { momentsOf } from '../sandbox/services/moments/Moments.ts'
import type { Phone } from '../sandbox/shell/page/Phone.ts'
import { Conversation } from './Conversation.ts'
import { endInWebKit, expect, signIn, test } from './fixture.ts'
import { Messenger } from './Messenger.ts'

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })

/** Somebody's iPhone, with a video and three photos in its album. */
class Iphone {
  readonly #choose

  constructor(readonly page: Page) {
    this.#choose = button(page, '选择')
  }

  putAway = (isAway = true) =>
    this.page.evaluate((isAway) => (window as unknown as { phone: Phone }).phone.putAway(isAway), isAway)

  /** Chooses some in the open picker. */
  async pick(...places: readonly number[]) {
    // A chosen item drops out of the matches, so later positions move down by one: pick(0, 2)
    // clicks match 0, then match 1. Places have to be given in ascending order.
    for (const [chosen, place] of places.entries()) await this.#choose.nth(place - chosen).click()
    await button(this.page, /^完成/).click()
    await expect(this.#choose).toHaveCount(0)
  }

  /** The same, but from then on the system lets the app read nothing. */
  async pickUnread(...places: readonly number[]) {
    for (const [chosen, place] of places.entries()) await this.#choose.nth(place - chosen).click()
    // Hidden before the picker is confirmed, so the app gets its choice when it can no longer read
    // it. It stays hidden on return, and a send that follows directly happens in that state too.
    await this.putAway()
    await button(this.page, /^完成/).click()
    await expect(this.#choose).toHaveCount(0)
  }

  /** Makes no picture smaller any more until the app ends. */
  dawdle = () =>
    this.page.evaluate(() => {
      const { postMessage } = Worker.prototype
      // Requests that mention maxBytes are dropped without an error, so whoever waits for their
      // answer waits on; other messages reach the worker as before. The change lives in the page
      // and is gone after a reload.
      Worker.prototype.postMessage = function (this: Worker, ...given: [unknown]) {
        if (!JSON.stringify(given[0]).includes('maxBytes')) postMessage.apply(this, given)
      }
    })

  /** Ends the app, and clears its cache. */
  async kill() {
    await this.page.evaluate(async () => {
      const { disk } = (window as unknown as { phone: Phone }).phone
      // The cache goes first, while the page that gives access to the disk still runs. After the
      // reload the app has only what it kept elsewhere.
      await disk.remove(disk.within('CACHE', '')!)
    })
    await this.page.reload()
  }

  /** How many files wait in a store of the app. */
  waiting = (name: string) =>
    this.page.evaluate(
      (name) =>
        new Promise<number>((resolve) => {
          // The store has to exist already: opening an unknown name creates an empty database, and
          // transaction('files') then throws.
          const opening = indexedDB.open(name)
          opening.onsuccess = () => {
            const count = opening.result.transaction('files').objectStore('files').count()
            count.onsuccess = () => {
              opening.result.close()
              resolve(count.result)
            }
          }
        }),
      name,
    )
}

/** Where something leaves the phone. */
interface Place {
  /**
   * The events take these out of the object and call them bare, so they can't rely on "this";
   * sendAgain of the task names the task itself for that reason.
   */
  open(): Promise<unknown>
  choose(): Promise<unknown>
  send(): Promise<unknown>
  /** Shows once the app has heard of it. */
  sent: Locator
  /** What couldn't leave before the app ended lies there again. */
  sendAgain?(): Promise<unknown>
}

/**
 * The test reads these names: those starting with "the app ends" get the setup for an ended app,
 * and those ending with "after the tap" also play the voice message.
 */
const events: Record<string, (phone: Iphone, place: Place) => Promise<unknown>> = {
  async 'the phone is put away right after the tap'(phone, { choose, open, send, sent }) {
    await open()
    await choose()
    await send()
    await phone.putAway()
    await expect(sent.last()).toBeVisible()
    await phone.putAway(false)
  },
  async 'the app ends right after the tap'(phone, { choose, open, send, sendAgain, sent }) {
    await open()
    await choose()
    await send()
    await expect(sent.last()).toBeVisible()
    await phone.kill()
    await sendAgain?.()
  },
  async 'the app ends before the tap'(phone, { choose, open, send }) {
    await open()
    await choose()
    await phone.kill()
    // Nothing is chosen a second time, so what was picked before the app ended must have survived
    // it.
    await open()
    await send()
  },
}

for (const [event, play] of Object.entries(events))
  test(`what is chosen on a phone arrives once, though ${event}`, async ({ account, app: page, sandbox }) => {
    test.slow()
    const isEnded = event.startsWith('the app ends')
    if (isEnded) await endInWebKit(page, 'files in its databases')
    const start = sandbox.world.clock.now()
    const { control, world } = sandbox
    const me = account.username.toLowerCase()
    const owner = world.accounts.get(me)!
    const { conv } = control({ action: 'message', account: me, from: 'lin', text: '看' }) as { conv: string }
    const friend = chatsOf(world).find(conv, owner)!
    const colleague = chatsOf(world).private(owner, { host: 'pc-studio', name: '你的助理' })
    chatsOf(world).post(colleague, { sender: 'agent:assistant:pc-studio', agent: true, body: '好了叫我' })
    await page.goto(`${sandbox.url}/?shell=ios&items=4`)
    await button(page, '同意').click()
    await signIn(page, account, { remember: true })
    const phone = new Iphone(page)
    const chats = new Messenger(page)

    // Takes out a dash followed by at least nine digits: 'photo-4-1712345678901.mp4' becomes
    // 'photo-4.mp4', where the short number stays.
    const nameOf = (id: string) =>
      relayFilesOf(world)
        .find(id)!
        .name.replace(/-\d{9,}/, '')
    const sentTo = ({ messages }: typeof friend) =>
      messages
        .filter(({ sender }) => sender === me)
        .map(({ body, type }) => (type === 'file' ? nameOf(JSON.parse(body).fileId) : body))

    // One inner list for each user message since the test began, so a second copy shows as a
    // second list. Text gives the opening words and the bare file names, '/in/账.txt' becoming
    // '账.txt'; other parts give their type, such as 'image'.
    const heard = () =>
      [...owner.computers.values()]
        .flatMap((computer) => assistantOf(computer).sessions)
        .flatMap(({ messages }) => messages)
        .filter(({ createdAt = 0, role }) => role === 'user' && createdAt > start)
        .map(({ content }) =>
          content.flatMap((part) =>
            part.type === 'text' ? (part.text.match(/^谢谢，带上这些|[^/ ]+\.(txt|mp4)/g) ?? []) : part.type,
          ),
        )

    const more = async (item: string) => {
      await button(page, '更多').last().click()
      await page.getByRole('menuitem', { name: item, exact: true }).click()
    }
    const addFile = async () => {
      const chooser = page.waitForEvent('filechooser')
      await more('文件')
      await (await chooser).setFiles({ name: '账.txt', mimeType: 'text/plain', buffer: Buffer.from('伞 1') })
      await expect(page.getByText('账.txt')).toBeVisible()
    }
    const leave = async () => {
      const back = button(page, '返回')
      // isVisible answers at once without waiting, so one of the two has to be on the screen
      // before it is asked.
      await expect(back.or(chats.tab('聊天')).first()).toBeVisible()
      if (await back.isVisible()) await back.click()
      // The assistant's tab brings a bar of its own in place of the first one.
      await expect(() => chats.tab('聊天').click({ timeout: 2000 })).toPass()
    }
    const openChat = (name: RegExp) => async () => {
      await leave()
      await chats.show('会话')
      await chats.open(name)
    }
    const toFriend: Place = {
      sent: page.getByText('海边'),
      open: openChat(/林夏/),
      // In the picker, place 0 is photo-4.mp4, place 1 photo-3.png and place 2 photo-2.jpg, which
      // gives the names expected at the end.
      async choose() {
        await more('相册')
        await phone.pickUnread(0, 1)
      },
      send: () => chats.say('海边'),
    }
    const order: Place = {
      sent: page.getByText('整理一下'),
      open: openChat(/Studio Mac/),
      async choose() {
        await addFile()
        await more('相册')
        await phone.pickUnread(0, 2)
      },
      send: () => chats.say('整理一下'),
    }
    const moment: Place = {
      sent: page.getByText('山顶'),
      async open() {
        await leave()
        await chats.show('朋友圈')
        await button(page, '添加').click()
        await page.getByRole('menuitem', { name: '发朋友圈' }).click()
      },
      async choose() {
        await page.getByRole('textbox').first().fill('山顶')
        await button(page, '添加图片或视频').click()
        await phone.pickUnread(1, 2)
      },
      send: () => button(page, '发表').click(),
    }
    const assistant = new Conversation(page)
    // With the shrinking of pictures stalled, the message can't leave before the app ends, so the
    // progress text is what shows that the send was heard.
    const task: Place = {
      sent: page.getByText(isEnded ? '正在处理 2 张图片…' : '带上这些'),
      async open() {
        await leave()
        await assistant.open()
      },
      async choose() {
        await addFile()
        if (isEnded) await phone.dawdle()
        await more('相册')
        // Read while the app is still in front; pickUnread comes last because it leaves the app
        // hidden.
        await phone.pick(0, 1)
        await more('视频')
        await phone.pickUnread(0)
      },
      send: () => assistant.say('谢谢，带上这些'),
      async sendAgain() {
        await task.open()
        // What goes along may come a moment later.
        await expect(assistant.field).toHaveValue('谢谢，带上这些')
        await assistant.field.press('Enter')
        await expect.poll(heard).toHaveLength(1)
      },
    }
    const spoken: Place = {
      sent: button(page, '播放语音'),
      open: toFriend.open,
      async choose() {
        await button(page, '切换到语音').click()
        await button(page, '按住说话').hover()
        await page.mouse.down()
        // Holds until the counter has left 0:00, so that there is something to send; 0:01 passes.
        await expect(page.getByRole('status').getByText(/^0:(?!00)/)).toBeVisible()
      },
      send: () => page.mouse.up(),
      // The phone may not have had it whole by then: it waits to be sent by hand.
      async sendAgain() {
        await leave()
        await chats.show('会话')
        await page.getByRole('button', { name: /林夏/ }).first().click()
        const waiting = button(page, '发送录音')
        // Waits until it is settled whether the recording lies there or has gone already. Only in
        // the first case is there anything to click.
        await expect
          .poll(async () => (await waiting.isVisible()) || sentTo(friend).includes('语音.webm'))
          .toBe(true)
        if (await waiting.isVisible()) await waiting.click()
      },
    }
    // Gives the consent that the first message asks for, so that no event runs into the dialog.
    // This 谢谢 leads the list expected of the chat.
    await order.open()
    await chats.say('谢谢')
    await button(page, '同意').click()
    // Whoever holds a finger on the screen has sent nothing yet.
    const isSpoken = event.endsWith('after the tap')
    for (const place of [toFriend, order, moment, task, ...(isSpoken ? [spoken] : [])])
      await play(phone, place)

    const posted = () =>
      momentsOf(world)
        .posts.filter(({ author }) => author === me)
        .map(({ images, text }) => [text, ...images.map(({ file }) => nameOf(file))])
    await expect
      .poll(() => sentTo(friend))
      .toEqual([
        'photo-4.mp4',
        'photo-3.png',
        '海边',
        ...(isSpoken ? [expect.stringMatching(/^语音\.(m4a|webm)$/)] : []),
      ])
    await expect
      .poll(() => sentTo(colleague))
      .toEqual(['谢谢', '整理一下', '账.txt', 'photo-4.mp4', 'photo-2.jpg'])
    await expect.poll(posted).toEqual([['山顶', 'photo-3.png', 'photo-2.jpg']])
    await expect.poll(heard).toEqual([['谢谢，带上这些', '账.txt', 'photo-4.mp4', 'image', 'image']])
    // What an interrupted copy has left goes at the next start.
    await page.reload()
    for (const store of ['tovra-im-outgoing', 'tovra-moments-waiting'])
      await expect.poll(() => phone.waiting(store)).toBe(0)
  })
