/**
 * Holds the wording of the approval page in Chinese and English. Both sets have this one shape, so
 * a text added here must be given in both before the code compiles. The page's routes pick a set
 * for each request and a reason out of its errors, and the view puts them into HTML. The view
 * finds a field's label by the field's id, so code, email, name, password and invitation must keep
 * the names of the form's fields. It escapes what it inserts, so write plain text without HTML.
 */
export interface DevicePageTexts {
  readonly language: string
  readonly title: string
  readonly intro: string
  readonly code: string
  readonly email: string
  readonly name: string
  readonly password: string
  readonly invitation: string
  readonly approve: string
  readonly note: string
  readonly passwordNote: string
  readonly approvedTitle: string
  readonly approvedText: string
  /**
   * Named by reason, not by field: onlyFromProgram, for example, appears at the email field and
   * tooManyGuesses at the password field.
   */
  readonly errors: {
    readonly unknownCode: string
    /**
     * A code lives 15 minutes, and its row usually stays a day longer to make this answer
     * possible. Once the row is deleted, the same code gets unknownCode.
     */
    readonly expiredCode: string
    /**
     * Used only when the page is opened with a key that doesn't fit the code. An unknown or
     * expired code overrides it, because those errors are spread later into the same object.
     */
    readonly mistypedAddress: string
    readonly email: string
    readonly name: string
    readonly shortPassword: string
    readonly wrongPassword: string
    readonly tooManyGuesses: string
    readonly onlyFromProgram: string
    readonly invitation: string
    readonly invitationOver: string
  }
}

const chinese: DevicePageTexts = {
  language: 'zh-CN',
  title: '登录 Selvane',
  intro: '请确认授权码与 Selvane 中显示的一致',
  code: '授权码',
  email: '邮箱',
  name: '姓名',
  password: '密码',
  invitation: '邀请码（仅首次登录需要）',
  approve: '授权登录',
  note: '账号和文件都保存在这台电脑上，无需密码',
  passwordNote: '首次登录时设置密码，以后凭此密码登录。Selvane 不会看到它',
  approvedTitle: '登录成功！',
  approvedText: '可以关闭此页面，回到 Selvane 了',
  errors: {
    unknownCode: '没有这个授权码，请对照 Selvane 中显示的再输入一次',
    expiredCode: '授权码已过期。请在 Selvane 中重新登录，获取新的授权码',
    mistypedAddress: '输入的地址与 Selvane 中显示的不完全一样，请对照后再输入一次',
    email: '请输入完整的邮箱地址',
    name: '请输入姓名',
    shortPassword: '请设置至少 8 个字符的密码',
    wrongPassword: '密码不正确。忘记密码时，请联系管理员重设',
    tooManyGuesses: '尝试次数过多，请稍后再试',
    onlyFromProgram: '此账号没有密码。请用 Selvane 登录时打开的页面，或输入那里显示的完整地址',
    invitation: '此邮箱还没有账号。请输入团队管理员给您的邀请码，或检查邮箱是否正确',
    invitationOver: '邀请码无效或已过期，请联系团队管理员获取新的邀请码',
  },
}

const english: DevicePageTexts = {
  language: 'en',
  title: 'Sign in to Selvane',
  intro: 'Check that this is the code Selvane shows',
  code: 'Code',
  email: 'E-mail',
  name: 'Your name',
  password: 'Password',
  invitation: 'Invitation code (only for your first sign-in)',
  approve: 'Sign in',
  note: 'Your account and files stay on this computer. No password needed.',
  passwordNote: 'The first time, choose a password. From then on it signs you in. Selvane never sees it.',
  approvedTitle: 'You are signed in',
  approvedText: 'You can close this page and go back to Selvane',
  errors: {
    unknownCode: 'There is no such code. Compare it with the one Selvane shows',
    expiredCode: 'This code has expired. Sign in again in Selvane to get a new one',
    mistypedAddress: 'The address is not quite the one Selvane shows. Compare the two, and type it again',
    email: 'Enter a complete e-mail address',
    name: 'Enter your name',
    shortPassword: 'Choose a password of at least 8 characters',
    wrongPassword:
      'This is not the password. If you have forgotten it, ask whoever runs the server for a new one',
    tooManyGuesses: 'Too many attempts. Try again later',
    onlyFromProgram:
      'This account has no password. Use the page that Selvane opens when you sign in, or type the whole address it shows',
    invitation:
      'There is no account with this address yet. Enter the invitation code that your team’s admin gave you, or check the address',
    invitationOver: 'This invitation code is not valid or has expired. Ask your team’s admin for a new one',
  },
}

export const devicePageTexts = { chinese, english }
