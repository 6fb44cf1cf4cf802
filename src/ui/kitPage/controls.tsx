/*
 * Shows the controls of the kit side by side in their variants: buttons, fields, choices and small
 * marks. Samples that can be tried hold their value in local state and hand its setter to the
 * control, so a change comes back as a new value on the next render. Samples that show a fixed
 * state get a constant value and an empty handler. Nothing is saved, so a remount brings back the
 * starting values.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Badge, BadgeDot } from '../kit/Badge.tsx'
import { Button } from '../kit/Button.tsx'
import { Card } from '../kit/Card.tsx'
import { Checkbox } from '../kit/Checkbox.tsx'
import { Chip } from '../kit/Chip.tsx'
import { LiveDots, Status } from '../kit/Dot.tsx'
import { Field } from '../kit/Field.tsx'
import { IconButton } from '../kit/IconButton.tsx'
import { Notice } from '../kit/Notice.tsx'
import { Row } from '../kit/Row.tsx'
import { SearchField } from '../kit/SearchField.tsx'
import { Segments } from '../kit/Segments.tsx'
import { Slider } from '../kit/Slider.tsx'
import { Switch } from '../kit/Switch.tsx'
import { Tag } from '../kit/Tag.tsx'
import { TextArea, TextField } from '../kit/TextField.tsx'
import { useSearchBox } from '../kit/useSearchBox.ts'
import styles from './KitPage.module.css'

/**
 * Stands in where a control is given a change handler but its value is a constant here, as with
 * the password field: the call leaves the sample as it was.
 */
const nothing = () => {}

export function Buttons() {
  const tr = useTr()
  // Starts as true so that the waiting look of the login button is there at once, without a click.
  // The other busy buttons have the state fixed.
  const [busy, setBusy] = useState(true)
  // Flips the state and starts no timer, so the button stays as it is until the next click that
  // reaches this handler.
  const wait = () => setBusy(!busy)
  return (
    <>
      <div className={styles.line}>
        <Button kind="primary">{tr('确定')}</Button>
        <Button>{tr('取消')}</Button>
        <Button kind="danger">{tr('删除')}</Button>
        <Button kind="text">{tr('跳过')}</Button>
      </div>
      <div className={styles.line}>
        <Button kind="primary" disabled>
          {tr('添加')}
        </Button>
        <Button kind="primary" busy={busy} onClick={wait}>
          {tr('登录中')}
        </Button>
        <Button size="small">{tr('重试')}</Button>
        <Button size="small" kind="primary" icon="coins">
          {tr('充值')}
        </Button>
      </div>
      <div className={styles.line}>
        <Button size="pill" icon="todo">
          {tr('待处理')}
          <Badge count={2} />
        </Button>
        <Button size="pill" icon="globe" chevron>
          {tr('自动')}
        </Button>
        <Button size="pill" busy>
          {tr('保存')}
        </Button>
        <Button size="small" busy>
          {tr('重试')}
        </Button>
        <Button kind="text" busy>
          {tr('跳过')}
        </Button>
      </div>
      <div className={styles.line}>
        <Button size="tall" kind="primary" wide>
          {tr('登录 / 注册')}
        </Button>
        <IconButton icon="speaker" label={tr('朗读')} />
        <IconButton icon="briefcase" label={tr('工作台')} />
        <IconButton icon="more" label={tr('更多')} count={3} />
        <IconButton icon="plus" label={tr('添加')} />
        <IconButton icon="copy" size={16} tone="faint" label={tr('复制')} />
        <IconButton icon="trash" label={tr('删除')} disabled />
      </div>
    </>
  )
}

/**
 * The phone, account and note fields can be edited, while the password and unit fields keep
 * constant values. The phone field also shows that `after` takes a whole button, where the unit
 * field gives it plain text.
 */
export function Fields() {
  const tr = useTr()
  // The country code is handed over separately as `before`, so it is no part of this string. The
  // spaces are, and nothing here strips them.
  const [phone, setPhone] = useState('138 0000 2468')
  // Five characters on purpose of the rule below it: `'zhou2'.length` is 5, less than 6, so the
  // field starts with its error. A sixth character makes `error` undefined, while the hint is
  // passed in both cases.
  const [name, setName] = useState('zhou2')
  const [text, setText] = useState('周五前把结算页回归测一遍')
  // The field needs just `inputProps`, which carry the typed text and both setters. There is no
  // list on this page for the applied text to filter.
  const search = useSearchBox()
  return (
    <>
      <SearchField {...search.inputProps} placeholder={tr('搜索…')} />
      <TextField
        label={tr('手机号')}
        type="tel"
        before="+86"
        value={phone}
        onChange={setPhone}
        after={
          <Button kind="text" size="small">
            {tr('获取验证码')}
          </Button>
        }
      />
      <TextField label={tr('密码')} type="password" value="" onChange={nothing} placeholder="至少 8 位" />
      <TextField
        label={tr('账号')}
        value={name}
        onChange={setName}
        error={name.length < 6 ? '账号名至少 6 位' : undefined}
        hint="字母和数字"
      />
      <TextArea label={tr('备注')} value={text} onChange={setText} />
      <TextField label={tr('单位')} value="24" onChange={nothing} disabled after={tr('小时')} />
    </>
  )
}

/**
 * Types the state and so the values that `Segments` may report. A new member also needs an entry
 * in the options below, or nobody could choose it.
 */
type Repeat = 'never' | 'day' | 'week' | 'month'

/**
 * Puts the controls for choosing into one stack: switches, selectable rows, segments, checkboxes
 * and a slider. The disabled switch and the disabled checkbox are fixed as checked, to show that
 * pairing.
 */
export function Choices() {
  const tr = useTr()
  const [enter, setEnter] = useState(true)
  const [mute, setMute] = useState(false)
  // Holds the untranslated name, since the rows compare `name === theme` and use `tr` just for
  // display; a translated value would match no row in another language. This is a sample choice
  // and leaves the theme of the page alone.
  const [theme, setTheme] = useState('云雀')
  // Without the type argument the state would be a plain string, and the setter would accept
  // values that have no segment.
  const [repeat, setRepeat] = useState<Repeat>('never')
  // Lies inside the range of 0 to 100 given to the slider, away from both ends, so the filled and
  // the empty part can both be seen. It does not change the text size of the page.
  const [size, setSize] = useState(43)
  const [agreed, setAgreed] = useState(true)
  const [several, setSeveral] = useState(false)
  return (
    <div className={styles.stack}>
      <Card>
        <Row title={tr('回车发送')} control={<Switch checked={enter} onChange={setEnter} />} />
        <Row title={tr('消息免打扰')} control={<Switch checked={mute} onChange={setMute} />} />
        <Row title={tr('已停用')} control={<Switch checked disabled onChange={nothing} />} />
        {['云雀', '深色'].map((name) => (
          <Row key={name} title={tr(name)} selected={name === theme} onClick={() => setTheme(name)} />
        ))}
      </Card>
      <Field label={tr('重复')}>
        <Segments
          label={tr('重复')}
          value={repeat}
          onChange={setRepeat}
          options={[
            { value: 'never', label: tr('不重复') },
            { value: 'day', label: tr('每天') },
            { value: 'week', label: tr('每周') },
            { value: 'month', label: tr('每月') },
          ]}
        />
      </Field>
      <div className={styles.line}>
        <Checkbox checked={agreed} onChange={setAgreed}>
          我已阅读并同意<a href="#terms">《用户协议》</a>
        </Checkbox>
        <Checkbox round label="林陌" checked={several} onChange={setSeveral} />
        <Checkbox round label="顾然" checked onChange={nothing} disabled />
      </div>
      <Slider label={tr('字体大小')} value={size} min={0} max={100} onChange={setSize} />
    </div>
  )
}

/**
 * Shows tags, counts, states, chips and notices. The counts differ in their number of digits, from
 * 3 to 100, so that a change to the badge can be checked at several widths.
 */
export function Marks() {
  const tr = useTr()
  // Belongs to the one chip here that toggles; it starts selected and a click turns it off and on
  // again.
  const [chosen, setChosen] = useState(true)
  return (
    <>
      <div className={styles.line}>
        <Tag>{tr('企业群')}</Tag>
        <Tag tone="ai">{tr('AI同事')}</Tag>
        <Tag tone="warn">{tr('文件存储(降级)')}</Tag>
        <Tag tone="bare">{tr('人类')}</Tag>
        <Badge count={3} />
        <Badge count={100} />
        <Badge count={12} quiet />
        <Badge count={7} on="tab" />
        <BadgeDot label={tr('新消息')} />
        <Status on>{tr('在线')}</Status>
        <Status on={false}>{tr('离线')}</Status>
        <LiveDots label={tr('正在工作')} />
      </div>
      <div className={styles.line}>
        <Chip chevron>{tr('标准模型')}</Chip>
        <Chip selected={chosen} onClick={() => setChosen(!chosen)}>
          周以宁
        </Chip>
        <Chip icon="clock">{tr('任务')} 2</Chip>
        <Chip disabled>{tr('更多')}</Chip>
      </div>
      <div className={styles.line}>
        <Notice>好友申请已发出，等待对方验证</Notice>
        <Notice tone="warning">图片草稿超过本地保存预算</Notice>
        <Notice tone="danger">两次输入的密码不一致</Notice>
      </div>
    </>
  )
}
