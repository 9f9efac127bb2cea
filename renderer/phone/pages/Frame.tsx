/*
 * Gives the pages without a picture their common layout, with a line for errors and one for
 * waiting. The lead and the children come from the page, the error from the phone store.
 */
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import mark from '../../ui/mark.png?no-inline'
import { usePhone } from '../phone-store'
import styles from './Frame.module.css'

/** What all pages without a picture have in common: the lamp above, and the name. */
export function Frame({ lead, children }: { readonly lead: string; readonly children: ReactNode }) {
  const { t } = useTranslation('sync')
  // Only the first word is split into two colours: "Abcdef Ghi" gives "Abc" in gold, "def" in
  // steel and "Ghi" after them. A title of one word leaves the end empty.
  const [name, ...rest] = t('title').split(' ')
  return (
    <main className={styles.frame}>
      <img src={mark} alt="" width="56" height="56" />
      <h1 className={styles.name}>
        <span className={styles.gold}>{name.slice(0, 3)}</span>
        <span className={styles.steel}>{name.slice(3)}</span> {rest.join(' ')}
      </h1>
      <p className={styles.lead}>{lead}</p>
      {children}
    </main>
  )
}

/**
 * An empty string means no error. The alert role has the text read out when it appears.
 */
export function ErrorLine() {
  const error = usePhone((state) => state.error)
  if (!error) return null
  return (
    <p className={styles.error} role="alert">
      {error}
    </p>
  )
}

/** Something goes on that takes a moment. */
export const Busy = ({ children }: { readonly children: ReactNode }) => (
  <p className={styles.busy} role="status">
    <span className={styles.spinner} />
    {children}
  </p>
)
