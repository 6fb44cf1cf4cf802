/*
 * Drags the pet across the page, opens its panel, swaps it for another one and checks that its
 * place has survived all that.
 */
import { expect, test } from './fixture.ts'

test('the pet stays where it was dropped, makes room for dialogs and can be another one', async ({
  signedIn: page,
  sandbox,
  account,
}) => {
  sandbox.control({ action: 'makePet', account: account.username, name: '塔塔' })
  const pet = page.getByRole('button', { name: '桌宠，点开查看任务和消息，拖动可移动' })
  await expect(pet).toBeVisible()
  const before = (await pet.boundingBox())!
  await page.mouse.move(before.x + 20, before.y + 20)
  await page.mouse.down()
  await page.mouse.move(before.x - 120, before.y - 130, { steps: 5 })
  await page.mouse.up()
  // The pet is held 20 pixels inside its corner and let go at -120 and -130 from where that corner
  // was, so the corner itself moves by -140 and -150.
  const dropped = { ...before, x: before.x - 140, y: before.y - 150 }
  const isThere = async () => {
    const box = await pet.boundingBox()
    // Less than a pixel of difference is allowed, for rounding. A hidden pet has no box and counts
    // as not there yet.
    return box && Math.abs(box.x - dropped.x) < 1 && Math.abs(box.y - dropped.y) < 1
  }
  await expect.poll(isThere).toBe(true)

  await pet.click()
  const panel = page.getByRole('dialog', { name: '桌宠' })
  await expect(panel).toBeVisible()
  await expect(pet).toBeHidden()
  await panel.getByRole('button', { name: '设置' }).click()
  await page.getByRole('button', { name: '塔塔' }).click()
  await expect(page.getByText('当前桌宠')).toBeVisible()
  await page.getByRole('button', { name: '返回' }).last().click()
  await expect.poll(isThere).toBe(true)
  // The chosen pet's picture comes from a blob in memory, so its address shows that it was really
  // loaded.
  await expect(pet.locator('[style*="blob:"]')).toBeVisible()
})
