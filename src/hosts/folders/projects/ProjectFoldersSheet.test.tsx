import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { cleanup, render } from 'vitest-browser-react'
import { testReach } from '#relay/hosts/testReach.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { ProjectFoldersSheet } from './ProjectFoldersSheet.tsx'

/**
 * Shared by loading and reading, so the state stays the same object from one render to the next.
 */
const state = { phase: 'missing' }

async function open(more: object = {}) {
  const ctl = {
    ...testReach().ctl,
    hosts: [{ device: 'pc', name: 'Studio', online: true }],
    // A listing echoes the path that was asked for, so the picker shows the place where it was
    // started.
    command: async (method: string, { path }: { path?: string }) =>
      method === 'fs.list' ? { path, parent: '/', entries: [] } : {},
    loadProjectWorkspace: async () => state,
    projectWorkspaceState: () => state,
    onLinkRestored: () => () => {},
    onProjectWorkspacesChanged: () => () => {},
    watchHost: () => () => {},
    ...more,
  } as unknown as MultiNodeController
  // `create` has to be true: in the phase `missing` the sheet is locked without it, and no path
  // could be applied.
  const place = { host: 'pc', sessionId: 's', cwd: '/home/me', create: true, busy: false }
  await render(<ProjectFoldersSheet ctl={ctl} {...place} onClose={closeWith(() => {})} />)
  return page.getByRole('textbox', { name: '目录路径' })
}

test('a path that was pasted is where the folder picker starts, and is still there after it', async () => {
  const path = await open()
  await page.getByRole('button', { name: '粘贴路径' }).click()
  await path.fill('/srv/site')
  await page.getByRole('button', { name: '添加文件夹' }).click()
  await expect.element(page.getByRole('dialog', { name: '选择工作目录' })).toBeVisible()
  // While the picker is open, the locator is narrowed to its last match, the picker's own field.
  // After going back, the plain locator means the entry in the sheet again.
  await expect.element(path.last()).toHaveValue('/srv/site')
  await page.getByRole('button', { name: '返回' }).click()
  await expect.element(path).toHaveValue('/srv/site')
})

test('folders that the computer refuses are still there', async () => {
  const path = await open({ saveProjectWorkspace: async () => Promise.reject(new Error('磁盘已满')) })
  await page.getByRole('button', { name: '粘贴路径' }).click()
  await path.fill('/srv/site')
  await page.getByRole('button', { name: '应用路径' }).click()
  const added = page.getByText('/srv/site')
  await expect.element(added).toBeVisible()
  await page.getByRole('button', { name: '保存' }).click()
  // Gives the refusal three frames to reach the screen. Without the wait, the next check could
  // pass on what was shown before the save had failed.
  for (let frames = 0; frames < 3; frames++) await new Promise(requestAnimationFrame)
  await expect.element(added).toBeVisible()
  await expect.element(page.getByText('尚未保存')).toBeVisible()
})

test('folders whose save was confirmed only after an outage count as saved', async () => {
  const withFolders = (phase: string, revision: number, ...paths: string[]) => ({
    phase,
    snapshot: { workspace: { revision, folders: paths.map((path) => ({ id: path, path })) } },
  })
  let now: object = withFolders('saved', 1, '/home/me')
  let tell = () => {}
  // The new state is stored before the listener is told, since the listener gets no value and has
  // to read it through `projectWorkspaceState`.
  const change = (next: object) => {
    now = next
    tell()
  }
  const path = await open({
    projectWorkspaceState: () => now,
    onProjectWorkspacesChanged: (listener: () => void) => {
      tell = listener
      return () => {}
    },
    saveProjectWorkspace: async () => {
      // The phase turns to `unknown` before the promise fails, so the sheet keeps its draft and
      // offers to check the result.
      change(withFolders('unknown', 1, '/home/me'))
      throw new Error('连接已断开')
    },
  })
  await page.getByRole('button', { name: '粘贴路径' }).click()
  await path.fill('/srv/site')
  await page.getByRole('button', { name: '应用路径' }).click()
  await page.getByRole('button', { name: '保存' }).click()
  await expect.element(page.getByText('保存结果未确认，请核对')).toBeVisible()
  // The save turns out to have worked: revision 2 holds just the folders of the draft. The step
  // from revision 1 to 2 must therefore not be reported as a change made on another device.
  change(withFolders('saved', 2, '/home/me', '/srv/site'))
  await expect.element(page.getByText('已保存到电脑')).toBeVisible()
  expect(page.getByText('目录已在其他设备修改').elements()).toEqual([])
})

test('whoever has closed the sheet is told that the folders weren’t saved', async () => {
  let refuse = (_: Error) => {}
  // `refuse` gets its real function only when the save is called, so it has to be used after the
  // click.
  const path = await open({ saveProjectWorkspace: () => new Promise((_, reject) => (refuse = reject)) })
  await page.getByRole('button', { name: '粘贴路径' }).click()
  await path.fill('/srv/site')
  await page.getByRole('button', { name: '应用路径' }).click()
  await page.getByRole('button', { name: '保存' }).click()
  // Takes the sheet away while the save is still open. The message below must therefore be shown
  // by something that outlives it.
  await cleanup()
  refuse(new Error('磁盘已满'))
  await expect.element(page.getByText('项目文件夹: 磁盘已满')).toBeVisible()
})
