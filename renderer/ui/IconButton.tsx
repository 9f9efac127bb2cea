import { Button, type ButtonProps, Tooltip, type TooltipProps } from 'antd'
import { useState } from 'react'

interface IconButtonProps extends Omit<ButtonProps, 'children' | 'aria-label'> {
  /** what it does, for whoever points at it and for screen readers */
  readonly label: string
  /** in seconds; longer where a button appears under a moving pointer */
  readonly hintDelay?: TooltipProps['mouseEnterDelay']
}

/** A tool that only shows a picture. */
export function IconButton({ label, hintDelay, ...button }: IconButtonProps) {
  const [isHinted, setHinted] = useState(false)
  // The menu that a button has opened says more than its hint, which must neither lie under it nor outlast it.
  if (isHinted && button['aria-expanded']) setHinted(false)
  return (
    <Tooltip title={label} open={isHinted} onOpenChange={setHinted} mouseEnterDelay={hintDelay}>
      <Button type="text" size="small" aria-label={label} {...button} />
    </Tooltip>
  )
}
