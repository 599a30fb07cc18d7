import type { ServiceConnection, ServiceFields } from '@bridge/server'

export type ServiceType = ServiceConnection['apiType']

/** External services that the server uses for the company, with the fields of their connections. */
export const SERVICES: Record<
  ServiceType,
  { name: string; about: string; id: keyof ServiceFields; fields: readonly (keyof ServiceFields)[] }
> = {
  popbill: {
    name: '팝빌',
    about: '전자세금계산서, 현금영수증, 문자, 카카오톡',
    id: 'popbillCorpNum',
    fields: ['popbillCorpNum'],
  },
  barobill: {
    name: '바로빌',
    about: '통장내역조회, 계좌조회',
    id: 'barobillID',
    fields: [
      ...(['barobillCorpNum', 'barobillCorpName', 'barobillCEOName', 'barobillBizType'] as const),
      ...(['barobillBizClass', 'barobillAddr1', 'barobillMemberName', 'barobillID'] as const),
      ...(['barobillPWD', 'barobillTEL', 'barobillEmail'] as const),
    ],
  },
  thebill: { name: '더빌', about: 'CMS 자동이체', id: 'thebillId', fields: ['thebillId', 'thebillApiKey'] },
}
export const SERVICE_TYPES = Object.keys(SERVICES) as ServiceType[]

const NAMES = SERVICE_TYPES.flatMap((type) => SERVICES[type].fields)

/** Form fields with the stored values of this service. Fields of other services are empty. */
export const fieldsOf = (type: ServiceType | '', stored?: Partial<ServiceFields>): ServiceFields =>
  Object.fromEntries(
    NAMES.map((name) => [name, type && SERVICES[type].fields.includes(name) ? (stored?.[name] ?? '') : '']),
  ) as unknown as ServiceFields

/** Labels for the dialog about conflicts. */
export const LABELS: Partial<Record<keyof ServiceFields, string>> = {
  popbillCorpNum: '팝빌 회원 ID',
  thebillId: '더빌 ID',
  thebillApiKey: '더빌 API Key',
  barobillCorpNum: '사업자번호',
  barobillCorpName: '회사명',
  barobillCEOName: '대표자명',
  barobillBizType: '업태',
  barobillBizClass: '업종',
  barobillAddr1: '주소',
  barobillMemberName: '계정정보 이름',
  barobillID: '계정정보 아이디',
  barobillTEL: '전화번호',
  barobillEmail: '이메일',
}

const REQUIRED: Partial<Record<keyof ServiceFields, string>> = {
  popbillCorpNum: '사업자번호를 입력해주세요',
  thebillId: '더빌 ID를 입력해주세요',
  thebillApiKey: '더빌 API Key를 입력해주세요',
  barobillCorpNum: '사업자번호를 입력해주세요',
  barobillCorpName: '회사명을 입력해주세요',
  barobillCEOName: '대표자명을 입력해주세요',
  barobillMemberName: '계정정보 이름을 입력해주세요',
  barobillID: '아이디를 입력해주세요',
  barobillPWD: '비밀번호를 입력해주세요',
}

/** Errors for missing fields. An empty password is valid if one is stored, and keeps it. */
export function errorsOf(
  type: ServiceType | '',
  fields: ServiceFields,
  isStored: boolean,
): Partial<Record<keyof ServiceFields, string>> {
  const asked = type ? SERVICES[type].fields : []
  return Object.fromEntries(
    asked
      .filter((name) => !fields[name].trim() && !(isStored && name === 'barobillPWD'))
      .map((name) => [name, REQUIRED[name]]),
  )
}

/** Banks whose transactions can be collected. */
export const BANKS: Record<string, string> = {
  KB: '국민은행',
  SHINHAN: '신한은행',
  NH: '농협은행',
  HANA: '하나은행',
  SC: '제일은행',
  WOORI: '우리은행',
  IBK: '기업은행',
  KDB: '산업은행',
  KFCC: '새마을금고',
  CITI: '씨티은행',
  SUHYUP: '수협은행',
  EPOST: '우체국',
  KJBANK: '광주은행',
  JBBANK: '전북은행',
  DGB: '대구은행',
  BUSANBANK: '부산은행',
  KNBANK: '경남은행',
  EJEJUBANK: '제주은행',
  KBANK: '케이뱅크',
}

/** Some banks also require the login of their quick look-up. */
export function quickLookupErrors(bank: string, webId: string, webPwd: string) {
  return {
    webId:
      ['KB', 'SHINHAN', 'KFCC', 'DGB'].includes(bank) &&
      !webId &&
      '빠른조회 아이디는 선택한 은행에서 필수입니다.',
    webPwd:
      ['SHINHAN', 'KFCC', 'DGB'].includes(bank) &&
      !webPwd &&
      '빠른조회 비밀번호는 선택한 은행에서 필수입니다.',
  }
}
