/*
 * Lets the user choose what to import from the insurer and starts it. Both entry points first
 * check that a run can start, then show the options; an answer that fits no option starts nothing.
 * Importing a period or the open claims also needs the certificate and a form for the dates, and
 * ends in migrate. Fetching products takes another way: a crawling step for oxygen, a separate
 * screen for diabetes.
 */
import { $dialog, openScreen } from '@/core'
import { daysOfMonth, twoDigits, type MigrationPeriodChoice } from './period'
import PeriodForm from './PeriodForm.vue'
import { runOxygenCrawlingStep } from './products'
import ProgressMonthForm from './ProgressMonthForm.vue'
import { migrate } from './run'
import { hasCertificate, mayAskInsurer, runOnSite } from './site'
import { DIABETES, OXYGEN, OXYGEN_PROGRESS, OXYGEN_PROGRESS_STATUSES, type Source } from './sources'

/**
 * Spread into both dialogs. The preset must stay the value of an option in each of them.
 */
const choose = { ok: '선택', cancel: '취소', preset: 'migrate' } as const

/**
 * The certificate is checked before the form opens, so nobody chooses dates in vain. A cancelled
 * form starts nothing.
 */
async function migratePeriod(source: Source): Promise<void> {
  if (!(await hasCertificate())) return
  const choice = await $dialog.form<MigrationPeriodChoice>(
    PeriodForm,
    {},
    { title: '날짜 범위 선택', ok: '확인' },
  )
  if (choice) await migrate(source, choice)
}

/** Imports open claims with the status "청구등록", so that staff can continue them here. */
async function runOxygenProgressMigration(): Promise<void> {
  if (!(await hasCertificate())) return
  const title = '진행중 청구 이관 - 년/월 선택'
  const chosen = await $dialog.form<{ year: number; month: number }>(
    ProgressMonthForm,
    {},
    { title, ok: '조회', width: '520px' },
  )
  if (!chosen) return
  const { year, month } = chosen
  // This is a finished plan without a mode, so migrate uses its name, text and fields unchanged.
  // The statuses are copied because the constant is a readonly tuple.
  await migrate(OXYGEN_PROGRESS, {
    ...daysOfMonth(year, month),
    name: `${Date.now()}-${year}-${twoDigits(month)}`,
    text: `${year}년 ${month}월 데이터 이관을 시작합니다.`,
    fields: { allowedStatuses: [...OXYGEN_PROGRESS_STATUSES], saveStatus: '청구등록' },
  })
}

export async function downloadOxygenTemplate(): Promise<void> {
  if (!(await mayAskInsurer(OXYGEN.name))) return
  const way = await $dialog.choose({
    title: OXYGEN.name,
    text: '공단에 등록된 산소발생기 정보를 이관합니다.\n이관 전에 산소발생기 제품 가져오기를 진행해주세요.',
    options: [
      {
        value: 'migrate',
        label: '이관 진행',
        text: '공단 산소 청구내역\n정보 이관',
        icon: 'migration',
        about:
          '<b>과거 날짜부터 순서대로</b> 이관해주세요.<br>대여자 판정은 순서와 무관하지만(사용기간 종료일이 가장 뒤인 수진자 기준), <b>자동 회수는 순서를 탑니다</b>.',
      },
      {
        value: 'fetch',
        label: '제품 가져오기',
        text: '공단에 등록된\n산소발생기 제품 수집',
        icon: 'cylinder',
        about:
          '공단 목록을 가져와 <b>산소발생기와 재고 품목을 함께</b> 등록합니다.<br>이미 등록된 관리번호는 건너뛰므로 여러 번 실행해도 안전합니다.',
      },
      {
        value: 'progress',
        label: '진행중 청구 이관',
        text: '지사입력·지급의뢰·반려\n(재신청완료)·재신청(승인대기)',
        icon: 'schedule',
        about:
          '아직 지급되지 않은 청구만 가져와 <b>청구등록</b> 상태로 만듭니다 — 바로 청구 자동화 대상이 됩니다.<br>이 경로도 자동 회수가 걸리니 여러 달을 돌릴 때는 <b>과거 달부터</b> 진행해주세요.',
      },
    ],
    ...choose,
  })
  // The product step does not go through migrate, which would reserve the site, so it is wrapped
  // in runOnSite here. The other two ways must not be wrapped again.
  if (way === 'fetch') await runOnSite(OXYGEN.name, runOxygenCrawlingStep)
  if (way === 'progress') await runOxygenProgressMigration()
  if (way === 'migrate') await migratePeriod(OXYGEN)
}

export async function downloadDiabetesTemplate(): Promise<void> {
  if (!(await mayAskInsurer(DIABETES.name))) return
  const about =
    '⚠ 청구내역 정보 이관은 <b>반드시 과거 날짜부터 순서대로</b> 진행해주세요.<br>최신 청구가 마지막에 반영되어야 대여 상태가 올바르게 표시됩니다.'
  const way = await $dialog.choose({
    title: DIABETES.name,
    text: '공단에 등록된 당뇨 청구내역을 이관합니다.\n이관 전에 당뇨병소모성재료 제품 가져오기를 진행해주세요.',
    options: [
      {
        value: 'migrate',
        label: '이관 진행',
        text: '공단 당뇨 청구내역\n정보 이관',
        icon: 'migration',
        about,
      },
      {
        value: 'fetch',
        label: '제품 가져오기',
        text: '공단에 등록된\n당뇨병소모성재료 수집',
        icon: 'diabetes',
        about,
      },
    ],
    ...choose,
  })
  if (way === 'fetch') await openScreen('diabetes-register')
  if (way === 'migrate') await migratePeriod(DIABETES)
}
