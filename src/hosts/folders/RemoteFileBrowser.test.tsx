import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { Changes } from '#relay/changes.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { FileBrowserPage } from './FileBrowserPage.tsx'

setLocale('zh')

type Answer = (params: { path: string; dir: string; name: string; mode?: string }) => unknown

async function open(props: { browseOnly?: boolean; pickLabel?: string } = {}) {
  const answers: Record<string, Answer> = {
    'fs.list': ({ path }) => ({
      path: path || '/home',
      parent: '/',
      entries: [
        { name: 'site', dir: true },
        { name: 'a.txt', dir: false },
      ],
    }),
    'fs.mkdir': ({ dir, name }) => ({ path: `${dir}/${name}` }),
    'fs.delete': () => null,
  }
  const changes = new Changes()
  let reach = 'there'
  const command = vi.fn(async (method: string, params: object, _?: number, host?: string) => {
    if (host !== 'pc') throw new Error('another computer')
    return answers[method]!(params as Parameters<Answer>[0])
  })
  const ctl = { account: 'a', username: 'a', changes, command, reachOf: () => reach }
  const [onStart, onCancel] = [vi.fn(), vi.fn()]
  const { unmount } = await render(
    <FileBrowserPage
      ctl={ctl as unknown as MultiNodeController}
      computerId="pc"
      defaultCwd=""
      {...props}
      onStart={onStart}
      onCancel={onCancel}
    />,
  )
  const go = (next: string) => {
    reach = next
    changes.tell()
  }
  return { answers, command, go, onStart, onCancel, unmount }
}

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })

test('a folder that is being made when the choice is confirmed becomes the chosen one', async () => {
  const { onStart, onCancel } = await open({ pickLabel: '选这里' })
  await button('新建文件夹…').click()
  await userEvent.keyboard('x{Escape}')
  await expect.element(button('新建文件夹…')).toBeVisible()
  expect(onCancel).not.toHaveBeenCalled()
  await button('新建文件夹…').click()
  await userEvent.keyboard('发票')
  await button('选这里').click()
  await vi.waitFor(() => expect(onStart).toHaveBeenCalledExactlyOnceWith('/home/发票'))
  await userEvent.keyboard('{Escape}')
  expect(onCancel).toHaveBeenCalledOnce()
})

test('nothing is chosen any more by somebody who left while the folder was being made', async () => {
  const { answers, command, onStart, unmount } = await open({ pickLabel: '选这里' })
  let answer = (_: unknown) => {}
  answers['fs.mkdir'] = () => new Promise((resolve) => (answer = resolve))
  await button('新建文件夹…').click()
  await userEvent.keyboard('发票')
  await button('选这里').click()
  await vi.waitFor(() => expect(command).toHaveBeenCalledWith('fs.mkdir', expect.anything(), undefined, 'pc'))
  await unmount()
  answer({ path: '/home/发票' })
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(onStart).not.toHaveBeenCalled()
})

test('deleting asks first, names the path, and tells what the computer says', async () => {
  const { answers, command } = await open({ browseOnly: true })
  answers['fs.delete'] = () => {
    throw new Error('文件正在使用')
  }
  await button(/^a\.txt/).click({ button: 'right' })
  await expect.element(page.getByRole('dialog', { name: '删除「a.txt」?' })).toHaveTextContent('/home/a.txt')
  expect(command).not.toHaveBeenCalledWith('fs.delete', expect.anything(), undefined, 'pc')
  await button('删除到回收站').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent(/^文件正在使用$/)
  expect(command).toHaveBeenCalledWith('fs.delete', { path: '/home/a.txt', mode: 'trash' }, undefined, 'pc')
})

test('a folder that couldn’t be read is there as soon as its computer is', async () => {
  const { answers, go } = await open()
  const { 'fs.list': list } = answers
  answers['fs.list'] = () => {
    throw new Error('该电脑已离线')
  }
  go('away')
  await button(/^site/).click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('无法读取此目录：该电脑已离线')
  answers['fs.list'] = list!
  go('there')
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
  await expect.element(page.getByRole('textbox', { name: '目录路径' })).toHaveValue('/home/site')
})
