/*
 * Renders the card of a computer, the dialogs for a single one and the sheet that updates them
 * all, and drives them by role and visible name. The cases share one online desktop host, which
 * they copy and vary, and a helper that mounts a dialog with a mocked controller. Where timing
 * matters, a test keeps the resolver of a promise, so that it can look at the screen first and
 * then let the answer come.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { UnconfirmedError } from '#relay/errors.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { ComputerCard } from './ComputerCard.tsx'
import { ComputerDialog, type ComputerTask } from './ComputerDialog.tsx'
import { UpdateAllSheet } from './UpdateAllSheet.tsx'

/**
 * Online, desktop and darwin together give it the mac channel, so it can be updated.
 */
const mac: HostRow = {
  device: 'mac',
  name: '书房',
  online: true,
  client: 'desktop',
  platform: 'darwin',
  version: '3.8',
}

/**
 * The mocks are new on each call, so their counts start at zero. hostMaintenance returns undefined
 * until a test gives it a promise.
 */
async function dialog(kind: ComputerTask['kind']) {
  const ctl = { renameHost: vi.fn(), hostMaintenance: vi.fn() }
  const onClose = closeWith(vi.fn())
  const screen = await render(<ComputerDialog ctl={ctl} kind={kind} host={mac} onClose={onClose} />)
  return { ctl, onClose, screen }
}

test.each([
  ['改名', 'onRename'],
  ['更新 / 重启', 'onMaintain'],
] as const)('the menu of a computer leads to "%s"', async (name, action) => {
  const care = { onSelect: vi.fn(), onRename: vi.fn(), onForget: vi.fn(), onMaintain: vi.fn() }
  const screen = await render(<ComputerCard host={mac} {...care} />)
  await screen.getByRole('button', { name: '电脑操作 · 书房' }).click()
  await screen.getByRole('menuitem', { name }).click()
  expect(care[action]).toHaveBeenCalledTimes(1)
})

test('a computer is renamed, by Enter as well', async () => {
  const { ctl, onClose, screen } = await dialog('rename')
  const field = screen.getByRole('textbox')
  await expect.element(field).toHaveFocus()
  // Blanks trim to nothing, which has to disable saving.
  await field.fill('  ')
  await expect.element(screen.getByRole('button', { name: '保存' })).toBeDisabled()
  await field.fill(' 客厅 ')
  // It has to bubble, because React listens at the root. The handlers run within this call, so the
  // mocks can be checked right after it.
  field.element().dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }))
  expect(onClose).toHaveBeenCalledTimes(1)
  expect(ctl.renameHost.mock.calls).toEqual([['mac', '客厅']])
})

test('an offline computer can be opened, and removed after a question, but not maintained', async () => {
  // False at first and true later in the test, as the question before removing is worded
  // differently for the two.
  const isAwaited = vi.fn(() => false)
  const care = { onSelect: vi.fn(), onRename: vi.fn(), onForget: vi.fn(), onMaintain: vi.fn(), isAwaited }
  const screen = await render(<ComputerCard host={{ ...mac, online: false }} {...care} />)
  await screen.getByRole('button', { name: /^书房/ }).click()
  expect(care.onSelect).toHaveBeenCalledOnce()
  await screen.getByRole('button', { name: '电脑操作 · 书房' }).click()
  await expect.element(screen.getByRole('menuitem', { name: '更新 / 重启' })).not.toBeInTheDocument()
  await screen.getByRole('menuitem', { name: '移除' }).click()
  const question = screen.getByRole('menuitem', { name: '确认移除' })
  await expect.element(question).toHaveTextContent('它的对话和 AI 同事也会从手机上消失。')
  await screen.getByRole('menuitem', { name: '取消' }).click()
  // From here on something is awaited, so the second question has to mention messages not
  // delivered yet.
  isAwaited.mockReturnValue(true)
  await screen.getByRole('menuitem', { name: '移除' }).click()
  await expect.element(question).toHaveTextContent('包括还没送到它那里的消息')
  // Choosing to remove has only asked so far, once cancelled and once still open.
  expect(care.onForget).not.toHaveBeenCalled()
  await question.click()
  expect(care.onForget).toHaveBeenCalledOnce()
})

// The third column is the handler. It is present in the offline case, so that the reason shown
// there can't come from a missing handler.
test.each([
  ['has no screen to show', mac, null, '仅支持 Windows / macOS 桌面客户端'],
  ['is offline', { ...mac, online: false }, vi.fn(), '电脑离线'],
])('a computer that %s says so in place of its remote desktop', async (_, host, onRemoteDesktop, reason) => {
  const care = { onSelect: vi.fn(), onRename: vi.fn(), onForget: vi.fn(), onRemoteDesktop }
  const screen = await render(<ComputerCard host={host} {...care} />)
  await screen.getByRole('button', { name: '电脑操作 · 书房' }).click()
  const item = screen.getByRole('menuitem', { name: '远程桌面' })
  await expect.element(item).toBeDisabled()
  await expect.element(item).toHaveTextContent(reason)
})

test('an order runs once at a time and tells its outcome', async () => {
  // A placeholder; the promise below puts its resolver here as soon as it is made, before the
  // click.
  let answer = (_: object) => {}
  const { ctl, screen } = await dialog('maintain')
  ctl.hostMaintenance.mockReturnValue(new Promise((resolve) => (answer = resolve)))
  await screen.getByRole('button', { name: '更新并重启' }).click()
  // The other order is blocked as well while the first one is under way.
  await expect.element(screen.getByRole('button', { name: '仅下载更新' })).toBeDisabled()
  expect(ctl.hostMaintenance.mock.calls).toEqual([['update-restart', 'mac']])
  answer({ errors: ['有任务'] })
  await expect.element(screen.getByRole('alert')).toHaveTextContent('错误:有任务')
  // A refusal ends the order, so another can be given.
  await expect.element(screen.getByRole('button', { name: '仅下载更新' })).toBeEnabled()
})

test('all computers are updated at once, each with its own answer', async () => {
  // Two of the three are due, as the last one already runs 4.0.
  const hosts = [
    mac,
    { ...mac, device: 'pc', name: '办公' },
    { ...mac, device: 'new', name: '新', version: '4.0' },
  ]
  // The refusal contains "running" and is therefore shown in the short wording for a busy
  // computer. An empty answer counts as sent.
  const run = vi.fn(async (device: string) => (device === 'pc' ? { errors: ['task running'] } : {}))
  const screen = await render(
    <UpdateAllSheet
      hosts={hosts}
      fetchVersions={async () => ({ mac: { version: '4.0' } })}
      run={run}
      onClose={closeWith(vi.fn())}
    />,
  )
  await expect.element(screen.getByText('2 台待更新 · 最新 v4.0')).toBeVisible()
  await screen.getByRole('button', { name: '更新并重启 2 台' }).click()
  await expect.element(screen.getByText('有任务在跑,稍后再点')).toBeVisible()
  await expect.element(screen.getByRole('button', { name: '已全部发出' })).toBeDisabled()
  // Sorted, so that the order of the calls doesn't matter. "new" is missing because it got no
  // order.
  expect(run.mock.calls.flat().sort()).toEqual(['mac', 'pc'])
})

test('whoever closes a dialog is told what a computer refuses after that', async () => {
  let end = () => {}
  // One promise holds back the answers to both the dialog and the sheet, so that all of them come
  // after both are gone.
  const ended = new Promise<void>((resolve) => (end = resolve))
  const { ctl, screen } = await dialog('maintain')
  ctl.hostMaintenance.mockReturnValue(ended.then(() => ({ errors: ['有任务'] })))
  await screen.getByRole('button', { name: '更新并重启' }).click()
  await screen.unmount()

  // "busy" is replaced by the short wording, while a full disk is told in the computer's own
  // words.
  const refusals: Record<string, string[]> = { 办公: ['busy'], 仓库: ['磁盘已满'] }
  const hosts = ['办公', '客厅', '仓库'].map((name) => ({ ...mac, device: name, name }))
  const all = await render(
    <UpdateAllSheet
      hosts={hosts}
      fetchVersions={async () => null}
      run={async (device) => {
        await ended
        // This makes the outcome a lost one, which keeps the computer out of the message.
        if (device === '客厅') throw new UnconfirmedError('没有回答')
        return { errors: refusals[device]! }
      }}
      onClose={closeWith(vi.fn())}
    />,
  )
  // No newest version is known here, so all three are unknown and therefore due.
  await all.getByRole('button', { name: '更新并重启 3 台' }).click()
  await all.unmount()
  // Both are unmounted by now; only here do the answers arrive.
  end()
  await expect.element(all.getByText('书房: 错误:有任务')).toBeVisible()
  for (const refusal of [/办公: 有任务在跑,稍后再点/, /仓库: 磁盘已满/])
    await expect.element(all.getByText(refusal)).toBeVisible()
  // What got no answer may have been done.
  expect(all.getByText(/客厅/).elements()).toEqual([])
})
