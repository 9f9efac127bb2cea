import { Button, type ButtonProps } from 'antd'
import styles from './settings.module.css'

/** Takes something away from the user, after a question or for good. */
export const DangerButton = (button: Pick<ButtonProps, 'icon' | 'children' | 'onClick'>) => (
  <Button danger className={styles.danger} {...button} />
)
