export interface DevicePageTexts {
  readonly language: string
  readonly title: string
  readonly intro: string
  readonly code: string
  readonly email: string
  readonly name: string
  readonly approve: string
  readonly note: string
  readonly approvedTitle: string
  readonly approvedText: string
  readonly openFromProgram: string
  readonly errors: {
    readonly unknownCode: string
    readonly expiredCode: string
    readonly email: string
    readonly name: string
  }
}

const chinese: DevicePageTexts = {
  language: 'zh-CN',
  title: '登录 Selvane',
  intro: '请确认授权码与 Selvane 中显示的一致',
  code: '授权码',
  email: '邮箱',
  name: '姓名',
  approve: '授权登录',
  note: '账号和文件都保存在这台电脑上，无需密码',
  approvedTitle: '登录成功！',
  approvedText: '可以关闭此页面，回到 Selvane 了',
  openFromProgram: '请在 Selvane 的登录窗口中打开此页面',
  errors: {
    unknownCode: '没有这个授权码，请对照 Selvane 中显示的再输入一次',
    expiredCode: '授权码已过期。请在 Selvane 中重新登录，获取新的授权码',
    email: '请输入完整的邮箱地址',
    name: '请输入姓名',
  },
}

const english: DevicePageTexts = {
  language: 'en',
  title: 'Sign in to Selvane',
  intro: 'Check that this is the code Selvane shows',
  code: 'Code',
  email: 'E-mail',
  name: 'Your name',
  approve: 'Sign in',
  note: 'Your account and files stay on this computer. No password needed.',
  approvedTitle: 'You are signed in',
  approvedText: 'You can close this page and go back to Selvane',
  openFromProgram: 'Open this page from the sign-in window of Selvane',
  errors: {
    unknownCode: 'There is no such code. Compare it with the one Selvane shows',
    expiredCode: 'This code has expired. Sign in again in Selvane to get a new one',
    email: 'Enter a complete e-mail address',
    name: 'Enter your name',
  },
}

export const devicePageTexts = { chinese, english }
