import { Button, type ButtonProps } from 'antd'
import styles from './settings.module.css'

/** Takes something away from the user, after a question or for good. */
export const DangerButton = (button: Omit<ButtonProps, 'danger' | 'className'>) => (
  <Button danger className={styles.danger} {...button} />
)
