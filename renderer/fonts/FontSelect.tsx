/*
 * Lets the user pick a font family from a grouped list that can be searched and narrowed by
 * category, and manage the fonts from the same popup. useFonts supplies the fonts, the search and
 * the actions; groupFonts then applies the category, and the groups become the options of the
 * select. Each option carries its whole font, so that FontOption can draw it and call back into
 * the download, delete and favourite actions. The chosen family belongs to the caller.
 */
import { App, Button, Empty, type RefSelectProps, Segmented, Select } from 'antd'
import { type CSSProperties, useMemo, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { FontInfo } from '../../bridge/records'
import { fontFamilyList } from '../slides'
import { usePopup } from '../ui/use-popup'
import { FontOption } from './FontOption'
import styles from './FontSelect.module.css'
import { type FontCategory, groupFonts, startCategory } from './font-options'
import { useFonts } from './use-fonts'

/** What a style falls back to when its font is deleted. */
const USUAL_FAMILY = 'Microsoft YaHei'

interface FontSelectProps {
  /** a family; it may be one that this computer doesn't know */
  readonly value?: string
  /**
   * Called for a choice in the list, and also with the usual family when the chosen font has been
   * deleted.
   */
  onChange(family: string): void
  readonly size?: 'small' | 'middle' | 'large'
  readonly style?: CSSProperties
  readonly disabled?: boolean
}

/** Chooses a font by its look, and keeps the fonts: favourites, imports, downloads. */
export function FontSelect({ value, onChange, size = 'middle', style, disabled }: FontSelectProps) {
  const { t, i18n } = useTranslation('editor')
  const { message } = App.useApp()
  const list = usePopup()
  // Clicking a category can take the focus from the field, and the list would close; this ref is
  // used to give the focus back.
  const field = useRef<RefSelectProps>(null)
  // The language decides the category at the first drawing only. A later change of language leaves
  // it where the user put it.
  const [category, setCategory] = useState<FontCategory>(() => startCategory(i18n.language))
  // Kept here: an option goes when the list is scrolled, and its font would be fetched twice.
  const [downloading, setDownloading] = useState<ReadonlySet<string>>(new Set())
  // Options are made from filteredFonts, but the label of the chosen font is looked up in fonts,
  // so its name still shows when the search hides it.
  const { fonts, loading, search, setSearch, filteredFonts, importFont, ...actions } = useFonts()

  const headings: Readonly<Record<FontInfo['source'], string>> = {
    builtin: t('font.sourceBuiltin'),
    system: t('font.sourceSystem'),
    custom: t('font.sourceCustom'),
    google: 'Google Fonts',
  }
  const groups = useMemo(() => groupFonts(filteredFonts, category), [filteredFonts, category])
  // The select needs just value and label. The font travels along for optionRender, which gets the
  // option back as data.
  const options = groups.map(({ source, fonts }) => ({
    label: headings[source],
    title: headings[source],
    options: fonts.map((font) => ({ value: font.family, label: font.label, font })),
  }))

  // Without a result, nothing happens and nothing is said. A failed import shows its error, and a
  // successful one opens the list on the new font without choosing it.
  const importFile = async () => {
    const result = await importFont()
    if (!result) return
    if (!result.success) {
      message.error(result.error)
      return
    }
    // The new font has to be in sight, whatever was looked for before.
    setSearch(result.font.family)
    // Category and search both narrow the list, so a new font could stay hidden under the
    // favourites, for example, even when its name is searched for.
    setCategory('all')
    list.onOpenChange(true)
  }

  const download = async (family: string) => {
    // Each change makes a new set, because React compares by identity. Working from the current
    // set keeps two downloads that overlap from wiping out each other's mark.
    setDownloading((current) => new Set(current).add(family))
    // A rejected download is treated like one that returns false. The mark is thus taken away in
    // either case, and the row can be used again.
    const isHere = await actions.downloadGoogleFont(family).catch(() => false)
    setDownloading((current) => new Set([...current].filter((other) => other !== family)))
    if (isHere) message.success(t('font.downloadSuccess', { family }))
    else message.error(t('font.downloadFailed', { family }))
  }

  const deleteFont = async (font: FontInfo) => {
    // When the deletion doesn't succeed, the search, the choice and the list stay as they are, and
    // no success is reported.
    if (!(await actions.deleteFont(font.family))) return
    // The search may still hold the name of the deleted font, as it does after an import, and
    // would leave the list empty.
    setSearch('')
    message.success(t('font.fontDeleted'))
    // Deleting any other font leaves the choice alone.
    if (font.family === value) onChange(USUAL_FAMILY)
  }

  // The select's own filter is off because useFonts has already filtered the options. An empty
  // value is passed as undefined, so that the placeholder shows.
  return (
    <Select<string, { value?: string; label: string; font?: FontInfo }>
      {...list}
      ref={field}
      className={styles.field}
      style={style}
      size={size}
      disabled={disabled}
      loading={loading}
      aria-label={t('stylePanel.font')}
      placeholder={t('font.selectFont')}
      value={value || undefined}
      options={options}
      popupMatchSelectWidth={320}
      showSearch={{ filterOption: false, searchValue: search, onSearch: setSearch }}
      onChange={onChange}
      notFoundContent={
        category === 'favorites' && !search ? (
          <Empty image={Empty.PRESENTED_IMAGE_SIMPLE} description={t('font.noFavorites')} />
        ) : undefined
      }
      labelRender={({ value: family }) => (
        <span style={{ fontFamily: fontFamilyList(String(family)) }}>
          {fonts.find((font) => font.family === family)?.label ?? family}
        </span>
      )}
      optionRender={({ data }) =>
        data.font && (
          <FontOption
            font={data.font}
            onFavorite={actions.setFavorite}
            isDownloading={downloading.has(data.font.family)}
            onDownload={download}
            onDelete={deleteFont}
          />
        )
      }
      popupRender={(menu) => (
        // The list closes when its field loses the focus.
        <div onMouseDown={(event) => event.preventDefault()}>
          <Segmented<FontCategory>
            size="small"
            className={styles.categories}
            value={category}
            onChange={setCategory}
            onClick={() => field.current?.focus()}
            options={[
              { value: 'favorites', label: '⭐' },
              { value: 'chinese', label: t('font.categoryChinese') },
              { value: 'english', label: t('font.categoryEnglish') },
              { value: 'all', label: t('font.categoryAll') },
            ]}
          />
          {menu}
          <Button block type="text" className={styles.import} onClick={importFile}>
            {t('font.importCustomFont')}
          </Button>
        </div>
      )}
    />
  )
}
