import { type ReactNode, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { pickFastestRelay } from '#relay/probe.ts'
import { normalizeAccount } from '#shared/account/names.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import { defaultRelayUrl } from '../defaultRelayUrl.ts'
import { storedSession } from '../storedSession.ts'

interface Props {
  ctl: MultiNodeController
  denied: boolean
  notice: string | undefined
  overlay?: ReactNode
}

export function LoginScreen({ ctl, notice, overlay }: Props) {
  const tr = useTr()
  const [username, setUsername] = useState(storedSession.user ?? '')
  const [password, setPassword] = useState('')
  const [error, setError] = useState<string>()
  const signIn = async () => {
    try {
      const url = await pickFastestRelay(storedSession.url ?? defaultRelayUrl())
      const reply = await ctl.login(url, normalizeAccount(username), password, false)
      if (!reply.token) return setError(reply.error)
      const name = normalizeAccount(username)
      const key = await ctl.connect(url, reply.token, name, password, storedSession.loadDeviceId())
      storedSession.url = url
      storedSession.user = name
      storedSession.token = reply.token
      storedSession.e2eKey = key
      storedSession.remember = true
    } catch (problem) {
      setError(String(problem))
    }
  }
  return (
    <form
      style={{ padding: 24 }}
      onSubmit={(event) => {
        event.preventDefault()
        void signIn()
      }}
    >
      {overlay}
      {notice && <Notice>{notice}</Notice>}
      <TextField label={tr('账号')} value={username} onChange={setUsername} autoComplete="username" />
      <TextField
        label={tr('密码')}
        type="password"
        value={password}
        onChange={setPassword}
        autoComplete="current-password"
        {...(error && { error })}
      />
      <Button type="submit" kind="primary" wide>
        {tr('登录并连接')}
      </Button>
    </form>
  )
}
