/*
 * Runs the posts' screens in a real browser against a relay made of canned replies. `start` builds
 * the relay, the controller and the host, and each test renders a screen with them, acts as a user
 * would and then checks both what is shown and what was sent. Replies can be given to `start` or
 * exchanged later in `relay.replies`, which is how a failure turns into a success halfway through
 * a test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { messagingFor } from '#im/data/Messaging.ts'
import { testPicture } from '#people/faces/testFaces.ts'
import { Changes } from '#relay/changes.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { testRelay } from '#relay/testRelay.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import { MomentCompose } from './compose/MomentCompose.tsx'
import { MomentsFeed } from './feed/MomentsFeed.tsx'
import { momentsFor } from './Moments.ts'
import type { MomentsHost } from './MomentsHost.ts'
import { MomentsScreen } from './MomentsScreen.tsx'
import { MomentDetail } from './notices/MomentDetail.tsx'
import { ContactCover } from './profile/ContactCover.tsx'

/**
 * The id is the text as well, so a test finds a post on screen by its id. `more` comes last and
 * may replace any field.
 */
const post = (id: string, more: object = {}) => ({ id, author: 'lin', text: id, createdAt: 1, ...more })
/**
 * 'demo' is the signed-in user and a colleague of the other two.
 */
const members = [{ username: 'emma' }, { username: 'zhou' }, { username: 'demo' }]

/**
 * The given replies are spread last and so replace the usual ones. A reply is a body, a function
 * of the request's body, or a number for a failing HTTP status.
 */
function start(replies: Parameters<typeof testRelay>[1] = {}) {
  const posted: unknown[] = []
  const relay = testRelay('demo', {
    'GET /app/im/friends': { friends: [{ username: 'lin' }], incoming: [], outgoing: [] },
    'GET /app/im/bots': { bots: [] },
    'GET /app/im/blocks': { blocks: [] },
    'GET /app/oa/orgs': { orgs: [{ id: 'org', name: '青桐设计' }] },
    'GET /app/oa/orgs/org': { members },
    'GET /app/im/moments': { moments: [], more: false },
    'POST /app/im/moments': (body) => {
      // Kept as it was sent, so a test can compare the whole request and count how many there
      // were.
      posted.push(body)
      return { moment: post('new', { author: 'demo', ...(body as object) }) }
    },
    ...replies,
  })
  const ctl = Object.assign(relay.ctl, { changes: new Changes() }) as unknown as MultiNodeController
  // One spy stands for every way off the screen, so it can't tell which of them was taken.
  const went = vi.fn()
  const host: MomentsHost = {
    ctl,
    moments: momentsFor(ctl),
    me: messagingFor(ctl).signIn.me,
    openPerson: went,
    openMoments: went,
    onOpenMoment: went,
    openNotices: went,
    compose: went,
  }
  return { host, posted, relay, went }
}

// Tests share the page's storage, and what one leaves there would change the next. Within a test
// it stays, which the test of kept covers needs.
beforeEach(() => localStorage.clear())

test('a post is written, meant for some, and sent once', async () => {
  const { host, posted } = start()
  const closed = vi.fn()
  const page = await render(
    <MomentsScreen host={host}>
      <MomentCompose onBack={() => {}} onClose={closed} />
    </MomentsScreen>,
  )
  const send = page.getByRole('button', { name: '发表' })
  const field = page.getByPlaceholder('这一刻的想法…')
  await expect.element(send).toBeDisabled()
  // An empty text and one that is too long both keep the button off. These are 2001 emoji, or 4002
  // UTF-16 units.
  await field.fill('😀'.repeat(2001))
  await expect.element(send).toBeDisabled()
  // The spaces around the text must be gone from the request below.
  await field.fill(' 早安 ')

  await page.getByRole('button', { name: /谁可以看/ }).click()
  await page.getByRole('button', { name: /不给谁看/ }).click()
  const done = page.getByRole('button', { name: /完成/ })
  // Hiding a post from nobody is no choice, so it can't be confirmed yet.
  await expect.element(done).toBeDisabled()
  await page.getByRole('checkbox', { name: '全部同事' }).click()
  // All colleagues were ticked the moment before, so this takes zhou out again and leaves emma.
  // The user's own name, though among the members, doesn't get into the audience either.
  await page.getByRole('checkbox', { name: 'zhou' }).click()
  await expect.element(page.getByRole('checkbox', { name: 'emma' })).toBeChecked()
  await done.click()
  await expect.element(page.getByRole('button', { name: /谁可以看.*不给谁看:emma/ })).toBeVisible()
  // The second click comes before the first post is through, and still only one request may go
  // out.
  await send.dblClick()
  await vi.waitFor(() => expect(posted).toHaveLength(1))
  const audience = { users: ['emma'], groups: [], orgs: [] }
  expect(posted).toEqual([{ text: '早安', images: [], visibility: 'exclude', audience }])
  expect(closed).toHaveBeenCalledOnce()
})

// The third post below has no author: such a broken record must not keep the others from showing.
test('a comment is written over the posts; Enter sends it, Back only closes it', async () => {
  const comments: unknown[] = []
  const { host, went } = start({
    'GET /app/im/moments': {
      moments: [
        post('早安', { comments: [{ id: 'c', author: 'emma', text: '早' }] }),
        post('一\n二\n三\n四\n五\n六\n七', { createdAt: 0 }),
        { id: 'broken', author: null },
      ],
    },
    'POST /app/im/moments/comment': (body) => {
      comments.push(body)
      return {}
    },
  })
  const page = await render(
    <MomentsScreen host={host}>
      <MomentsFeed onOpenUser={went} />
    </MomentsScreen>,
  )
  await page.getByRole('button', { name: 'emma: 早' }).click()
  const field = page.getByPlaceholder('回复 emma')
  await field.fill('你也早')
  // True means that something took the Back: here the comment bar, which closes and keeps its
  // text.
  expect(dispatchBack()).toBe(true)
  await expect.element(field).not.toBeInTheDocument()
  await page.getByRole('button', { name: 'emma: 早' }).click()
  await expect.element(field).toHaveValue('你也早')
  // The key goes to whatever has the focus, so this also proves that the bar focused its field
  // when it opened again.
  await userEvent.keyboard('{Enter}')
  // The relay answers with an empty object, so the names and the text in this line come from the
  // phone itself.
  await expect.element(page.getByRole('button', { name: 'demo 回复 emma: 你也早' })).toBeVisible()
  await vi.waitFor(() => expect(comments).toEqual([{ id: '早安', text: '你也早', replyTo: 'emma' }]))

  // The second post has seven lines, enough to be folded.
  await page.getByRole('button', { name: '全文' }).click()
  await expect.element(page.getByRole('button', { name: '收起' })).toBeVisible()
})

// Both colleagues are called 王伟. The comment shows just that name, but the hint of the field adds
// the username.
test('an answer to one of two people of a name says whose comment it is for', async () => {
  const comments = [{ id: 'c', author: 'emma', text: '早' }]
  const { host, went } = start({
    'GET /app/oa/orgs/org': { members: ['emma', 'zhou'].map((username) => ({ username, realName: '王伟' })) },
    'GET /app/im/moments': { moments: [post('早安', { comments })] },
  })
  const page = await render(
    <MomentsScreen host={host}>
      <MomentsFeed onOpenUser={went} />
    </MomentsScreen>,
  )
  await page.getByRole('button', { name: '王伟: 早' }).click()
  await expect.element(page.getByPlaceholder('回复 王伟 (emma)')).toBeVisible()
})

test('a comment and a post go only once their question is answered', async () => {
  // One spy answers both kinds of deletion, so its count runs on from the comment to the post.
  const gone = vi.fn((_: unknown) => ({}))
  const comments = [{ id: 'c', author: 'demo', text: '早' }]
  const { host, went } = start({
    'GET /app/im/moments': { moments: [post('早安', { author: 'demo', comments })] },
    'POST /app/im/moments/comment/delete': gone,
    'POST /app/im/moments/delete': gone,
  })
  const page = await render(
    <MomentsScreen host={host}>
      <MomentsFeed onOpenUser={went} />
    </MomentsScreen>,
  )
  const question = page.getByRole('alertdialog')
  // The index is the number of deletions so far: 0 when the comment's turn comes, 1 at the post's.
  for (const [before, name] of ['demo: 早', '删除'].entries()) {
    // Looked for inside the post, since the question has a button called 删除 too.
    const button = page.getByRole('article').getByRole('button', { name, exact: true })
    await button.click()
    await question.getByRole('button', { name: '取消' }).click()
    // The question has to be gone before the button beneath it is clicked again.
    await expect.element(question).not.toBeInTheDocument()
    expect(gone).toHaveBeenCalledTimes(before)
    await button.click()
    await question.getByRole('button', { name: '删除' }).click()
    await vi.waitFor(() => expect(gone).toHaveBeenCalledTimes(before + 1))
  }
  expect(gone.mock.calls).toMatchObject([[{ commentId: 'c' }], [{ id: '早安' }]])
})

test('who may see a post can be chosen once more when the relay hasn’t taken it', async () => {
  const visibility = 'POST /app/im/moments/visibility'
  const { host, relay, went } = start({
    'GET /app/im/moments': { moments: [post('早安', { author: 'demo', visibility: 'friends' })] },
    [visibility]: 503,
  })
  const page = await render(
    <MomentsScreen host={host}>
      <MomentsFeed onOpenUser={went} />
    </MomentsScreen>,
  )
  const about = page.getByRole('article').getByRole('button', { name: '赞或评论' })
  // The button has the same name on every post; the author's name as its description tells them
  // apart.
  await expect.element(about).toHaveAccessibleDescription('demo')
  await about.click()
  await page.getByRole('menuitem', { name: '谁可以看' }).click()
  const sheet = page.getByRole('dialog', { name: '谁可以看' })
  const onlyMe = sheet.getByRole('button', { name: /^私密/ })
  await onlyMe.click()
  await vi.waitFor(() => expect(relay.count(visibility)).toBe(1))
  // After the failure the sheet is still open and shows what was chosen.
  await expect.element(onlyMe).toHaveAttribute('aria-pressed', 'true')

  // From here on the relay takes the choice and sends the post back with it.
  relay.replies[visibility] = (body) => ({ moment: post('早安', { author: 'demo', ...(body as object) }) })
  // What comes back by itself takes no tap at first.
  await vi.waitFor(async () => {
    await onlyMe.click()
    expect(relay.count(visibility)).toBe(1)
  })
  await expect.element(sheet).not.toBeInTheDocument()
  // The feed's own copy has gone from 'friends' to 'private', without being loaded anew.
  expect(host.moments.feedOf().snapshot().posts).toMatchObject([{ visibility: 'private' }])
})

test('whoever takes a like back hears that nothing else is cancelled', async () => {
  // The user's own name among the likes is what turns the menu's 赞 into 取消.
  const liked = post('早安', { likes: ['demo'], likeCount: 1 })
  const { host, went } = start({ 'GET /app/im/moments': { moments: [liked] } })
  const page = await render(
    <MomentsScreen host={host}>
      <MomentsFeed onOpenUser={went} />
    </MomentsScreen>,
  )
  await page.getByRole('button', { name: '赞或评论' }).click()
  // A bare 取消 could mean anything, so the description has to say what is taken back.
  await expect.element(page.getByRole('menuitem', { name: '取消' })).toHaveAccessibleDescription('赞')
})

test('a post by itself can be asked for again, and leads back once it is gone', async () => {
  const one = 'GET /app/im/moments/one'
  const { host, relay } = start({ [one]: 503 })
  const closed = vi.fn()
  const page = await render(
    <MomentsScreen host={host}>
      <MomentDetail id="早安" onClose={closed} />
    </MomentsScreen>,
  )
  await expect.element(page.getByRole('alert')).toHaveTextContent('HTTP 503')
  // Only the reply changes; the same screen has to recover by the user's tap on 重试.
  relay.replies[one] = { moment: post('早安') }
  await page.getByRole('button', { name: '重试' }).click()
  await expect.element(page.getByText('早安')).toBeVisible()
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
  relay.replies[one] = 404
  // Gives the very object that the screen shows, since posts are kept by id, so loading it here
  // changes what is on screen.
  await host.moments.postOf('早安').load()
  await page.getByRole('button', { name: '返回' }).click()
  // Exactly once: the screen waits for the tap and doesn't close by itself when the post is gone.
  expect(closed).toHaveBeenCalledOnce()
})

test('a video opens only while it is waited for, also out of its menu', async () => {
  const video = { durationMs: 1000, width: 4, height: 3 }
  const { host, went } = start({
    'GET /app/im/moments': { moments: [post('早安', { images: [{ file: 'clip', video }] })] },
  })
  const page = await render(
    <MomentsScreen host={host}>
      <MomentsFeed onOpenUser={went} />
    </MomentsScreen>,
  )
  // Taken before the stub is set, or the stub would call itself for every other address.
  const fetcher = fetch
  const arrivals: (() => void)[] = []
  // Each request for a file stays open until its function in `arrivals` is called, so the test
  // decides when the clip comes.
  const clip = () => new Promise<Response>((give) => arrivals.push(() => give(new Response('clip'))))
  vi.stubGlobal('fetch', (url: string, options?: RequestInit) =>
    url.includes('/app/im/file/') ? clip() : fetcher(url, options),
  )
  const play = page.getByRole('button', { name: '播放视频' })
  const viewer = page.getByRole('dialog', { name: 'video.mp4' })
  await play.click()
  const tile = play.element()
  const spinner = () => tile.querySelector('span[aria-hidden]')
  await expect.poll(spinner).not.toBeNull()
  // Turning to a comment means that the user no longer waits for the video.
  await page.getByRole('button', { name: '赞或评论' }).click()
  await page.getByRole('menuitem', { name: '评论' }).click()
  await page.getByPlaceholder('评论…').fill('好')
  await vi.waitFor(() => expect(arrivals).not.toEqual([]))
  for (const arrive of arrivals) arrive()
  // The spinner goes once the clip has been dealt with. Without this wait, the check for no viewer
  // could pass too early.
  await expect.poll(spinner).toBeNull()
  await expect.element(viewer).not.toBeInTheDocument()

  expect(dispatchBack()).toBe(true)
  await expect.element(play).toBeVisible()
  play.element().dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }))
  await page.getByRole('menuitem', { name: '静音播放' }).click()
  // No request is answered after the loop above, so the viewer has to open without a new download.
  await expect.element(viewer).toBeVisible()
})

test('a cover that was seen shows at once after a restart, even if the relay won’t give it', async () => {
  const canvas = Object.assign(document.createElement('canvas'), { width: 1200, height: 800 })
  canvas.getContext('2d')!.fillRect(0, 0, 1200, 800)
  const picture = await new Promise<Blob>((resolve) => canvas.toBlob((blob) => resolve(blob!)))
  const { host } = start()
  const fetcher = fetch
  vi.stubGlobal('fetch', async (url: string, options?: RequestInit) =>
    url.includes('/app/im/file/') ? new Response(picture) : fetcher(url, options),
  )
  const draw = (host: MomentsHost, file = 'a') =>
    render(
      <MomentsScreen host={host}>
        <ContactCover owner="lin" file={file} />
      </MomentsScreen>,
    )
  const first = await draw(host)
  // The canvas is 1200 wide and the image 840, so a smaller copy is shown. Waiting for it makes
  // sure that the cover was really seen before the restart.
  await vi.waitFor(() => expect(first.container.querySelector('img')?.naturalWidth).toBe(840))
  await first.unmount()

  // Each `start` makes a new controller, as after a restart, and only the storage is carried over.
  // The second file was never seen: the kept picture of the older cover stands in for it.
  for (const file of ['a', 'a newer one']) {
    const again = await draw(start().host, file)
    // Read without waiting, since the kept picture must be there from the first render.
    expect(again.container.querySelector('img')?.src).toMatch(/^data:/)
    await again.unmount()
  }
})

test('a cover that the relay hasn’t taken can be tried again', async () => {
  const { host, went } = start()
  const setCover = vi.spyOn(host.moments, 'setCover')
  // Answers a message the first time and undefined, which means success, the second time.
  setCover.mockResolvedValueOnce('封面上传失败').mockResolvedValueOnce(undefined)
  const picture = new File([await testPicture('blue', 60, 40)], 'a.png', { type: 'image/png' })
  // A test can't use the system's file picker, so the input's click is replaced once: it fills in
  // the file and reports the change. It is a `function`, since `this` has to be the input.
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementationOnce(function (this: HTMLInputElement) {
    const chosen = new DataTransfer()
    chosen.items.add(picture)
    this.files = chosen.files
    this.dispatchEvent(new Event('change'))
  })
  const page = await render(
    <MomentsScreen host={host}>
      <MomentsFeed onOpenUser={went} />
    </MomentsScreen>,
  )
  await page.getByRole('button', { name: '设置封面' }).click()
  const ok = page.getByRole('button', { name: '确定' })
  // The second round works only if the dialog stayed open after the first one failed.
  for (const times of [1, 2]) {
    await ok.click()
    await vi.waitFor(() => expect(setCover).toHaveBeenCalledTimes(times))
  }
  await expect.element(ok).not.toBeInTheDocument()
})
