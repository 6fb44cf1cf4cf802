import styles from './PayslipDocument.module.css'
import type { PayslipValues } from './payslip.ts'
import { payslipPage } from './payslipPage.ts'

interface Props {
  template: string
  css: string
  values: PayslipValues
}

/** One payslip as its template draws it. The frame may do nothing at all. */
export const PayslipDocument = ({ template, css, values }: Props) => (
  <iframe
    className={styles.page}
    title="payslip"
    sandbox=""
    referrerPolicy="no-referrer"
    srcDoc={payslipPage({ template, css, values })}
  />
)
