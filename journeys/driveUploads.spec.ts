/*
 * Tests uploads in pieces of a size that is shared between the sandbox and the files made here, so
 * the number of pieces is known beforehand. One test breaks an upload off, reloads the page and
 * counts which pieces were accepted. The other sends more files at once than the app takes, slows
 * the line down and leaves the drive while they are under way.
 */
import { randomBytes } from 'node:crypto'
import type { Page } from '@playwright/test'
import { endInWebKit, expect, reloadSignedIn, signIn, test } from './fixture.ts'

const pieceBytes = 100_000
/**
 * Random content makes each file new to the drive. With known content the upload could be skipped,
 * and no piece would be seen. The length is a whole multiple of the piece, so 5 pieces are exactly
 * 500,000 bytes.
 */
const fileOf = (name: string, pieces: number) => ({
  name,
  mimeType: 'application/octet-stream',
  buffer: randomBytes(pieces * pieceBytes),
})

async function openDrive(page: Page) {
  await page.getByRole('navigation').getByRole('button', { name: '我的' }).click()
  await page.getByRole('button', { name: /^云盘/ }).click()
  await expect(page.getByRole('heading', { name: '云盘', level: 1 })).toBeVisible()
}

async function upload(page: Page, ...files: ReturnType<typeof fileOf>[]) {
  await page.getByRole('button', { name: '新建' }).click()
  const choosing = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: '上传文件' }).last().click()
  await (await choosing).setFiles(files)
}

test('a video that broke off goes on by itself after a reload, with what is missing', async ({
  account,
  app: page,
  sandbox,
}) => {
  const order = (action: string, more: object) =>
    sandbox.control({ action, account: account.username, ...more })
  order('driveTerms', { chunkBytes: pieceBytes })
  await signIn(page, account, { remember: true })
  await openDrive(page)
  const sent: string[] = []
  // Notes the number of each piece that was accepted. Refused ones are left out, as they have to
  // be sent again.
  page.on('response', (reply) => {
    const piece = /upload\/bin\?.*seq=(\d+)/.exec(reply.url())?.[1]
    if (piece && reply.status() === 200) sent.push(piece)
  })
  const film = fileOf('开业.mp4', 5)
  // The refusals must be in force before the upload starts, and they last long enough for the app
  // to give up and show its alert.
  order('hinder', { request: 'POST /app/drive/upload/bin', times: 9, error: '线路故障' })
  await upload(page, film)
  await expect(page.getByRole('alert')).toHaveText(/^块 \d HTTP 403$/)
  // Lifts whatever is left of the nine refusals, so that nothing stands in the way after the
  // reload.
  order('hinder', { request: 'POST /app/drive/upload/bin', times: 0 })

  // In WebKit the test is skipped from here on, before the reload that needs the file to have been
  // stored.
  await endInWebKit(page, 'files in its databases')
  await reloadSignedIn(page)
  await openDrive(page)
  await expect(page.getByRole('button', { name: /开业\.mp4/ }).first()).toBeVisible()
  // Five pieces are numbered 0 to 4. The list covers the time before and after the reload, so a
  // piece that was accepted twice would appear twice and fail the comparison. Sorting makes the
  // order of arrival irrelevant.
  expect([...sent].sort()).toEqual(['0', '1', '2', '3', '4'])
})

test('of many files on a slow line twenty arrive, also behind a closed screen; the rest is told of', async ({
  account,
  sandbox,
  signedIn: page,
}) => {
  const order = (action: string, more: object) =>
    sandbox.control({ action, account: account.username, ...more })
  order('driveTerms', { chunkBytes: pieceBytes })
  // The limit of 1000 lies far above the 40 pieces that 20 files of two pieces need, so the delay
  // holds for the whole upload.
  order('hinder', { request: 'POST /app/drive/upload/bin', times: 1000, ms: 800 })
  await openDrive(page)
  await upload(page, ...Array.from({ length: 25 }, (_, index) => fileOf(`照片 ${index + 1}.jpg`, 2)))
  // Of the 25 chosen files 20 are taken, which leaves 25 − 20 = 5 to be reported.
  await expect(page.getByText('有 5 个没有上传')).toBeVisible()
  await page.getByRole('button', { name: '返回' }).click()
  // Stays away from the drive while uploads are still running, so that some of the work has to
  // happen without its screen.
  await page.waitForTimeout(2000)
  await openDrive(page)
  await expect(page.getByText('20 项')).toBeVisible({ timeout: 30_000 })
  await expect(page.getByRole('progressbar')).toHaveCount(0)
})
