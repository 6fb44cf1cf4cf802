/** Somebody as lists of approvers name them; "$dept_leader" is whoever leads the department of the one who asks. */
export interface Approver {
  username: string
  realName: string
  agent?: true
}

/**
 * One entry of a form. The optional parts go with certain kinds: options with select, linkType
 * with link, fields and the item limits with group, formula with computed.
 */
export interface FormField {
  /**
   * Formulas name other fields by this key, so renaming one means changing them too: the length of
   * a leave reads "start" and "end".
   */
  key: string
  label: string
  kind: string
  required: boolean
  options?: string[]
  /**
   * The id of another approval type, as when a payment links to expenses.
   */
  linkType?: string
  /**
   * What each item of a group consists of; an expense item has a day, a category, an amount and a
   * receipt.
   */
  fields?: FormField[]
  minItems?: number
  maxItems?: number
  /**
   * An op and the keys it works on. One formula may build on another: "total" sums the amounts of
   * "items", and "capitals" then reads "total".
   */
  formula?: Record<string, unknown>
}

export interface ApprovalType {
  id: string
  name: string
  icon: string
  category: string
  fields: FormField[]
  visibility: { all: boolean; members: { username: string }[]; departments: string[]; roles: string[] }
  /**
   * Approvers can share a step or follow each other: expenses name two people in one step with
   * mode "any", while a leave has two steps of one person each.
   */
  flow: { steps: { approvers: Approver[]; mode: 'all' | 'any' }[]; cc: Approver[]; rules?: unknown[] }
  capabilities: {
    iconUpdate: boolean
    approvalFormV2: boolean
    /**
     * Set for payments, the type here with a link field.
     */
    approvalLinks?: boolean
    flowPreview: boolean
  }
}

/**
 * Five traits must be given; the others may be, and then take the place of the defaults in
 * approvalType.
 */
type Traits = Pick<ApprovalType, 'category' | 'fields' | 'icon' | 'id' | 'name'> & Partial<ApprovalType>

/**
 * The spread is shallow, so a given flow or capabilities replaces the whole default. That is why
 * payments repeat the three common flags beside approvalLinks. A type without a flow, such as the
 * seal, gets no steps at all.
 */
export const approvalType = (traits: Traits): ApprovalType => ({
  visibility: { all: true, members: [], departments: [], roles: [] },
  flow: { steps: [], cc: [] },
  capabilities: { iconUpdate: true, approvalFormV2: true, flowPreview: true },
  ...traits,
})

/**
 * A field must be filled in unless it is computed, since nobody types those; more comes last and
 * can override this, as the reason for a leave does.
 */
const field = (key: string, label: string, kind: string, more: Partial<FormField> = {}): FormField => ({
  key,
  label,
  kind,
  required: kind !== 'computed',
  ...more,
})

const departmentLeader: Approver = { username: '$dept_leader', realName: '' }

/** The kinds of approval that an organisation begins with. */
export function firstApprovalTypes(org: string, [personnel, finance]: readonly [Approver, Approver]) {
  // Gives each person a step of their own, in the order named: alone(departmentLeader, personnel)
  // makes two steps, the leader's first. The const keeps mode the literal "all", as a plain string
  // would not fit the type.
  const alone = (...people: Approver[]) =>
    people.map((person) => ({ approvers: [person], mode: 'all' as const }))
  // Named once because two places must agree on it: the id of the expenses type and the link field
  // of payments.
  const expenses = `${org}-expenses`
  return [
    approvalType({
      id: `${org}-leave`,
      name: '请假',
      icon: '🌴',
      category: '假勤',
      fields: [
        field('kind', '类型', 'select', { options: ['年假', '病假', '事假'] }),
        field('start', '开始', 'datetime'),
        field('end', '结束', 'datetime'),
        field('length', '时长', 'computed', {
          formula: { op: 'duration_minutes', start: 'start', end: 'end' },
        }),
        field('reason', '事由', 'text', { required: false }),
      ],
      flow: { steps: alone(departmentLeader, personnel), cc: [] },
    }),
    approvalType({
      id: `${org}-trip`,
      name: '出差',
      icon: '🚄',
      category: '假勤',
      fields: [
        field('place', '地点', 'text'),
        field('start', '开始日期', 'date'),
        field('end', '结束日期', 'date'),
      ],
      flow: { steps: alone(personnel), cc: [] },
    }),
    approvalType({
      id: `${org}-makeup`,
      name: '补卡',
      icon: '⏰',
      category: '假勤',
      fields: [
        field('kind', '补哪一次', 'select', { options: ['上班卡', '下班卡'] }),
        field('when', '应打卡时间', 'datetime'),
        field('reason', '原因', 'text', { required: false }),
      ],
      flow: { steps: alone(personnel), cc: [] },
    }),
    approvalType({
      id: expenses,
      name: '报销',
      icon: '🧾',
      category: '财务',
      fields: [
        field('purpose', '用途', 'text'),
        field('items', '费用明细', 'group', {
          minItems: 1,
          maxItems: 20,
          fields: [
            field('day', '日期', 'date'),
            field('what', '类别', 'select', { options: ['交通', '住宿', '餐饮', '其他'] }),
            field('amount', '金额', 'number'),
            field('receipt', '发票', 'image', { required: false }),
          ],
        }),
        field('total', '合计', 'computed', { formula: { op: 'sum', group: 'items', sources: ['amount'] } }),
        field('capitals', '大写', 'computed', { formula: { op: 'amount_uppercase', source: 'total' } }),
      ],
      flow: { steps: [{ approvers: [personnel, finance], mode: 'any' }], cc: [finance] },
    }),
    approvalType({
      id: `${org}-payment`,
      name: '付款',
      icon: '💳',
      category: '财务',
      fields: [
        field('payee', '收款方', 'text'),
        field('amount', '金额', 'number'),
        field('claims', '关联报销', 'link', { linkType: expenses, required: false }),
        field('contract', '合同', 'file', { required: false }),
      ],
      flow: { steps: alone(finance), cc: [] },
      capabilities: { iconUpdate: true, approvalFormV2: true, approvalLinks: true, flowPreview: true },
    }),
    approvalType({
      id: `${org}-seal`,
      name: '用印',
      icon: '📮',
      category: '行政',
      fields: [field('paper', '文件名称', 'text'), field('copies', '份数', 'number', { required: false })],
    }),
  ]
}
