import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { testReach } from '#relay/hosts/testReach.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { ProjectFoldersSheet } from './ProjectFoldersSheet.tsx'

const state = { phase: 'missing' }

test('a path that was pasted is where the folder picker starts, and is still there after it', async () => {
  const ctl = {
    ...testReach().ctl,
    hosts: [{ device: 'pc', name: 'Studio', online: true }],
    command: async (method: string, { path }: { path?: string }) =>
      method === 'fs.list' ? { path, parent: '/', entries: [] } : {},
    loadProjectWorkspace: async () => state,
    projectWorkspaceState: () => state,
    onLinkRestored: () => () => {},
    onProjectWorkspacesChanged: () => () => {},
    watchHost: () => () => {},
  } as unknown as MultiNodeController
  const place = { host: 'pc', sessionId: 's', cwd: '/home/me', create: true, busy: false }
  await render(<ProjectFoldersSheet ctl={ctl} {...place} onClose={closeWith(() => {})} />)
  const path = page.getByRole('textbox', { name: '目录路径' })
  await page.getByRole('button', { name: '粘贴路径' }).click()
  await path.fill('/srv/site')
  await page.getByRole('button', { name: '添加文件夹' }).click()
  await expect.element(page.getByRole('dialog', { name: '选择工作目录' })).toBeVisible()
  await expect.element(path.last()).toHaveValue('/srv/site')
  await page.getByRole('button', { name: '返回' }).click()
  await expect.element(path).toHaveValue('/srv/site')
})
