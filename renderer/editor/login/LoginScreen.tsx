import { CopyOutlined } from '@ant-design/icons'
import { App, Button, Result, Spin } from 'antd'
import { useEffect } from 'react'
import { canFriendsCome } from '../../settings/account/invitations'
import { useSettingsStore } from '../../settings/store/settings'
import mark from '../../ui/mark.png'
import styles from './login.module.css'
import { useDeviceSignIn } from './use-device-sign-in'

/** Signs in through the browser: the code shown here is typed there. */
export function LoginScreen() {
  const { message } = App.useApp()
  const signIn = useDeviceSignIn()
  // The log-out button stands in the settings, and whoever signs in next wants the editor.
  useEffect(() => useSettingsStore.getState().setSettingsOpen(false), [])

  if (signIn.phase === 'success') {
    return (
      <div className={`${styles.screen} qz-lamplight`}>
        <Result status="success" title="登录成功！" subTitle="正在进入 Selvane..." />
      </div>
    )
  }

  const copyCode = async () => {
    await navigator.clipboard.writeText(signIn.userCode)
    message.success('已复制授权码')
  }

  return (
    <div className={`${styles.screen} qz-lamplight`}>
      <main className={styles.card}>
        <img className={styles.mark} src={mark} alt="" />
        <h1 className={styles.name}>
          <span>Sel</span>
          <span>vane</span>
        </h1>
        <p className={styles.purpose}>登录以使用云端空间和团队协作</p>

        {signIn.phase === 'idle' && (
          <Button type="primary" size="large" block onClick={signIn.start}>
            登录
          </Button>
        )}
        {signIn.phase === 'waiting' && (
          <div className={styles.waiting}>
            <p>请在浏览器中登录并输入以下授权码：</p>
            <output className={styles.code}>{signIn.userCode}</output>
            <Button
              size="small"
              icon={<CopyOutlined aria-hidden />}
              disabled={!signIn.userCode}
              onClick={copyCode}
            >
              复制授权码
            </Button>
            <div className={styles.progress}>
              <Spin size="small" />
              <span>等待浏览器授权...</span>
            </div>
            <Button type="link" disabled={!signIn.verificationUrl} onClick={signIn.openPage}>
              重新打开浏览器页面
            </Button>
            {signIn.typedAddress && (
              <p className={styles.typed}>
                如果没有打开浏览器，请自己打开一个，并输入这个地址：
                <span className={styles.address}>{signIn.typedAddress}</span>
              </p>
            )}
          </div>
        )}
        {signIn.phase === 'error' && (
          <div className={styles.error}>
            <p role="alert">{signIn.error}</p>
            <Button onClick={signIn.reset}>重试</Button>
          </div>
        )}

        {canFriendsCome() && <p className={styles.invitation}>没有账号？请联系团队管理员获取邀请码</p>}
      </main>
    </div>
  )
}
