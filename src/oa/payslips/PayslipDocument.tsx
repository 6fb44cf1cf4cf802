import styles from './PayslipDocument.module.css'
import type { PayslipValues } from './payslip.ts'
import { payslipPage } from './payslipPage.ts'

interface Props {
  template: string
  css: string
  values: PayslipValues
}

/** Nobody can look into the frame, so its height is that of a table with a line for each cell. */
const heightFor = (template: string) => 80 + 38 * (template.match(/\{\{c\d+\}\}/g)?.length ?? 0)

/** One payslip as its template draws it. The frame may do nothing at all. */
export const PayslipDocument = ({ template, css, values }: Props) => (
  <iframe
    className={styles.page}
    style={{ height: heightFor(template) }}
    title="payslip"
    sandbox=""
    referrerPolicy="no-referrer"
    srcDoc={payslipPage({ template, css, values })}
  />
)
