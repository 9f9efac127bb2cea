import { chromium, type Page } from 'playwright-core'
import { findChromium } from '../../shell/browser/find'
import { waiting } from './selvane'

interface Account {
  readonly code: string
  readonly email: string
  readonly name: string
  /** where the platform isn't this computer's own */
  readonly password?: string
}

/** What a person does in the web page that the program opens for signing in. Answers how to close that browser. */
export async function approveInBrowser(address: string, account: Account): Promise<() => Promise<void>> {
  const browser = await chromium.launch({ executablePath: findChromium() })
  const page = await browser.newPage({ locale: 'zh-CN' })
  page.setDefaultTimeout(waiting.longestMs)
  await page.goto(address)
  await fill(page, account)
  await page.getByRole('button', { name: '授权登录' }).click()
  await page.getByRole('status').getByText('登录成功！').waitFor()
  return () => browser.close()
}

async function fill(page: Page, { code, email, name, password }: Account): Promise<void> {
  await page.getByLabel('授权码').fill('')
  await page.getByLabel('授权码').pressSequentially(code)
  await page.getByLabel('邮箱').fill(email)
  await page.getByLabel('姓名').fill(name)
  if (password) await page.getByLabel('密码').fill(password)
}
