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
import { IconChoiceField } from './controls'

interface AlignmentFieldsProps {
  readonly layout: LayoutStyle
  onChange(changes: Partial<LayoutStyle>): void
}

/** Where the text stands on the page. It belongs to the layout, but is looked for beside the text. */
export function AlignmentFields({ layout, onChange }: AlignmentFieldsProps) {
  const { t } = useTranslation(['editor', 'common'])
  return (
    <>
      <IconChoiceField
        label={t('stylePanel.horizontalAlign')}
        value={layout.horizontalAlign}
        options={[
          { value: 'left', label: t('widget.marqueeLeft'), icon: <AlignLeftOutlined /> },
          { value: 'center', label: t('common:center'), icon: <AlignCenterOutlined /> },
          { value: 'right', label: t('widget.marqueeRight'), icon: <AlignRightOutlined /> },
        ]}
        onChange={(horizontalAlign) => onChange({ horizontalAlign })}
      />
      <IconChoiceField
        label={t('stylePanel.verticalAlign')}
        value={layout.verticalAlign}
        options={[
          { value: 'top', label: t('common:top'), icon: <VerticalAlignTopOutlined /> },
          { value: 'center', label: t('common:center'), icon: <VerticalAlignMiddleOutlined /> },
          { value: 'bottom', label: t('common:bottom'), icon: <VerticalAlignBottomOutlined /> },
        ]}
        onChange={(verticalAlign) => onChange({ verticalAlign })}
      />
    </>
  )
}
