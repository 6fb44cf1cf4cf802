/*
 * Turns the user's handles into one row for each binding that accountBindings returns. A bound one
 * shows its value with a copy button, an unbound one a line saying that it is missing.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { type AccountIdKind, accountBindings, formatMainlandPhone } from '#shared/account/accountIds.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { copyToClipboard } from '#ui/texts/copyToClipboard.ts'
import styles from './plus.module.css'

/**
 * Both tables cover the whole of AccountIdKind, so a new kind needs an entry in each before this
 * compiles.
 */
const labels: Record<AccountIdKind, string> = { username: '用户名', phone: '手机号', email: '邮箱' }
const missing: Record<AccountIdKind, string> = {
  username: '暂未绑定用户名',
  phone: '暂未绑定手机号',
  email: '暂未绑定邮箱',
}

/** By what others find the user. */
export function MyHandlesCard({ title, handles }: { title: string; handles: object }) {
  const tr = useTr()
  // Holds one kind, the last one copied: copying the email after the phone turns the phone's
  // button back to its first label.
  const [copied, setCopied] = useState<AccountIdKind>()
  const copy = async (kind: AccountIdKind, text: string) => {
    // The label changes only after the clipboard has reported success, so a failed copy leaves the
    // button as it was.
    if (await copyToClipboard(text)) setCopied(kind)
  }
  return (
    <Section title={title}>
      <Card>
        {accountBindings(handles).map(({ bound, kind, value }) => {
          // The spacing of a phone number is for reading only. The button copies the plain value.
          const shown = kind === 'phone' ? formatMainlandPhone(value) : value
          return (
            <Row
              key={kind}
              title={tr(labels[kind])}
              note={bound ? shown : tr(missing[kind])}
              action={
                bound && (
                  <span className={styles.copy}>
                    <Button
                      size="small"
                      aria-description={tr(labels[kind])}
                      onClick={() => copy(kind, value)}
                    >
                      {tr(copied === kind ? '已复制' : '复制')}
                    </Button>
                  </span>
                )
              }
            />
          )
        })}
      </Card>
    </Section>
  )
}
