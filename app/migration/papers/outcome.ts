/*
 * Builds the preview of a finished matching run from the server's result. The tiles take their
 * counts from the result itself, while the two groups split its details by status.
 */
import type { MigrationMatchResult } from '@bridge/server'
import { tones } from '@/shell/theme/tones'
import type { CardType } from '../cards'
import { textColumns, type Preview, type PreviewColumn } from '../preview/groups'
import { badge } from './preview'

/** The stored numbers, and why the others were not stored. */
export function outcomeOf(type: CardType, result: MigrationMatchResult): Preview {
  const { matched, skipped, notFound, details = [] } = result
  // The same column holds the means of issue for cash receipts, so only its heading changes with
  // the type.
  const number = type === 'cashReceipt' ? '발급수단(주민등록번호)' : '주민등록번호'
  const columns: PreviewColumn[] = [
    ...textColumns({ name: ['성명', '90px'], registrationNumber: [number, '170px'] }),
    badge('claimStatus', '청구 상태', tones.formStage),
    badge('category', '구분', tones.matchCategory),
    ...textColumns({ reason: '내용' }),
  ]
  // Without details both groups are empty, yet the tiles still show the counts. Whatever status is
  // not 'matched' falls into the second group.
  return {
    tiles: [
      { label: '매칭 저장', count: matched, tone: 'green' },
      { label: '스킵(기등록)', count: skipped, tone: 'amber' },
      { label: '미발견', count: notFound, tone: 'red' },
    ],
    groups: [
      {
        label: '매칭 저장',
        tone: 'green',
        rows: details.filter(({ status }) => status === 'matched'),
        columns,
      },
      {
        label: '저장 안 됨',
        tone: 'amber',
        rows: details.filter(({ status }) => status !== 'matched'),
        columns,
      },
    ],
  }
}
