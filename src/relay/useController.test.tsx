import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { Changes } from './changes.ts'
import { useController } from './useController.ts'

const controller = () => ({ changes: new Changes(), model: 'sol', modelOf: (): string => ctl.model })
let ctl: ReturnType<typeof controller>

const Model = () => <output>{useController(ctl, ({ modelOf }) => modelOf())}</output>

test('a component follows what the controller answers', async () => {
  ctl = controller()
  const screen = await render(<Model />)
  ctl.model = 'terra'
  ctl.changes.tell()
  await expect.element(screen.getByRole('status')).toHaveTextContent('terra')
})
