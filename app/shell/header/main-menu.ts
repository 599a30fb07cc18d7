import { HEAD_OFFICE_COMPANY_KEY } from '@/core/session/global-state'
import { hasSectionPage } from '../ui/section-menus'

interface MainMenuEntry {
  label: string
  path: string
  notForManufacturers?: boolean
  /** Keys of the only companies that see it. */
  companies?: readonly number[]
}

const MAIN_MENU: readonly MainMenuEntry[] = [
  { label: '고객 응대', path: '/intake', notForManufacturers: true },
  { label: '청구 관리', path: '/claim', notForManufacturers: true },
  { label: '주문 관리', path: '/order' },
  { label: '재고 관리', path: '/productlist' },
  { label: '대여 관리', path: '/rental' },
  { label: '결제 관리', path: '/payment', notForManufacturers: true },
  {
    label: '가상계좌',
    path: '/account',
    notForManufacturers: true,
    companies: [HEAD_OFFICE_COMPANY_KEY, 43],
  },
  { label: '의료기 관리', path: '/manage/company' },
  { label: '공지사항', path: '/announcement' },
]

interface User {
  role?: string
  company_key?: unknown
  company_features?: readonly string[]
}

export function visibleEntries(user: User): MainMenuEntry[] {
  return MAIN_MENU.filter(
    ({ notForManufacturers, companies }) =>
      !(notForManufacturers && user.role === 'manufacturer') &&
      (!companies || companies.includes(Number(user.company_key))),
  )
}

/** Whether the menus give this user access to a path. Paths outside the menus are open to all. */
export function hasPage(path: string, user: User): boolean {
  const entry = MAIN_MENU.find((one) => `${path}/`.startsWith(`${one.path}/`))
  return (!entry || visibleEntries(user).includes(entry)) && hasSectionPage(path, user)
}
