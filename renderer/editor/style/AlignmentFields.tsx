/*
 * Draws two rows of icon buttons for the horizontal and the vertical alignment of the text. It
 * keeps no state: the marked icon comes from `layout`, and a click reports one changed field, so
 * the mark moves only when the parent passes the new layout back.
 */
import {
  AlignCenterOutlined,
  AlignLeftOutlined,
  AlignRightOutlined,
  VerticalAlignBottomOutlined,
  VerticalAlignMiddleOutlined,
  VerticalAlignTopOutlined,
} from '@ant-design/icons'
import { useTranslation } from 'react-i18next'
import type { LayoutStyle } from '../../../bridge/records/style'
import { IconChoiceField } from '../../ui/controls'

interface AlignmentFieldsProps {
  readonly layout: LayoutStyle
  /**
   * Carries just the field that was picked, such as `{ verticalAlign: 'bottom' }`. The receiver
   * has to merge it into the layout; stored as it is, it would drop the other fields.
   */
  onChange(changes: Partial<LayoutStyle>): void
}

/** Where the text stands on the page. It belongs to the layout, but is looked for beside the text. */
export function AlignmentFields({ layout, onChange }: AlignmentFieldsProps) {
  // Keys without a prefix are looked up in `editor`, the first namespace.
  const { t } = useTranslation(['editor', 'common'])
  return (
    <>
      <IconChoiceField
        label={t('stylePanel.horizontalAlign')}
        value={layout.horizontalAlign}
        options={[
          { value: 'left', label: t('widget.marqueeLeft'), icon: <AlignLeftOutlined aria-hidden /> },
          { value: 'center', label: t('common:center'), icon: <AlignCenterOutlined aria-hidden /> },
          { value: 'right', label: t('widget.marqueeRight'), icon: <AlignRightOutlined aria-hidden /> },
        ]}
        onChange={(horizontalAlign) => onChange({ horizontalAlign })}
      />
      <IconChoiceField
        label={t('stylePanel.verticalAlign')}
        value={layout.verticalAlign}
        options={[
          { value: 'top', label: t('common:top'), icon: <VerticalAlignTopOutlined aria-hidden /> },
          { value: 'center', label: t('common:center'), icon: <VerticalAlignMiddleOutlined aria-hidden /> },
          { value: 'bottom', label: t('common:bottom'), icon: <VerticalAlignBottomOutlined aria-hidden /> },
        ]}
        onChange={(verticalAlign) => onChange({ verticalAlign })}
      />
    </>
  )
}
