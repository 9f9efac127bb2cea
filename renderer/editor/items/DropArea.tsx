import type { ReactNode } from 'react'
import { useFileDrop } from '../../ui/use-file-drop'
import styles from './DropArea.module.css'

interface DropAreaProps {
  readonly isBusy: boolean
  onDrop(files: readonly File[]): void
  readonly children: ReactNode
}

/** An editor's panel, on which files can be let go anywhere. */
export function DropArea({ isBusy, onDrop, children }: DropAreaProps) {
  const drop = useFileDrop(isBusy, onDrop)
  return (
    <div className={styles.area} data-over={drop.isOver} {...drop.handlers}>
      {children}
    </div>
  )
}
