import { CheckOutlined, RocketOutlined } from '@ant-design/icons'
import { type ButtonProps, ConfigProvider, Tour, type TourProps } from 'antd'
import { type RefObject, useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import { useProgramStore } from '../../program/store'
import { useSettingsStore } from '../../settings/store/settings'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../../ui/escape-chain'
import styles from './GuidedTour.module.css'
import { isTourProgram } from './guidance'
import { findOnboardingLyricsSlide, finishSampleSong, showSampleSong } from './sample-song'
import { trackEvent } from './usage-events'

/** The panels that the tour points at. */
export interface TourAnchors {
  readonly programList: RefObject<HTMLDivElement | null>
  readonly editorPanel: RefObject<HTMLDivElement | null>
  readonly sidePanel: RefObject<HTMLDivElement | null>
  readonly previewCard: RefObject<HTMLDivElement | null>
  readonly projectorButton?: RefObject<HTMLDivElement | null>
}

interface GuidedTourProps {
  readonly open: boolean
  readonly refs: TourAnchors
  onFinish(): void
}

/** White text can be read on it, whatever colour the user has chosen. */
const TOUR_THEME = { token: { colorPrimary: '#0a6fd0' } }

/** Whoever uses no mouse goes on with Enter; the popup stands last in the page. */
const NEXT_BUTTON: Pick<ButtonProps, 'autoFocus' | 'className'> = { autoFocus: true }

const LAST_STEP = 7
/** Its text says that the lyrics are there already. */
const LYRICS_STEP = 2

/** Leads through the window, panel by panel. The step stands in the settings. */
export function GuidedTour({ open, refs, onFinish }: GuidedTourProps) {
  const { t } = useTranslation('onboarding')
  const currentStep = useSettingsStore((state) => state.preferences.onboarding.step)
  const { setOnboardingStep, completeOnboarding } = useSettingsStore.getState()
  const song = useProgramStore((state) => findOnboardingLyricsSlide(state.program)?.slide.title)
  const songNumber = useProgramStore((state) => findOnboardingLyricsSlide(state.program)?.index ?? -1) + 1

  useEffect(() => {
    // A file that was opened meanwhile is somebody's own.
    if (!open || currentStep !== LYRICS_STEP || !isTourProgram()) return
    showSampleSong(t)
    // An open form locks the types and keys that the next steps ask for.
    return finishSampleSong
  }, [open, currentStep, t])

  const move = (index: number) => {
    setOnboardingStep(index + 1)
    trackEvent('onboarding_tour_step', { step: index + 1 })
  }
  const end = () => {
    const at_step = useSettingsStore.getState().preferences.onboarding.step
    trackEvent(at_step >= LAST_STEP ? 'onboarding_tour_completed' : 'onboarding_tour_skipped', { at_step })
    completeOnboarding()
    onFinish()
  }
  useEscapeToClose(open, end, ESCAPE_PRIORITY.MODAL)

  const step = (number: 2 | 3 | 4 | 5 | 6) => ({
    title: t(`tour.step${number}Title`),
    description: t(`tour.step${number}Desc`),
  })
  // A panel that isn't there leaves the popup in the middle of the window.
  const beside = (anchor: RefObject<HTMLDivElement | null>) => () => anchor.current as HTMLElement
  return (
    <ConfigProvider theme={TOUR_THEME}>
      <Tour
        open={open}
        type="primary"
        // The arrow keys turn the pages of the service, as the last steps say.
        keyboard={false}
        rootClassName={styles.tour}
        current={Math.max(currentStep - 1, 0)}
        steps={(
          [
            {
              title: t('tour.step1Title'),
              description: song
                ? t('tour.step1Desc', { itemIndex: songNumber, itemName: song })
                : t('tour.step1DescGeneric'),
              target: beside(refs.programList),
              placement: 'leftTop',
            },
            { ...step(2), target: beside(refs.editorPanel), placement: 'rightTop' },
            { ...step(3), target: beside(refs.sidePanel), placement: 'rightTop' },
            { ...step(4), target: beside(refs.previewCard), placement: 'leftTop' },
            { ...step(5), target: beside(refs.projectorButton ?? refs.previewCard), placement: 'bottom' },
            { ...step(6), target: beside(refs.programList), placement: 'leftTop' },
            { title: t('tour.step7Title'), description: <Summary /> },
          ] satisfies TourProps['steps']
        ).map((part) => ({ ...part, nextButtonProps: NEXT_BUTTON }))}
        onChange={move}
        onClose={end}
        onFinish={end}
      />
    </ConfigProvider>
  )
}

function Summary() {
  const { t } = useTranslation('onboarding', { keyPrefix: 'tour' })
  const more = [
    ['📕', t('moreSermon')],
    ['🎨', t('moreStyle')],
    ['📱', t('moreSync')],
    ['🤖', t('moreAI')],
  ]
  return (
    <>
      <p>{t('step7Desc')}</p>
      <ul className={styles.done}>
        {([1, 2, 3, 4] as const).map((number) => (
          <li key={number}>
            <CheckOutlined aria-hidden /> {t(`step7Done${number}`)}
          </li>
        ))}
      </ul>
      <p className={styles.more}>
        <RocketOutlined aria-hidden /> {t('moreFeatures')}
        <br />
        {more.map((words) => words.join(' ')).join(' · ')}
      </p>
    </>
  )
}
