/*
 * Draws one section of a song as a card that can be clicked, dragged and, through a menu, changed.
 * The card holds only passing state about pointer, keys and menu; the section comes in as props,
 * and changes go to the programme store or open the section dialog. Sections are addressed by
 * slide id and index, so an index is good only for the order in which the card was drawn. The
 * style on the card is the section's own with the active output's on top.
 */
import {
  BgColorsOutlined,
  CopyOutlined,
  DeleteOutlined,
  EditOutlined,
  UsergroupAddOutlined,
} from '@ant-design/icons'
import type { TFunction } from 'i18next'
import { memo, useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { LyricsSection } from '../../../bridge/records/program'
import type { PartialSlideStyle } from '../../../bridge/records/style'
import {
  EVERYONE,
  getSectionContent,
  getSectionLabel,
  getSectionStyle,
  getSingerSign,
  MEN,
  WOMEN,
} from '../../program/sections'
import { useProgramStore } from '../../program/store'
import { CardMenu } from './CardMenu'
import card from './card.module.css'
import { handleSectionClick } from './pick-page'
import styles from './SectionCard.module.css'
import { SortableLyricsThumbnail } from './SortableLyricsThumbnail'
import { sortableId } from './SortableSections'
import { openSectionDialog } from './section-dialog'
import { getCardText, layerSectionStyles } from './section-style'

interface SectionCardProps {
  /**
   * The id is enough for the click and the menu's actions, and unlike the slide object it stays
   * equal when another section changes, which helps the memo below.
   */
  readonly slideId: string
  readonly index: number
  readonly section: LyricsSection
  /** what the active output has of its own for this section */
  readonly override: PartialSlideStyle | undefined
  readonly isCurrent: boolean
  /** while a section is being designed, the others wait in the dark */
  readonly designMark: 'designing' | 'waiting' | undefined
  /** false while the song is being written or designed: there is nothing to do with the card then */
  readonly isAtHand: boolean
  /**
   * Decided by the owner of the list, since one card can't know how many sections there are. False
   * greys out the delete entry but leaves it in the menu.
   */
  readonly canDelete: boolean
}

/** One section of a song: a click puts it on the screens, a drag moves it, its menu does the rest. */
export const SectionCard = memo(function SectionCard({
  slideId,
  index,
  section,
  override,
  isCurrent,
  designMark,
  isAtHand,
  canDelete,
}: SectionCardProps) {
  // Three separate reasons to show the menu, and one is enough. An open menu has to count by
  // itself: if the pointer leaves the card while it is open, the menu would otherwise be unmounted
  // under the user's hand.
  const [isHovered, setHovered] = useState(false)
  // True while the keyboard's focus is in the card. Focus by mouse doesn't count, as
  // :focus-visible doesn't match a clicked button. When Tab goes from the card to its menu, blur
  // comes before focus; looking at relatedTarget keeps this true in between, so the menu is still
  // there to receive the focus.
  const [hasKeys, setKeys] = useState(false)
  const [isMenuOpen, setMenuOpen] = useState(false)
  const label = getSectionLabel(section)
  // The output's override lies over the section's own style. The result is undefined when neither
  // has anything, and the badge below relies on that.
  const style = useMemo(() => layerSectionStyles(getSectionStyle(section), override), [section, override])
  // The sortable id is made from the index, not from the section, so it names a place in the song.
  // Dragging is off whenever the click is.
  return (
    <SortableLyricsThumbnail id={sortableId(index)} disabled={!isAtHand}>
      {(sortable) => (
        <div
          ref={sortable.setNodeRef}
          className={styles.place}
          style={sortable.style}
          data-dragging={sortable.isDragging || undefined}
          data-design={designMark}
          onPointerEnter={() => setHovered(true)}
          onPointerLeave={() => setHovered(false)}
          onFocus={(event) => setKeys(event.target.matches(':focus-visible'))}
          onBlur={(event) => setKeys(event.currentTarget.contains(event.relatedTarget))}
        >
          <button
            type="button"
            className={`${card.card} ${styles.section}`}
            aria-current={isCurrent || undefined}
            disabled={!isAtHand}
            onClick={() => {
              // Only the id is passed, so the handler works from that and not from a slide object
              // that may have aged since the render.
              handleSectionClick({ id: slideId }, index)
            }}
            {...sortable.listeners}
          >
            <span className={card.number}>{index + 1}</span>
            {(label || style) && <Badges label={label} isStyled={style !== undefined} />}
            <span className={styles.words} style={getCardText(style?.text)}>
              <span className={styles.corner} />
              {getSectionContent(section)}
            </span>
          </button>
          {isAtHand && (isHovered || hasKeys || isMenuOpen) && (
            <SectionMenu slideId={slideId} index={index} canDelete={canDelete} onOpenChange={setMenuOpen} />
          )}
        </div>
      )}
    </SortableLyricsThumbnail>
  )
})

/**
 * A section for everyone gets no singer sign, since that is the usual case. The full label is in
 * the tooltip, and the card shows only the short sign.
 */
function Badges({ label, isStyled }: { readonly label?: string; readonly isStyled: boolean }) {
  const { t } = useTranslation('editor')
  return (
    <span className={styles.badges}>
      {label && label !== EVERYONE && (
        <span title={t('preview.singerPartLabel', { label })}>{getSingerSign(label)}</span>
      )}
      {isStyled && <span title={t('preview.customStyleBadge')}>🎨</span>}
    </span>
  )
}

interface SectionMenuProps {
  readonly slideId: string
  readonly index: number
  readonly canDelete: boolean
  readonly onOpenChange: (isOpen: boolean) => void
}

function SectionMenu({ slideId, index, canDelete, onOpenChange }: SectionMenuProps) {
  const { t } = useTranslation('editor')
  return (
    <div className={styles.menu}>
      <CardMenu items={describeMenu(slideId, index, canDelete, t)} onOpenChange={onOpenChange} />
    </div>
  )
}

/**
 * Not a hook, so the actions are read with getState and cause no subscription. Slide id and index
 * are bound into the handlers here, and a card that moves needs a new list, which it gets at its
 * next render.
 */
function describeMenu(slideId: string, index: number, canDelete: boolean, t: TFunction<'editor'>) {
  const { updateSectionLabel, startDesigningSection, duplicateSection, deleteSection } =
    useProgramStore.getState()
  // Builds an entry that sets the singers in one click. Called without singers, as for everyone,
  // it passes undefined, which takes the label off instead of storing a word for it.
  const label = (key: string, text: string, singers?: string) => ({
    key,
    label: text,
    onClick: () => updateSectionLabel(slideId, index, singers),
  })
  return [
    {
      key: 'singers',
      icon: <UsergroupAddOutlined aria-hidden />,
      label: t('preview.singerPart'),
      children: [
        label('men', `${getSingerSign(MEN)} ${t('preview.singerMale')}`, MEN),
        label('women', `${getSingerSign(WOMEN)} ${t('preview.singerFemale')}`, WOMEN),
        label('everyone', t('preview.singerAll')),
        { type: 'divider' as const },
        {
          key: 'other',
          label: t('preview.singerCustom'),
          // Other singers need typing, so this only opens the dialog; the label is set when that
          // is confirmed.
          onClick: () => openSectionDialog('label', slideId, index),
        },
      ],
    },
    { type: 'divider' as const },
    {
      key: 'design',
      icon: <BgColorsOutlined aria-hidden />,
      label: t('preview.designStyle'),
      // Unlike its neighbours this takes only the index: which slide is meant is left to the
      // store.
      onClick: () => startDesigningSection(index),
    },
    {
      key: 'edit',
      icon: <EditOutlined aria-hidden />,
      label: t('preview.editContent'),
      onClick: () => openSectionDialog('content', slideId, index),
    },
    {
      key: 'duplicate',
      icon: <CopyOutlined aria-hidden />,
      label: t('preview.duplicateSection'),
      onClick: () => duplicateSection(slideId, index),
    },
    {
      key: 'delete',
      icon: <DeleteOutlined aria-hidden />,
      label: t('preview.deleteSection'),
      danger: true,
      disabled: !canDelete,
      // Acts at once; no question is asked here before the section goes.
      onClick: () => deleteSection(slideId, index),
    },
  ]
}
