/*
 * Describes two forms of remote help as data: how each is opened, which button sends it, and what
 * may stay usable or go untold meanwhile.
 */
import { RemoteAssistSessionSheet } from '#remote/assist/view/RemoteAssistSessionSheet.tsx'
import { PhoneControlScreen } from '#remote/phone/PhoneControlScreen.tsx'
import type { Form } from './testForms.tsx'
import { nothing } from './testRooms.tsx'

export const remoteForms: Record<string, Form> = {
  'a phone that a computer operates': {
    open:
      ({ ctl }) =>
      () => (
        <PhoneControlScreen
          ctl={ctl}
          initial={{ host: 'pc-studio' }}
          onBack={nothing}
          renderChat={({ sessionId }) => sessionId}
        />
      ),
    press: /^城西店收银手机/,
    also: /^刷新/,
    isTold: false,
  },
  'an answer to a friend who wants to help': {
    async open({ ctl, order }) {
      const { id = '' } = await order('offerAssistance', { from: 'lin', direction: 'request' })
      // Sorting makes the name the same from either side: a username of demo gives d:demo+lin, and
      // zoe gives d:lin+zoe.
      const conv = `d:${['lin', ctl.username].sort().join('+')}`
      return (close) => <RemoteAssistSessionSheet ctl={ctl} id={id} conv={conv} onClose={close} />
    },
    press: '同意并共享电脑',
  },
}
