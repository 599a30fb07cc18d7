/*
 * Fills the lists that belong to no single company, writing them through the operator's scope. The
 * institution types come first, then each town gets its insurer's offices and some institutions,
 * and colours and announcements follow. Nothing is random: names, addresses and numbers are put
 * together from the tables by position, so reordering a table also changes the values made from
 * it.
 */
import { dayText, inThePast, OPERATOR, type Scope } from '../engine'
import { dayAfter } from './days'

const institutionTypes: [string, string][] = [
  ['01', '노인요양시설'],
  ['02', '노인요양공동생활가정'],
  ['03', '방문요양'],
  ['04', '방문목욕'],
  ['05', '방문간호'],
  ['06', '주야간보호'],
  ['07', '단기보호'],
  ['08', '복지용구'],
  ['09', '장기요양기관'],
  ['10', '병원'],
  ['11', '보건소'],
  ['12', '건설현장'],
  ['13', '기타'],
]

/** Regional offices of the insurer, their towns, and the area codes. */
const towns: [area: string, town: string, code: string][] = [
  ['서울강원지역본부', '서울특별시 강서구', '020'],
  ['서울강원지역본부', '강원특별자치도 춘천시', '033'],
  ['인천경기지역본부', '경기도 수원시 팔달구', '031'],
  ['인천경기지역본부', '인천광역시 남동구', '032'],
  ['대전세종충청지역본부', '대전광역시 서구', '042'],
  ['대전세종충청지역본부', '충청남도 천안시 서북구', '041'],
  ['대구경북지역본부', '대구광역시 수성구', '053'],
  ['대구경북지역본부', '경상북도 안동시', '054'],
  ['부산울산경남지역본부', '부산광역시 해운대구', '051'],
  ['부산울산경남지역본부', '경상남도 진주시', '055'],
  ['광주전라제주지역본부', '광주광역시 북구', '062'],
  ['광주전라제주지역본부', '제주특별자치도 제주시', '064'],
]
const branches = ['한빛지사', '가온지사', '새들지사']
const houses: [type: string, name: string][] = [
  ['01', '가온노인요양원'],
  ['03', '푸른숲방문요양센터'],
  ['06', '푸른숲주간보호센터'],
  ['08', '든든복지용구'],
  ['10', '새솔호흡기내과의원'],
]

const colors = ['블랙', '화이트', '그레이', '블루', '레드', '베이지']

/** Announcements of the operator: days ago, type, title, text. The login screen shows the last one. */
const announcements: [days: number, type: string, title: string, content: string][] = [
  [
    171,
    'notice',
    '산소 청구 자동화 사용 안내',
    '청구 화면에서 환자를 고른 뒤 [자동화 시작]을 누르면 공단 화면이 열립니다.\n인증서 이름과 비밀번호는 시스템 관리에서 등록합니다.',
  ],
  [
    96,
    'update',
    'v0.9.0 업데이트 안내',
    '[신규] 여러 주문서를 한 번에 입력할 수 있습니다.\n[개선] 주문 목록이 더 빨리 열립니다.\n[수정] 휴대용 청구차수가 24차 다음에 1차로 돌아갑니다.',
  ],
  [
    61,
    'event',
    '추천 업소 이벤트',
    '새로 가입하는 업소를 소개해 주시면 두 곳 모두 한 달 이용료를 받지 않습니다.',
  ],
  [
    33,
    'emergency',
    '공단 요양비 화면 장애 안내',
    '공단 요양기관정보마당 접속이 원활하지 않습니다.\n복구되면 다시 알려드리겠습니다.',
  ],
  [
    12,
    'update',
    'v1.0.0 업데이트 안내',
    '[신규] 가상계좌로 결제를 받을 수 있습니다.\n[신규] 보조기기 급여비 청구서를 바로 출력합니다.\n[개선] 서류를 끌어다 놓아 등록합니다.',
  ],
  [
    5,
    'inspection',
    '정기 서버 점검 안내',
    '이번 주 토요일 23시부터 1시간 동안 서버를 점검합니다.\n점검 중에는 접속할 수 없습니다.',
  ],
  [
    0,
    'info',
    '시연용 서버입니다',
    '이 서버의 회사, 고객, 번호는 모두 지어낸 것입니다.\n문자, 팩스, 세금계산서는 실제로 보내지 않습니다.',
  ],
]

/** Adds the lists that all companies share: institutions and their types, insurer's offices, colours, announcements. */
export function addSharedLists(as: (company: number) => Scope, amount: 'few' | 'all'): void {
  // Infinity works for both slices below: slice(0, Infinity) and slice(-Infinity) take the whole
  // list, while 1 gives the first town and the last announcement.
  const few = amount === 'few' ? 1 : Infinity
  const today = dayText()
  const { allRecords, files } = as(OPERATOR)
  for (const [type_code, type_name] of institutionTypes) {
    allRecords.add('institution_types', { type_code, type_name, companykey: OPERATOR })
  }
  towns.slice(0, few).forEach(([area, town, code], index) => {
    // The number of offices goes 1, 2, 3 and starts again, so the 12 towns get 24 in all.
    for (const [number, name] of branches.slice(0, 1 + (index % 3)).entries()) {
      const [address, fax] = [
        `${town} ${name.slice(0, 2)}로 ${90 + number}`,
        `${code}00009${index}${number}`.padEnd(10, '0'),
      ]
      // The third town with its first branch gives the name 팔달한빛지사 and the address 경기도 수원시 팔달구 한빛로
      // 90.
      allRecords.add('insurer_branches', {
        area,
        name: `${town.split(' ').at(-1)!.slice(0, 2)}${name}`,
        address,
        fax,
      })
    }
    for (const [number, [company_type, company_name]] of houses.entries()) {
      // The first town gets all five houses, so that even the short version has each of them.
      // Later towns take a house only if its index and the town's add up to a multiple of three:
      // town 1 gets house 2, and town 2 gets houses 1 and 4.
      if (index && (index + number) % 3) continue
      // The last three digits stay unique as long as houses has at most ten entries: town 2 and
      // house 1 give 30300021.
      allRecords.add('institutions', {
        company_id: `3${company_type}00${String(index * 10 + number).padStart(3, '0')}`,
        company_type,
        company_name,
        address: `${town} 푸른숲길 ${number + 8}`,
        tel: `${code}0000${index}1${number}`,
        companykey: OPERATOR,
      })
    }
  })
  allRecords.add('institution_refreshes', { type: '00' })
  for (const name of colors) allRecords.add('colors', { name })
  for (const [days, type, title, content] of announcements.slice(-few)) {
    inThePast(`${dayAfter(today, -days)} 00:05:00`, () => {
      const pinned = type === 'inspection' ? 1 : 0
      const { id } = allRecords.add('announcements', { type, title, content, pinned, writer: '운영팀' })
      if (type !== 'notice') return
      // The file needs the announcement's id as its owner, so the row is added first and then
      // changed to point to the stored file.
      const sketch = { paper: 'guide', facts: { title, content } }
      const { key, name } = files.store(
        { name: '사용 안내.pdf', sketch },
        { kind: 'announcement', owner: id },
      )
      allRecords.change('announcements', id, { file_url: key, file_name: name })
    })
  }
}
