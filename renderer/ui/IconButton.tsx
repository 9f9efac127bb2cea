import { Button, type ButtonProps, Tooltip, type TooltipProps } from 'antd'

interface IconButtonProps extends Omit<ButtonProps, 'children' | 'aria-label'> {
  /** what it does, for whoever points at it and for screen readers */
  readonly label: string
  /** in seconds; longer where a button appears under a moving pointer */
  readonly hintDelay?: TooltipProps['mouseEnterDelay']
}

/** A tool that only shows a picture. */
export function IconButton({ label, hintDelay, ...button }: IconButtonProps) {
  return (
    // The menu that a button has opened says more than its hint, and must not lie under it.
    <Tooltip title={button['aria-expanded'] ? '' : label} mouseEnterDelay={hintDelay}>
      <Button type="text" size="small" aria-label={label} {...button} />
    </Tooltip>
  )
}
