/*
 * Runs ApprovalForm from typing to filing against a fake relay, an in-memory store and a fake
 * upload. The open helper builds a form and gives back the bodies of its POSTs, so a test can
 * check both what people are told and what was really sent. Opening again with the same storage
 * stands for a restart or a second window, and sharing the kept files as well lets unfinished
 * uploads go on. Tests that move the clock put it back at their end, since later tests share it.
 * Row ids start at 1, and slots such as items.1.photo rely on that.
 */
import { expect, test, vi } from 'vitest'
import type { ImUploadResult } from '#files/relay/uploadImFile.ts'
import { memoryKeyValue } from '#platform/keyValue.ts'
import type { OaApprovalType } from '../../approvalType.ts'
import type { FormValues } from '../../forms/computedFields.ts'
import type { FormFormula, OaFormField } from '../../forms/formFields.ts'
import type { Organisation } from '../../Organisation.ts'
import { forgetOfficeDrafts, officeDraftsIn } from '../../officeDrafts.ts'
import { ApprovalForm, awaitsFiles, isUploading } from './ApprovalForm.ts'
import { computeEntries, firstEntries } from './entries.ts'
import { formDrafts } from './keptForms.ts'
import type { UnsentFiles } from './unsentFiles.ts'

/**
 * The label equals the key, so expected messages can be read off the field's key.
 */
const field = (key: string, kind: OaFormField['kind'], more: Partial<OaFormField> = {}): OaFormField => ({
  key,
  label: key,
  kind,
  required: false,
  ...more,
})

const square: FormFormula = { op: 'product', left: 'cost', right: 'cost' }
/**
 * The square is required and computed at once: nobody can fill it in, so it must not be reported
 * as missing.
 */
const item = [
  field('what', 'text'),
  field('photo', 'image', { required: true }),
  field('cost', 'number'),
  field('square', 'computed', { required: true, formula: square }),
]
const fields = [
  field('purpose', 'text', { required: true }),
  field('amount', 'number'),
  field('items', 'group', { fields: item }),
  field('links', 'link', { linkType: 'budget' }),
  field('total', 'computed', { formula: { op: 'sum', group: 'items', sources: ['cost'] } }),
]

/**
 * One step in the flow, even without approvers, is enough for the form not to ask whom to choose;
 * the tests that want that question pass steps: [].
 */
const type = (traits: Partial<OaApprovalType> = {}) =>
  ({
    id: 't',
    name: '报销',
    fields,
    flow: { steps: [{ approvers: [], mode: 'all' }], cc: [] },
    ...traits,
  }) as unknown as OaApprovalType

type Replies = (method: string, path: string, body: unknown) => object

/** A phone's own copies of files. */
function keptFiles() {
  const files = new Map<string, File>()
  return {
    files,
    get: async (key: string) => files.get(key),
    set: async (key: string, file: File) => void files.set(key, file),
    tidy: async (wanted: () => ReadonlySet<string>) => {
      for (const key of files.keys()) if (!wanted().has(key)) files.delete(key)
    },
  }
}

function uploads(): Upload {
  // Counts uploads that succeed, so ids tell the order: f1, f2. Passing one uploads() to two forms
  // goes on counting across them.
  let count = 0
  return async ({ name }) =>
    name.startsWith('bad') ? { ok: false, error: '太大了' } : { ok: true, id: `f${++count}`, name, size: 1 }
}

type Upload = (upload: { name: string; signal?: AbortSignal | undefined }) => Promise<ImUploadResult>

function open(
  replies: Replies = () => ({ ok: { approvals: [] } }),
  kind = type(),
  storage = memoryKeyValue(),
  seed?: FormValues,
  { unsent = keptFiles(), upload = uploads() }: { unsent?: UnsentFiles; upload?: Upload } = {},
) {
  const asked = vi.fn(replies)
  const ask = async (method: string, path: string, { body }: { body?: object } = {}) =>
    asked(method, path, body)
  const organisation = { id: 'o', ask, ctl: { httpAuth: () => ({ base: 'https://r', token: 't' }) } }
  const form = new ApprovalForm(organisation as unknown as Organisation, kind, seed, {
    drafts: officeDraftsIn(storage, 'me', formDrafts),
    unsent,
    upload,
  })
  const posted = () => asked.mock.calls.flatMap(([method, , body]) => (method === 'POST' ? [body] : []))
  return { form, posted }
}

const files = (...names: string[]) => names.map((name) => new File(['x'], name))

test('the first thing that is missing is named, then the rows go out with their own files', async () => {
  const { form, posted } = open()
  const refused = async () => {
    expect(await form.submit()).toBe(false)
    return form.snapshot().error
  }
  expect(await refused()).toBe('purpose: 是必填项')
  form.setText('purpose', '出差')
  for (const text of ['a', 'b', 'c']) {
    form.addRow('items')
    form.setCell('items', form.snapshot().rows.get('items')!.at(-1)!.id, 'what', text)
  }
  expect(await refused()).toBe('items 1 · photo: 是必填项')
  for (const { id } of form.snapshot().rows.get('items')!)
    await form.addFiles(`items.${id}.photo`, files('x.png'))
  // Row 3 is addressed by its id. After row 2 goes, it is second in the list and still has its
  // cost and f3.
  form.setCell('items', 3, 'cost', '0.1')
  form.removeRow('items', 2)
  expect(form.snapshot().computed.values?.total).toBe(0.1)
  expect(await form.submit()).toBe(true)
  const items = [
    { what: 'a', photo: ['f1'] },
    { what: 'c', cost: '0.1', photo: ['f3'] },
  ]
  // The amount was never typed and is left out, the computed fields are not sent, and the empty
  // links are.
  expect(posted()).toEqual([{ org: 'o', type: 't', form: { purpose: '出差', items, links: [] } }])
})

test('amounts are filed as plain numbers, and what is no number isn’t filed', async () => {
  const claim = [
    field('amount', 'number'),
    field('items', 'group', { fields: [field('cost', 'number')] }),
    field('total', 'computed', { formula: { op: 'sum', group: 'items', sources: ['cost'] } }),
  ]
  const { form, posted } = open(undefined, type({ fields: claim }))
  form.setText('amount', '1,200')
  form.addRow('items')
  form.setCell('items', 1, 'cost', '一千')
  const refused = async () => [await form.submit(), form.snapshot().error, form.snapshot().gap?.slot]
  const wrong = (label: string) => `「${label}」需要有效的十进制数字，最多六位小数`
  expect(await refused()).toEqual([false, wrong('cost'), 'items.1.cost'])
  // Full-width digits, a currency sign and a grouping comma are all understood: 1000.50 goes out
  // with its last zero, while the total is the number 1000.5.
  form.setCell('items', 1, 'cost', '￥１，０００．50')
  expect(form.snapshot()).toMatchObject({ error: '', computed: { values: { total: 1000.5 } } })
  form.setText('amount', '1.2.3')
  expect(await refused()).toEqual([false, wrong('amount'), 'amount'])
  form.setText('amount', '1,200')
  expect(await form.submit()).toBe(true)
  expect(posted()).toMatchObject([{ form: { amount: '1200', items: [{ cost: '1000.50' }] } }])
})

const leave = [
  field('kind', 'select', { required: true, options: ['年假'] }),
  field('start', 'datetime', { required: true }),
  field('end', 'datetime', { required: true }),
  field('length', 'computed', { formula: { op: 'duration_minutes', start: 'start', end: 'end' } }),
]
const disorder = '「length」需要有效的开始、结束时间，且结束必须晚于开始'

test('a complaint about a field ends once that one is filled in', async () => {
  const { form } = open(undefined, type({ fields: leave }))
  const complaint = () => [form.snapshot().error, form.snapshot().gap?.slot]
  await form.submit()
  expect(complaint()).toEqual(['kind: 是必填项', 'kind'])
  // Start was missing as well, but the complaint is about kind and has to stay.
  form.setText('start', '2024-05-06T09:00')
  expect(complaint()).toEqual(['kind: 是必填项', 'kind'])
  form.setText('kind', '年假')
  // End is still empty here: nothing new is complained about until the next submit.
  expect(complaint()).toEqual(['', undefined])
})

// The third value is what the computed field shows, the fourth what submit stops with. They part
// for a leave of years, which is shown as a problem and still goes out. An end without a time is
// fine on the day of the start and wrong on the day before.
test.each([
  ['two days before', '2024-05-04T09:00', disorder, disorder],
  ['at once', '2024-05-06T09:00', disorder, disorder],
  ['on the same day', '2024-05-06', undefined, ''],
  ['on the day before', '2024-05-05', disorder, disorder],
  // That may be the fault of whoever has designed the form.
  ['after years', '2030-05-06T09:00', '「length」的单次时长不能超过 366 天', ''],
  ['an hour later', '2024-05-06T10:00', undefined, ''],
])('a leave that ends %s', async (_, end, problem, error) => {
  // The same dates are tried at the top of the form and inside a row, since the two take different
  // paths through gapsIn.
  for (const isRow of [false, true]) {
    const items = field('items', 'group', { fields: leave })
    const { form, posted } = open(undefined, type({ fields: isRow ? [items] : leave }))
    if (isRow) form.addRow('items')
    const enter = (key: string, text: string) =>
      isRow ? form.setCell('items', 1, key, text) : form.setText(key, text)
    enter('kind', '年假')
    enter('start', '2024-05-06T09:00')
    enter('end', end)
    expect(form.snapshot().computed.problems.get(isRow ? 'items.1.length' : 'length')).toBe(problem)
    expect(await form.submit()).toBe(!error)
    expect([form.snapshot().error, posted().length]).toEqual([error, error ? 0 : 1])
    enter('end', '2024-05-07T09:00')
    expect(form.snapshot().error).toBe('')
  }
})

test('a form sums what its rows have computed, and writes it out', () => {
  const computed = (key: string, formula: FormFormula) => field(key, 'computed', { formula })
  const cost = computed('cost', { op: 'product', left: 'count', right: 'price' })
  // Listed against the order of need: capitals wants the total, and the total wants the costs of
  // the rows, so going down the list once would find nothing yet. 2 × 10.05 is 20.1, and 3 more
  // makes 23.1.
  const claim = [
    computed('capitals', { op: 'amount_uppercase', source: 'total' }),
    computed('total', { op: 'sum', group: 'items', sources: ['cost'] }),
    field('items', 'group', { fields: [field('count', 'number'), field('price', 'number'), cost] }),
  ]
  const items = [
    { count: '2', price: '10.05' },
    { count: '1', price: '3' },
  ]
  const { rows, values } = computeEntries(claim, firstEntries(claim, { items }))
  expect(rows.get('items')).toMatchObject([{ cost: 20.1 }, { cost: 3 }])
  expect(values).toMatchObject({ total: 23.1, capitals: '人民币贰拾叁元壹角' })
  expect(computeEntries(claim, firstEntries(claim)).values?.total).toBe(0)
})

test('a new row has nothing of the one that went before', async () => {
  const { form } = open()
  form.addRow('items')
  await form.addFiles('items.1.photo', files('x.png'))
  form.removeRow('items', 1)
  form.addRow('items')
  // Looked up under whatever id the new row got, so the test holds whether ids are reused or not.
  const [row] = form.snapshot().rows.get('items')!
  expect(form.snapshot().files.get(`items.${row!.id}.photo`)).toBeUndefined()
})

// The cells are optional, so only the number of rows can stop the form. With required alone the
// range becomes 1–20, and with no limits zero rows will do.
test.each([
  [{ minItems: 2, maxItems: 3 }, 1, 'items: 需要 2–3 行有效明细'],
  [{ minItems: 2, maxItems: 3 }, 2, ''],
  [{ minItems: 2, maxItems: 3 }, 4, 'items: 需要 2–3 行有效明细'],
  [{ required: true }, 0, 'items: 需要 1–20 行有效明细'],
  [{}, 0, ''],
])('with %j and %d rows the form says "%s"', async (limits, rows, error) => {
  const items = field('items', 'group', { fields: [field('what', 'text')], ...limits })
  const { form } = open(undefined, type({ fields: [items] }))
  for (let row = 0; row < rows; row++) form.addRow('items')
  expect(await form.submit()).toBe(error === '')
  expect(form.snapshot().error).toBe(error)
})

test('linked approvals fill in the amount until it is typed', () => {
  const { form } = open()
  const budget = (id: string, remaining: number | null) => ({ id, sn: id, title: '', remaining })
  const amount = () => form.snapshot().values.amount
  // Summed in fen: 10010 + 20 + 0 for the null makes 10030, shown as 100.3.
  form.setLinks('links', [budget('a', 100.1), budget('b', 0.2), budget('c', null)])
  expect(amount()).toBe('100.3')
  // Only c is left, which has no amount, so the sum is 0 and the field becomes empty, not "0".
  form.setLinks('links', [budget('c', null)])
  expect(amount()).toBe('')
  form.setText('amount', '50')
  form.setLinks('links', [budget('a', 100.1)])
  expect(amount()).toBe('50')
  // Emptying the field hands it back to the links, so choosing b later fills it in again.
  form.setText('amount', '')
  form.setLinks('links', [])
  expect(amount()).toBe('')
  form.setLinks('links', [budget('b', 0.2)])
  expect(amount()).toBe('0.2')
})

test('of too many files the first six are taken', async () => {
  const { form } = open()
  await form.addFiles('photo', files(...'12345678'))
  const names = () =>
    form
      .snapshot()
      .files.get('photo')
      ?.map(({ name }) => name)
  expect(names()).toEqual([...'123456'])
  expect(form.snapshot().error).toBe('每个附件字段最多 6 个文件，超出部分未上传。')
  // The field is full, so nothing is taken and the message no longer speaks of a surplus.
  await form.addFiles('photo', files('9'))
  expect([names()?.length, form.snapshot().error]).toEqual([6, '每个附件字段最多 6 个文件'])
})

/** The files of a field as people see them. */
const shown = ({ snapshot }: ApprovalForm, slot = 'photo') =>
  (snapshot().files.get(slot) ?? []).map(({ id, key, name }) =>
    [name, id ?? snapshot().failures.get(key)?.error ?? '…'].join(' '),
  )

const claim = type({ fields: [field('photo', 'image', { required: true })] })

test('on a bad line receipts stay in their field, and the claim waits until each has arrived or is taken out', async () => {
  // Both opens share these two: storage holds the form, unsent the files themselves, as after a
  // restart.
  const [storage, unsent] = [memoryKeyValue(), keptFiles()]
  let hasLine = false
  const sent: string[] = []
  const upload: Upload = async ({ name }) => {
    // A refusal, unlike the unanswered failures below: sending huge.png again would not help, so
    // awaitsFiles doesn't count it.
    if (name === 'huge.png') return { ok: false, error: '太大了' }
    if (!hasLine && name !== 'a.png') return { ok: false, error: '网络错误', unanswered: true }
    sent.push(name)
    return { ok: true, id: `at relay: ${name}`, name, size: 1 }
  }
  const begin = () => open(undefined, claim, storage, undefined, { unsent, upload })
  const first = begin()
  const close = first.form.whileOpen()
  await first.form.addFiles('photo', files('a.png', 'b.png', 'huge.png', 'c.png'))
  expect(shown(first.form)).toEqual([
    'a.png at relay: a.png',
    'b.png 网络错误',
    'huge.png 太大了',
    'c.png 网络错误',
  ])
  expect([await first.form.submit(), first.form.snapshot().gap?.slot, first.posted()]).toEqual([
    false,
    'photo',
    [],
  ])
  expect(first.form.snapshot().error).toBe('还有附件没有上传，请重试或移除')
  close()

  const { form, posted } = begin()
  form.whileOpen()
  // Opening starts on the unanswered files by itself. The line is still down, so b.png and c.png
  // fail once more.
  expect([isUploading(form.snapshot()), await form.submit()]).toEqual([true, false])
  await vi.waitFor(() => expect(isUploading(form.snapshot())).toBe(false))
  hasLine = true
  await form.retryFile(form.snapshot().files.get('photo')![1]!.key)
  expect(shown(form)[1]).toBe('b.png at relay: b.png')
  expect(awaitsFiles(form.snapshot())).toBe(true)
  await form.sendAgain()
  // Nothing is left to send, yet submit refuses: huge.png has no id and stays in its field.
  expect(awaitsFiles(form.snapshot())).toBe(false)
  expect(await form.submit()).toBe(false)
  form.removeFile('photo', form.snapshot().files.get('photo')![2]!.key)
  expect([form.snapshot().error, await form.submit()]).toEqual(['', true])
  expect(posted()).toMatchObject([
    { form: { photo: ['a', 'b', 'c'].map((name) => `at relay: ${name}.png`) } },
  ])
  // a.png arrived before the restart and must not be uploaded again.
  expect(sent).toEqual(['a.png', 'b.png', 'c.png'])
})

test('a file that is taken out on its way makes room for the next, and leaves nothing on the phone', async () => {
  const unsent = keptFiles()
  const upload: Upload = ({ name, signal }) =>
    new Promise((resolve) => {
      // a.png gets no answer until it is aborted, so its upload would hang for ever unless
      // removing the file aborts it.
      if (name === 'b.png') resolve({ ok: true, id: 'b', name, size: 1 })
      signal?.addEventListener('abort', () => resolve({ ok: false, aborted: true }))
    })
  const { form } = open(undefined, claim, undefined, undefined, { unsent, upload })
  const close = form.whileOpen()
  void form.addFiles('photo', files('a.png'))
  void form.addFiles('photo', files('b.png'))
  // Both copies are on the phone before either upload has ended, so closing the app now would lose
  // neither.
  expect([shown(form), unsent.files.size]).toEqual([['a.png …', 'b.png …'], 2])
  const [, second] = [...unsent.files.keys()]
  form.removeFile('photo', form.snapshot().files.get('photo')![0]!.key)
  await vi.waitFor(() => expect(shown(form)).toEqual(['b.png b']))
  close()
  // The copy of b.png stays although it has arrived, since the claim isn't filed yet and the file
  // may have to be sent again.
  await vi.waitFor(() => expect([...unsent.files.keys()]).toEqual([second]))
})

test('receipts that were collected for weeks go to the relay once more, which has forgotten them', async () => {
  // One uploads() serves both forms, so the second upload of the same file shows as f2.
  const [storage, unsent, upload] = [memoryKeyValue(), keptFiles(), uploads()]
  const begin = () => open(undefined, claim, storage, undefined, { unsent, upload })
  const first = begin()
  const close = first.form.whileOpen()
  await first.form.addFiles('photo', files('a.png'))
  close()
  // Without fake timers this moves only the date, so vi.waitFor keeps running. Eight days on, the
  // id f1 is too old to be used and the file goes out from its copy.
  vi.setSystemTime(Date.now() + 8 * 86_400_000)
  const { form, posted } = begin()
  const end = form.whileOpen()
  await vi.waitFor(() => expect(shown(form)).toEqual(['a.png f2']))
  expect([await form.submit(), posted()]).toMatchObject([true, [{ form: { photo: ['f2'] } }]])
  end()
  await vi.waitFor(() => expect(unsent.files.size).toBe(0))
  // Otherwise the tests after this one would run eight days ahead.
  vi.useRealTimers()
})

test('a file that the phone couldn’t keep is named after a restart', async () => {
  const storage = memoryKeyValue()
  const upload: Upload = async () => ({ ok: false, error: '网络错误', unanswered: true })
  // unsent is left out, so each form gets a store of its own and the second finds the name without
  // the file.
  const begin = () => open(undefined, claim, storage, undefined, { upload }).form
  await begin().addFiles('photo', files('a.png'))
  const form = begin()
  form.whileOpen()
  await vi.waitFor(() => expect(shown(form)).toEqual(['a.png 应用关闭时这个文件还没有传完，请重新选择它']))
  expect(awaitsFiles(form.snapshot())).toBe(false)
})

test('a form that is too long never leaves, and approvers are asked for where nobody decides yet', async () => {
  const { form, posted } = open(undefined, type({ flow: { steps: [], cc: [] } }))
  // The purpose alone takes up the 8000, so whatever the rest of the form adds is too much. The
  // question for approvers comes first all the same.
  form.setText('purpose', '字'.repeat(8000))
  await form.submit()
  expect(form.snapshot().error).toBe('请选择审批人(按审批顺序点选)')
  form.setApprovers(['b', 'a'])
  await form.submit()
  expect(form.snapshot().error).toBe('表单内容最多 8000 字')
  form.setText('purpose', '短')
  expect(await form.submit()).toBe(true)
  expect(posted()).toMatchObject([{ approvers: ['b', 'a'] }])
})

test('an earlier approval is filled in again without its files, links and results', () => {
  const seed = {
    purpose: 7,
    amount: '',
    items: [{ what: 'a', photo: ['f'], cost: 3, square: 9 }, null],
    links: ['x'],
    total: 3,
    day: '2024-05-06T01:00Z',
  }
  // Numbers come back as the text one would type, empty values and the null row disappear, and
  // 01:00 UTC is read as 09:00, eight hours ahead.
  const { links, rows, values } = firstEntries([...fields, field('day', 'datetime')], seed)
  expect(values).toEqual({ purpose: '7', day: '2024-05-06T09:00' })
  expect(rows.get('items')).toEqual([{ id: 1, cells: { what: 'a', cost: '3' } }])
  expect(links.size).toBe(0)
})

test.each([
  ['it had arrived', true, 1],
  ['it had not', false, 2],
])('when the answer gets lost and %s, one approval is filed, over a reload too', async (_, arrives, sent) => {
  const kept: { id: string; form: unknown }[] = []
  let isLost = true
  let isOffline = false
  const replies: Replies = (method, path, body) => {
    if (isOffline) return { error: '网络不可用' }
    if (method === 'GET' && path.includes('?')) return { ok: { approvals: kept.map(({ id }) => ({ id })) } }
    if (method === 'GET') return { ok: kept.find(({ id }) => path.endsWith(id))! }
    // The relay keeps the amount as the number 12.5 and adds a total, so its copy differs from the
    // form that was sent with "12.50". It has to be recognised all the same.
    if (arrives || !isLost)
      kept.push({
        id: `a${kept.length}`,
        form: { ...(body as { form: object }).form, amount: 12.5, total: 0 },
      })
    if (!isLost) return { ok: {} }
    isLost = false
    // Offline at once, so that the form can't find out whether it arrived.
    isOffline = true
    return { error: '请求超时' }
  }
  const storage = memoryKeyValue()
  const first = open(replies, type(), storage)
  first.form.setText('purpose', '出差\u200e')
  first.form.setText('amount', '12.50')
  expect(await first.form.submit()).toBe(false)
  expect(first.form.snapshot()).toMatchObject({
    error: '请求超时 结果未确认，请关闭后刷新核实，不要重复保存。',
    isUnconfirmed: true,
  })
  const second = open(replies, type(), storage)
  // A fresh form from the same storage still knows of the lost sending and posts nothing before
  // that is cleared up.
  expect(await second.form.submit()).toBe(false)
  expect(second.form.snapshot().error).toBe('结果未确认，请关闭后刷新核实，不要重复保存。')
  isOffline = false
  expect(await second.form.submit()).toBe(true)
  // If it had arrived, the second form only finds it: one POST. If it had not, it is sent again:
  // two POSTs, still one approval.
  expect([kept.length, [...first.posted(), ...second.posted()].length]).toEqual([1, sent])
  expect(storage.keys()).toEqual([])
})

test('what was filed last week though its answer got lost doesn’t count for the same of this week', async () => {
  const kept: object[] = []
  const [storage, trouble] = [memoryKeyValue(), { error: '网络不可用' }]
  let isOffline = false
  const begin = () =>
    open(
      (method, path, body) => {
        if (isOffline) return trouble
        if (path.includes('?')) return { ok: { approvals: kept } }
        if (method === 'GET') return { ok: kept[0]! }
        kept.push({ id: `a${kept.length}`, form: (body as { form: object }).form })
        // Only the first filing loses its answer: it is kept, then the line goes down.
        isOffline = kept.length === 1
        return isOffline ? trouble : { ok: {} }
      },
      type(),
      storage,
    )
  const first = begin()
  first.form.setText('purpose', '周报用印')
  expect(await first.form.submit()).toBe(false)
  isOffline = false
  vi.setSystemTime(Date.now() + 7 * 86_400_000)
  const { form } = begin()
  // A week apart, the same words may be meant as a second approval. So the first submit only tells
  // that the earlier one arrived, and the next one files anew.
  expect([await form.submit(), form.snapshot().error]).toEqual([
    false,
    expect.stringMatching(/^之前的申请已经提交/),
  ])
  expect([await form.submit(), kept.length]).toEqual([true, 2])
  vi.useRealTimers()
})

test('what arrived after all doesn’t count for somebody else who is to decide by now', async () => {
  const kept: { id: string; form: unknown }[] = []
  // The first answer is for the POST, the second for the look afterwards; from then on the relay
  // answers properly.
  const answers = ['请求超时', '网络不可用']
  const { form, posted } = open(
    (method, path, body) => {
      if (method === 'POST') kept.push({ id: 'a1', form: (body as { form: object }).form })
      if (kept.length > 0 && answers.length > 0) return { error: answers.shift() }
      if (path.includes('?')) return { ok: { approvals: kept.map(({ id }) => ({ id })) } }
      return { ok: kept[0]! }
    },
    type({ flow: { steps: [], cc: [] } }),
  )
  form.setText('purpose', '出差')
  form.setApprovers(['lin'])
  expect(await form.submit()).toBe(false)
  // The form is the same, but another approver was picked, so a1 can't stand for what is wanted
  // now.
  form.setApprovers(['zhou'])
  expect(await form.submit()).toBe(false)
  expect(form.snapshot().error).toBe('之前的申请已经提交。再次提交会创建新单。')
  expect(posted()).toHaveLength(1)
})

test('what was filled in outlives the page, unless the form has changed or its account goes', async () => {
  const storage = memoryKeyValue()
  const { form } = open(undefined, type(), storage)
  form.setText('purpose', '出差')
  form.addRow('items')
  await form.addFiles('items.1.photo', files('x.png'))
  const { files: sent, rows, values } = form.snapshot()
  expect(open(undefined, type(), storage).form.snapshot()).toMatchObject({ files: sent, rows, values })
  const other = type({ fields: fields.slice(1) })
  expect(open(undefined, other, storage).form.snapshot().values).toEqual({})
  forgetOfficeDrafts({ username: 'me' }, storage)
  expect(open(undefined, type(), storage).form.snapshot().values).toEqual({})
})

// The second value says whether rows and receipts stay. Every cell of the group gets the change: a
// new label, required or an unknown hint doesn't matter, while a new key or kind drops the whole
// group.
test.each<[string, boolean, (cell: OaFormField) => object]>([
  ['are called otherwise', true, (cell) => ({ ...cell, label: '新名字', required: true })],
  ['hold what only newer relays tell', true, (cell) => ({ ...cell, hint: '含税' })],
  ['have become others', false, (cell) => ({ ...cell, key: `new-${cell.key}` })],
  ['take something else', false, (cell) => ({ ...cell, kind: 'date' })],
])('a claim whose rows’ fields %s keeps rows and receipts: %s', async (_, stay, change) => {
  const storage = memoryKeyValue()
  const { form } = open(undefined, type(), storage)
  form.addRow('items')
  form.setCell('items', 1, 'what', '车票')
  await form.addFiles('items.1.photo', files('x.png'))
  const changed = fields.map((one) => (one.key === 'items' ? { ...one, fields: item.map(change) } : one))
  const later = open(undefined, type({ fields: changed as OaFormField[] }), storage).form
  const rows = later.snapshot().rows.get('items') ?? []
  expect([rows.map(({ cells }) => cells.what), shown(later, 'items.1.photo')]).toEqual(
    stay ? [['车票'], ['x.png f1']] : [[], []],
  )
})

test('what another window of the app writes on is gone on with, and what it has sent is gone', () => {
  const storage = memoryKeyValue()
  const openWindow = () =>
    officeDraftsIn(storage, 'me', { subject: 'papers', read: (draft) => draft as object })
  const [here, there] = [openWindow(), openWindow()]
  const seen = () => {
    // Subscribes and leaves at once. Both ways of reading have to agree on what the other window
    // wrote.
    here.subscribe(() => {})()
    return [here.get('report'), here.snapshot().drafts.get('report')]
  }
  for (const body of ['周报', '周报写完了']) {
    there.keep('report', { body })
    expect(seen()).toEqual([{ body }, { body }])
  }
  there.drop('report')
  const stop = here.subscribe(() => {})
  expect(seen()).toEqual([undefined, undefined])
  there.keep('report', { body: '又一篇' })
  here.drop('report')
  expect(storage.keys()).toEqual([])
  stop()
  // From here on nothing can be stored; the text must at least stay in this window.
  storage.set = () => false
  here.keep('report', { body: '没有地方' })
  expect(seen()).toEqual([{ body: '没有地方' }, { body: '没有地方' }])
})

/** What two windows of the app have in common; each hears of the other's changes when told. */
function sharedStorage() {
  const told = new Set<(key: undefined) => void>()
  const watch = (listener: (key: undefined) => void) => {
    told.add(listener)
    return () => told.delete(listener)
  }
  // Nothing is passed on by itself. A test calls this where the windows are to hear of each other,
  // and undefined names no key.
  const tell = () => {
    for (const listener of told) listener(undefined)
  }
  return { storage: { ...memoryKeyValue(), watch }, tell }
}

test('two windows: a form that is written on in one is gone on with in the other, and filed once', async () => {
  let write = () => {}
  const replies: Replies = (method) => {
    if (method === 'POST') write()
    return { ok: { approvals: [] } }
  }
  const { storage, tell } = sharedStorage()
  const openWindow = () => {
    const { form, posted } = open(replies, type(), storage)
    return { form, posted, leave: form.whileOpen() }
  }
  const [here, there] = [openWindow(), openWindow()]
  here.form.setText('purpose', '出差')
  tell()
  // Typed on top of what the other window wrote, so neither may overwrite the other's field.
  there.form.setText('amount', '50')
  tell()
  expect(here.form.snapshot().values).toMatchObject({ purpose: '出差', amount: '50' })
  expect(await there.form.submit()).toBe(true)
  tell()
  // Filing in one window empties the form in the other, so it is refused there for lack of a
  // purpose and not filed twice.
  expect([await here.form.submit(), here.form.snapshot().error]).toEqual([false, 'purpose: 是必填项'])
  expect([here.posted().length, there.posted().length]).toEqual([0, 1])

  here.form.setText('purpose', '住宿')
  tell()
  // Here the purpose changes after the other window has sent its copy. The end of that filing must
  // not clear away the newer text.
  write = () => {
    here.form.setText('purpose', '住宿和餐费')
    tell()
  }
  expect(await there.form.submit()).toBe(true)
  tell()
  expect(here.form.snapshot().values).toMatchObject({ purpose: '住宿和餐费' })
  here.leave()
  there.leave()
})

test('two windows bring the same file: the claim is filed with the first one, and none is left', async () => {
  const { storage, tell } = sharedStorage()
  const unsent = keptFiles()
  const openWindow = () => {
    // Uploads hang until arrive settles them, so the test decides which window is first.
    const arrivals: ((sent: ImUploadResult) => void)[] = []
    const upload: Upload = () => new Promise((resolve) => arrivals.push(resolve))
    const { form, posted } = open(undefined, claim, storage, undefined, { unsent, upload })
    form.whileOpen()
    const arrive = async (id: string) => {
      await vi.waitFor(() => expect(arrivals).toHaveLength(1))
      arrivals[0]!({ ok: true, id, name: 'a.png', size: 1 })
    }
    return { arrive, form, posted }
  }
  const here = openWindow()
  void here.form.addFiles('photo', files('a.png'))
  // Opened after the file was added: it finds the form and the copy and starts an upload of its
  // own.
  const there = openWindow()
  await here.arrive('first')
  await vi.waitFor(() => expect(shown(here.form)).toEqual(['a.png first']))
  tell()
  // Not awaited, so that the second upload can arrive while the claim is being filed. It must
  // neither replace the first id nor bring the form back.
  const filing = here.form.submit()
  await there.arrive('second')
  expect(await filing).toBe(true)
  tell()
  expect(here.posted()).toMatchObject([{ form: { photo: ['first'] } }])
  expect([shown(there.form), storage.keys()]).toEqual([[], []])
})

test('an approval that is filed again keeps its own changes, beside a new one of its kind', () => {
  const storage = memoryKeyValue()
  const begin = (seed?: FormValues) => open(undefined, type(), storage, seed).form
  begin().setText('purpose', '新的')
  const seed = { purpose: '旧的', amount: 5 }
  begin(seed).setText('purpose', '改过')
  // Each draft is found by its seed: none, the old approval, another one. The last has no draft
  // yet and shows its seed.
  const purposes = [begin(), begin(seed), begin({ purpose: '另一张' })].map(
    (form) => form.snapshot().values.purpose,
  )
  expect(purposes).toEqual(['新的', '改过', '另一张'])
})

test.each<[string, (form: ApprovalForm) => Promise<unknown>]>([
  ['filed', (form) => form.submit()],
  [
    'given a file',
    (form) => {
      const sending = form.addFiles('photo', files('x.png'))
      // Discarded with the upload still on its way; its arrival must not store the form again.
      form.discard()
      return sending
    },
  ],
])('a form that was left while it was being %s is not there again', async (_, begin) => {
  const storage = memoryKeyValue()
  const { form } = open(undefined, type(), storage)
  form.setText('purpose', '出差')
  const leave = form.whileOpen()
  const ended = begin(form)
  leave()
  await ended
  expect(storage.keys()).toEqual([])
})
