/*
 * Shows rows inside cards and cards inside sections. The rows differ in what they are given: icon,
 * value, note, leading picture, action or state. Clicks on them go to an empty handler, since the
 * looks are the point; the exception is the second section, whose heading folds and unfolds it
 * through local state.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Avatar, IconFace } from '../kit/Avatar.tsx'
import { Badge } from '../kit/Badge.tsx'
import { Card } from '../kit/Card.tsx'
import { Status } from '../kit/Dot.tsx'
import { MenuButton } from '../kit/Menu.tsx'
import { Row } from '../kit/Row.tsx'
import { Section } from '../kit/Section.tsx'

/**
 * Having a handler at all is part of the sample: the storage row has none and so shows a row that
 * is not for clicking.
 */
const nothing = () => {}

/**
 * `value` takes plain text as well as an element such as a badge or a status. The row with the
 * long title and a note is there to show how text wraps next to a value.
 */
export function Rows() {
  const tr = useTr()
  return (
    <Card>
      <Row icon="globe" title={tr('语言')} value="简体中文" onClick={nothing} />
      <Row icon="todo" title={tr('待处理')} value={<Badge count={2} />} onClick={nothing} />
      <Row icon="briefcase" title={tr('工作台')} value={<Status on>2 运行中</Status>} onClick={nothing} />
      <Row icon="external" title={tr('隐私政策')} leads="out" onClick={nothing} />
      <Row icon="drive" title={tr('云盘')} value="3.2 / 20 GB" />
      <Row
        title="在移动网络下自动下载图片和不超过二十五兆的文件"
        note="其他文件点一下再下载"
        value={tr('关')}
        onClick={nothing}
      />
      <Row icon="trash" title={tr('注销账号')} danger leads="nowhere" onClick={nothing} />
      <Row icon="lock" title={tr('修改密码')} disabled onClick={nothing} />
    </Card>
  )
}

export function Sections() {
  const tr = useTr()
  // Starts open, so the row inside is in sight at once. The section keeps no state for this page:
  // it reports the click, and the new value comes back through `open`.
  const [open, setOpen] = useState(true)
  // Shared by both computer rows. `as const` keeps `'pencil'` a literal icon name instead of a
  // `string`.
  const menu = [{ label: tr('重命名'), icon: 'pencil', onSelect: nothing }] as const
  return (
    <>
      <Section title={tr('我的电脑')} note="3 台">
        <Card>
          <Row
            leading={<IconFace icon="laptop" size={40} online />}
            title="书房台式机"
            note="macOS · 在线"
            leads="nowhere"
            onClick={nothing}
            action={<MenuButton icon="dots" tone="faint" label={tr('更多')} items={menu} />}
          />
          <Row
            leading={<IconFace icon="server" size={40} online={false} />}
            title="build-02"
            note="Linux · 离线"
            leads="nowhere"
            onClick={nothing}
            action={<MenuButton icon="dots" tone="faint" label={tr('更多')} items={menu} />}
          />
        </Card>
      </Section>
      <Section title={`${tr('离线设备')} · 2`} open={open} onToggle={() => setOpen(!open)}>
        <Card>
          <Row
            leading={<Avatar name="周以宁" account="zhouyining" size={56} />}
            title="周以宁"
            note="账号: zhouyining"
            value={<Status on>已连接中继</Status>}
            onClick={nothing}
          />
        </Card>
      </Section>
    </>
  )
}
