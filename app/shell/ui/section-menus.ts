import { HEAD_OFFICE_COMPANY_KEY } from '@/core/session/global-state'
import type { IconName } from './icons'

export interface SectionMenu {
  /** Path segment under the section's base path; empty for the base path itself. */
  page: string
  label: string
  icon: IconName
  /** Shown to companies that have this feature. */
  feature?: string
  /** Shown to the head office only. */
  partnerOnly?: boolean
}

export const SECTION_MENUS = {
  claim: {
    basePath: '/claim',
    menus: [
      { page: '', label: '산소 대시보드', icon: 'cylinder' },
      { page: 'group', label: '그룹 관리', icon: 'folder' },
      { page: 'dashboard', label: '산소 일정 관리', icon: 'dashboard' },
      { page: 'diabetes', label: '당뇨 대시보드', icon: 'diabetes', feature: 'diabetes' },
      { page: 'assistive', label: '보장구 대시보드', icon: 'wheelchair', feature: 'assistive' },
      { page: 'list', label: '청구 내역', icon: 'clipboard' },
    ],
  },
  manage: {
    basePath: '/manage',
    menus: [
      { page: 'company', label: '거래처 관리', icon: 'building' },
      { page: 'client', label: '고객 관리', icon: 'group' },
      { page: 'migration', label: '이관 관리', icon: 'migration' },
      { page: 'data', label: '통계 관리', icon: 'chart' },
      { page: 'partner', label: '물류 관리', icon: 'factory', partnerOnly: true },
      { page: 'system', label: '시스템 관리', icon: 'settings' },
    ],
  },
} as const satisfies Record<string, { basePath: string; menus: readonly SectionMenu[] }>

export type Section = keyof typeof SECTION_MENUS

interface Company {
  company_key?: unknown
  company_features?: readonly string[]
}

export function visibleMenus(section: Section, company: Company): SectionMenu[] {
  const features = company.company_features ?? []
  const menus: readonly SectionMenu[] = SECTION_MENUS[section].menus
  return menus.filter(
    (menu) =>
      (!menu.feature || features.includes(menu.feature)) &&
      (!menu.partnerOnly || Number(company.company_key) === HEAD_OFFICE_COMPANY_KEY),
  )
}

/** The `page` of the menu entry that a path belongs to; null outside the section. */
export function currentMenu(section: Section, path: string): string | null {
  const { basePath } = SECTION_MENUS[section]
  const plain = path.replace(/\/+$/, '')
  if (plain === basePath) return ''
  return plain.startsWith(`${basePath}/`) ? plain.slice(basePath.length + 1).split('/')[0] : null
}

/** Whether a company may see a path. Paths outside the menus are open to all. */
export const hasSectionPage = (path: string, company: Company): boolean =>
  (Object.keys(SECTION_MENUS) as Section[]).every((section) => {
    const isThis = ({ page }: SectionMenu) => page === currentMenu(section, path)
    return !SECTION_MENUS[section].menus.some(isThis) || visibleMenus(section, company).some(isThis)
  })
