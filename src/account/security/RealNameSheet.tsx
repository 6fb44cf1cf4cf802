/*
 * Collects a legal name and an identity number, checks both locally and then has the server
 * compare them. What is typed lives in component state alone, so it survives a refusal but not an
 * unmount. A reply that leaves the outcome open is settled by asking whether the account is
 * verified by now. Success goes to `onVerified`; the sheet doesn't close itself.
 */
import { useRef, useState } from 'react'
import { currentLocale, useTr } from '#i18n/locale.ts'
import { accountRequest } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { realNameVerifyPath } from '#shared/account/realName.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import { useIosKeyboardScroll } from '#ui/keyboard/focusedField.ts'
import { Button } from '#ui/kit/Button.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { Form } from '../login/Form.tsx'
import { FormError } from '../login/FormError.tsx'
import styles from '../login/signInForms.module.css'
import { checkIdNumber, checkRealName, isRealNameVerified } from './realName.ts'

const verifyTimeoutMs = 25_000

interface Props {
  ctl: MultiNodeController
  /** Why it is asked for now, in the server's words. */
  reason?: string
  onClose: Close
  onVerified: () => void
}

/** Has the server check that a legal name and an identity number belong together. Nothing of it stays on the phone. */
export function RealNameSheet({ ctl, reason = '', onClose, onVerified }: Props) {
  const tr = useTr()
  const [name, setName] = useState('')
  const [id, setId] = useState('')
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState('')
  const nameField = useRef<HTMLInputElement>(null)
  const idField = useRef<HTMLInputElement>(null)
  useIosKeyboardScroll('[role="dialog"]')

  // Makes the change handler for one field. Any typing removes the error, since that was about the
  // earlier text.
  const type = (set: (text: string) => void) => (text: string) => {
    set(text)
    setError('')
  }
  const submit = async () => {
    // The button is disabled for blank fields too, but this also covers a submission that doesn't
    // come from the button. `busy` keeps a second request from starting while one is out.
    if (busy || isBlank(name) || isBlank(id)) return
    const userName = checkRealName(name)
    const identifyNum = checkIdNumber(id)
    // The name is judged first, so when both are wrong its error is shown and its field gets the
    // focus; the number's turn comes with the next try.
    if (!userName.ok) {
      nameField.current?.focus()
      return setError(userName.error)
    }
    if (!identifyNum.ok) {
      idField.current?.focus()
      return setError(identifyNum.error)
    }
    setBusy(true)
    setError('')
    // Sends the checked values and not the typed ones: '李 雷' goes out as '李雷', and an identity
    // number ending in x goes out with X. The fields keep what was typed.
    const body = { userName: userName.value, identifyNum: identifyNum.value, lang: currentLocale() }
    const options = { hints: true, timeoutMs: verifyTimeoutMs }
    const reply = await accountRequest(ctl, 'POST', realNameVerifyPath, body, options)
    // A clear refusal, such as a 422 for a name and number that don't match, is shown at once.
    // Only an uncertain reply, such as a 502, leads to the second question, because the check may
    // have succeeded before the answer was lost.
    const isVerified = reply.ok || (isUncertain(reply) && (await isRealNameVerified(ctl)))
    // Released only after the second question, so the sheet can't be closed while the outcome is
    // unknown.
    setBusy(false)
    // When the second question doesn't confirm it, the error shown is still that of the first
    // request.
    if (isVerified) onVerified()
    else setError(reply.error)
  }
  // While busy the fields are read-only and every way to close the sheet given here is blocked, so
  // the text on screen stays the text that was sent. A blank `reason` counts as none and brings up
  // the general explanation.
  return (
    <Sheet
      title={tr('实名认证')}
      close={onClose}
      mayClose={() => !busy}
      controls={<IconButton icon="close" label={tr('关闭')} disabled={busy} onClick={onClose} />}
    >
      <Form label={tr('实名认证')} focus="first" onSubmit={() => void submit()}>
        <p className={styles.lead}>
          {isBlank(reason)
            ? tr(
                '根据相关法规，中国大陆用户在创建群聊前需完成实名认证。本次仅核验真实姓名与二代居民身份证号码是否一致，无需上传证件照片或采集人脸。',
              )
            : reason}
        </p>
        <TextField
          ref={nameField}
          label={tr('真实姓名')}
          placeholder={tr('请输入与身份证一致的真实姓名')}
          autoComplete="name"
          maxLength={30}
          enterKeyHint="next"
          readOnly={busy}
          value={name}
          onChange={type(setName)}
        />
        <TextField
          ref={idField}
          label={tr('二代居民身份证号')}
          placeholder={tr('请输入 18 位身份证号码')}
          autoComplete="off"
          autoCapitalize="characters"
          autoCorrect="off"
          spellCheck={false}
          maxLength={22}
          enterKeyHint="done"
          readOnly={busy}
          value={id}
          onChange={type(setId)}
        />
        <p className={styles.lead}>
          {tr('你的姓名与身份证号仅用于当次官方实名核验，服务端只记录核验状态与时间，不保存完整身份证号。')}
        </p>
        <FormError text={error} />
        <Button
          type="submit"
          kind="primary"
          size="tall"
          wide
          busy={busy}
          disabled={isBlank(name) || isBlank(id)}
        >
          {tr(busy ? '核验中…' : '提交认证')}
        </Button>
      </Form>
    </Sheet>
  )
}
