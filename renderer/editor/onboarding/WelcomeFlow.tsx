/*
 * Walks a newcomer through three steps: choosing a scene, a word about displays, and the offer of
 * a tour. The choice is written to the settings at once, but the matching running order is laid
 * out only on leaving the second step, when the scene can no longer change. The last step reports
 * through onFinish whether the tour is wanted; closing the dialog is then up to the parent, which
 * owns the open flag.
 */
import {
  CheckCircleFilled,
  CheckCircleOutlined,
  DesktopOutlined,
  RocketOutlined,
  ScheduleOutlined,
} from '@ant-design/icons'
import { Button, Modal, Steps } from 'antd'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useSettingsStore } from '../../settings/store/settings'
import mark from '../../ui/mark.png'
import { getProgramTemplates, type ProgramTemplate } from '../running-order/program-templates'
import { layOutFirstProgram } from './guidance'
import { trackEvent } from './usage-events'
import styles from './WelcomeFlow.module.css'

/**
 * The keys are the list of scenes: the Scene type and the buttons both come from them, in this
 * order. A new scene also needs a text under scenes and, if it brings a running order, an entry in
 * SCENE_TEMPLATE_MAP.
 */
const SCENE_ICONS = {
  sundayWorship: '⛪',
  prayerMeeting: '🙏',
  specialEvent: '🎄',
  communionSunday: '✝️',
  blank: '🆕',
} as const

type Scene = keyof typeof SCENE_ICONS

/** The running order that belongs to a scene. */
const SCENE_TEMPLATE_MAP: Readonly<Partial<Record<Scene, ProgramTemplate['id']>>> = {
  sundayWorship: 'sunday-worship',
  prayerMeeting: 'prayer-meeting',
  specialEvent: 'special-event',
  communionSunday: 'communion-sunday',
}

interface WelcomeFlowProps {
  readonly open: boolean
  /**
   * True when the tour is to follow, false when it is skipped. It has to set open to false, since
   * the dialog doesn't close itself.
   */
  onFinish(startTour: boolean): void
}

/** Greets whoever starts the program for the first time, and lays out a running order to begin with. */
export function WelcomeFlow({ open, onFinish }: WelcomeFlowProps) {
  // Close button, Escape and a click on the mask are all switched off, so the way out leads
  // through the last step's buttons. Because destroyOnHidden unmounts the content, a welcome
  // opened again begins at the first step with no scene.
  return (
    <Modal
      centered
      destroyOnHidden
      open={open}
      width={520}
      closable={false}
      keyboard={false}
      mask={{ closable: false }}
      footer={null}
      className={styles.dialog}
    >
      <Welcome onFinish={onFinish} />
    </Modal>
  )
}

/**
 * Holds the state of one run through the steps. It is apart from WelcomeFlow so that this state
 * goes when the modal drops its content.
 */
function Welcome({ onFinish }: Pick<WelcomeFlowProps, 'onFinish'>) {
  const { t } = useTranslation('onboarding', { keyPrefix: 'welcome' })
  const { t: tProgram } = useTranslation('program')
  // 0 is the scene, 1 the displays, 2 the end. Back is offered at 1 only and Next below 2, so it
  // stays within this range.
  const [step, setStep] = useState(0)
  const [scene, setScene] = useState<Scene>()
  // Stays empty for a blank start or when no template was found; the last step then leaves out the
  // line that names it.
  const [templateName, setTemplateName] = useState('')

  // Runs on each click, so somebody who changes their mind overwrites the setting and notes a
  // further event.
  const choose = (chosen: Scene) => {
    setScene(chosen)
    useSettingsStore.getState().setPrimaryUseCase(chosen)
    trackEvent('onboarding_welcome_scene_selected', { scene: chosen })
  }
  const goOn = () => {
    // Waits until step 1 is left, since Back can still lead to another scene. Step 2 has no Back,
    // so one run lays out at most one running order.
    if (step === 1 && scene && scene !== 'blank') {
      // For prayerMeeting the map gives 'prayer-meeting', and the template with that id is taken,
      // its texts in the current language. Without a match the program is left as it is and the
      // step still goes on.
      const template = getProgramTemplates(tProgram).find(({ id }) => id === SCENE_TEMPLATE_MAP[scene])
      if (template) layOutFirstProgram(template.items)
      setTemplateName(template?.name ?? '')
    }
    setStep(step + 1)
  }
  // The event is noted before the parent is told, as onFinish may take this component away.
  const finish = (startTour: boolean) => {
    trackEvent('onboarding_welcome_completed', { startTour })
    onFinish(startTour)
  }

  // The first step stays mounted under the later ones to keep its height, and inert keeps its
  // buttons out of reach of mouse and keyboard meanwhile. Next is disabled until a scene is
  // chosen, so the later steps can count on one; the first title shows sundayWorship until then.
  return (
    <>
      <Steps
        size="small"
        current={step}
        items={[
          { title: t(`scenes.${scene ?? 'sundayWorship'}`), icon: <ScheduleOutlined aria-hidden /> },
          { title: t('displaySetup'), icon: <DesktopOutlined aria-hidden /> },
          { title: t('ready'), icon: <CheckCircleOutlined aria-hidden /> },
        ]}
      />
      <div className={styles.steps}>
        {/* The highest step keeps its room: the button below stays where it was pressed. */}
        <div className={styles.step} inert={step !== 0} data-past={step > 0 || undefined}>
          <SceneChoice scene={scene} onChoose={choose} />
        </div>
        {step === 1 && (
          <div className={styles.step}>
            <DisplaySetup />
          </div>
        )}
        {step === 2 && (
          <div className={styles.step}>
            <CheckCircleFilled aria-hidden className={styles.done} />
            <h2>{t('ready')}</h2>
            {scene === 'blank' && <p>{t('blankTourHint')}</p>}
            {scene !== 'blank' && templateName && <p>{t('templateLoaded', { name: templateName })}</p>}
            <p>
              <RocketOutlined aria-hidden className={styles.rocket} /> {t('startTourPrompt')}
            </p>
            <Button block autoFocus size="large" type="primary" onClick={() => finish(true)}>
              {t('startTour')}
            </Button>
            <Button block size="large" onClick={() => finish(false)}>
              {t('skipTour')}
            </Button>
          </div>
        )}
      </div>
      <footer className={styles.footer}>
        {step === 1 && (
          <Button size="large" onClick={() => setStep(step - 1)}>
            {t('back')}
          </Button>
        )}
        {step < 2 && (
          <Button size="large" type="primary" disabled={!scene} onClick={goOn}>
            {t('next')}
          </Button>
        )}
      </footer>
    </>
  )
}

interface SceneChoiceProps {
  readonly scene: Scene | undefined
  onChoose(scene: Scene): void
}

/**
 * Keeps no choice of its own: the pressed button follows the scene that Welcome passes in.
 */
function SceneChoice({ scene, onChoose }: SceneChoiceProps) {
  const { t } = useTranslation('onboarding', { keyPrefix: 'welcome' })
  return (
    <>
      <img src={mark} alt="" width={64} height={64} />
      <h2>{t('title')}</h2>
      <p className={styles.dim}>{t('subtitle')}</p>
      <h3>{t('sceneQuestion')}</h3>
      <div className={styles.scenes}>
        {(Object.keys(SCENE_ICONS) as Scene[]).map((id) => (
          <button key={id} type="button" aria-pressed={id === scene} onClick={() => onChoose(id)}>
            <span aria-hidden>{SCENE_ICONS[id]}</span>
            {t(`scenes.${id}`)}
          </button>
        ))}
      </div>
      <p className={styles.dim}>{t('sceneHint')}</p>
    </>
  )
}

/**
 * Explains only. Both cards are fixed texts; no display is looked up or set up here.
 */
function DisplaySetup() {
  const { t } = useTranslation('onboarding', { keyPrefix: 'welcome' })
  return (
    <>
      <DesktopOutlined aria-hidden className={styles.picture} />
      <h2>{t('displaySetup')}</h2>
      <div className={styles.displays}>
        {(
          [
            ['💻', 'displayPrimary'],
            ['📺', 'displayProjector'],
          ] as const
        ).map(([icon, name]) => (
          <section key={name}>
            <span aria-hidden>{icon}</span>
            <b>{t(name)}</b>
            <small>{t('displayAutoAssigned')}</small>
          </section>
        ))}
      </div>
      <p className={styles.tip}>💡 {t('displayTip')}</p>
    </>
  )
}
