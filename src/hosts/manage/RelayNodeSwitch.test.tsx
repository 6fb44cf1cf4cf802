/*
 * Drives the region button and its sheet in a real browser page, and checks three things after a
 * choice: the label on the button, the controller, and the address kept in storedSession. Every
 * test starts with a new controller and a known address, so a changed address shows that a choice
 * was carried out.
 */
import { beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { storedSession } from '#account/storedSession.ts'
import { setLocale } from '#i18n/locale.ts'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { relayNodes } from '#relay/http/relayNodes.ts'
import { MultiNodeController } from '#relay/multiNodeController.ts'
import { RelayNodeButton } from './RelayNodeSwitch.tsx'

let ctl: MultiNodeController
let isFree: boolean

/**
 * The accessible name includes the current choice, so finding the button also proves what is
 * chosen.
 */
const button = (choice: string) => page.getByRole('button', { name: `主中转节点 · ${choice}` })
/**
 * A locator is looked up at each use, so it can be defined before the sheet is open.
 */
const sheet = page.getByRole('dialog', { name: '主中转节点' })
const option = (name: string) => sheet.getByRole('button', { name })

beforeEach(async () => {
  setLocale('zh')
  storedSession.url = 'wss://signed-in.example'
  ctl = new MultiNodeController({}, memoryKeyValue())
  isFree = true
  // isFree is read when mayEnd is called, so a test can still change it after this render.
  await render(<RelayNodeButton ctl={ctl} mayEnd={async () => isFree} />)
})

test('a chosen region is in use at once and kept for the next sign-in', async () => {
  await button('自动').click()
  await expect.element(option('自动')).toHaveFocus()
  await option('中国香港').click()
  await expect.element(sheet).not.toBeInTheDocument()
  await expect.element(button('中国香港')).toHaveFocus()
  expect([ctl.preferredNode, ctl.primaryNode]).toEqual(['intl', 'intl'])
  expect(storedSession.url).toBe(relayNodes[1]!.ws)

  // Enter opens the sheet again only because the focus has returned to the button.
  await userEvent.keyboard('{Enter}')
  await option('自动').click()
  await expect.element(button('自动')).toBeVisible()
  // Going back to automatic leaves the address of the last chosen region in place.
  expect(storedSession.url).toBe(relayNodes[1]!.ws)
})

test('whoever keeps what is under way keeps the region', async () => {
  // mayEnd now answers no: the sheet still closes, but neither the preference nor the address
  // changes.
  isFree = false
  await button('自动').click()
  await option('中国香港').click()
  await expect.element(sheet).not.toBeInTheDocument()
  expect([ctl.preferredNode, storedSession.url]).toEqual([undefined, 'wss://signed-in.example'])
})

test('choosing what is chosen changes nothing', async () => {
  // Set on the controller directly, which leaves the stored address alone; the check at the end
  // would notice if the press had written one.
  await ctl.setPreferredNode('cn')
  await button('中国大陆').click()
  await option('中国大陆').click()
  await expect.element(sheet).not.toBeInTheDocument()
  expect(storedSession.url).toBe('wss://signed-in.example')
})

test('the automatic choice names the region that it leads to, and follows it', async () => {
  await button('自动').click()
  await expect.element(option('自动')).toHaveTextContent('自动中国大陆')
  // The sheet stays open during this change, so the new note proves that it follows the
  // controller.
  ctl.setPrimary('intl')
  await expect.element(option('自动')).toHaveTextContent('自动中国香港')
})
