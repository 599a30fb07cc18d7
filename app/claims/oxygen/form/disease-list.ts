/*
 * Holds a fixed list of diseases with their codes, searches it by name or code, and decides which
 * code belongs beside a typed name. Both lookups compare through `searchText`, so blanks do not
 * matter.
 */
import { searchText } from '@/core/text/text'
/** Diseases for which oxygen is prescribed. */
const LIST = `
C32101 후두면의 피열후두개주름의 악성 신생물
I25201 치유된 심근경색증
I25900 상세불명의 만성 허혈심장병
I5008 기타 및 상세불명의 울혈성 심부전
I50900 상세불명의 심부전
J4200 상세불명의 만성 기관지염
J441900 급성 악화를 동반한 상세불명의 만성 폐쇄성 폐질환, 상세불명
J15900 상세불명의 세균성 폐렴
I25102 관상동맥 죽상경화증
I501901 심장병 NOS 또는 심부전의 기재가 있는 심장성 천식
J448900 기타 명시된 만성 폐쇄성 폐질환, 상세불명
J15800 기타 세균성 폐렴
G122100 산발형 근위축측삭경화증
I50901 심장성, 심장 또는 심근부전 NOS
J449902 만성 폐쇄성 폐질환 NOS, 상세불명
J45900 상세불명의 천식
I25200 오래된 심근경색증
G12800 기타 척수성 근위축 및 관련 증후군
I50103 심장성 천식
J448100 기타 명시된 만성 폐쇄성 폐질환, 중등도
I31300 심장막의 기타 명시된 질환
J86900 공이 없는 농흉
B1009 결핵의 후유증
C3499 상세불명의 기관지 또는 폐의 악성 신생물, 상세불명 쪽
I25000 죽상경화성 심혈관질환으로 기술된 것
I26901 폐색전증 NOS
J18900 상세불명의 폐렴
I500800 기타 및 상세불명의 울혈성 심부전
I60400 뇌기저동맥에서 기원한 거미막하출혈
J4201 만성 기관지염 NOS
J45901 천식성 기관지염 NOS
B96100 다른 장에서 분류된 질환의 원인으로서의 폐렴막대균
C3431 하엽, 기관지 또는 폐의 악성 신생물, 왼쪽
I25104 관상동맥 경화증
I31300 심낭삼출액(비염증성)
I25500 허혈심근병증
B009 결핵의 후유증
I50102 심장병 NOS 또는 심부전의 기재가 있는 폐부종
R06001 좌위호흡
J449900 상세불명의 만성 폐쇄성 폐질환, 상세불명
J20900 상세불명의 급성 기관지염`

/**
 * Only the first blank separates code and name, since names contain blanks too. `trim` removes the
 * line break at the start, which would otherwise add an empty disease.
 */
const DISEASES = LIST.trim()
  .split('\n')
  .map((line) => ({ code: line.slice(0, line.indexOf(' ')), name: line.slice(line.indexOf(' ') + 1) }))

/** Staff write names with other blanks than the list. */
export const searchDiseases = (by: 'name' | 'code', typed: string) =>
  DISEASES.filter((disease) => searchText(disease[by]).includes(searchText(typed)))

/**
 * Compares whole names, unlike the search above. The result is a list because a name can have two
 * codes: '결핵의 후유증' has B1009 and B009.
 */
const codesOf = (typed: string) =>
  DISEASES.filter(({ name }) => searchText(name) === searchText(typed)).map(({ code }) => code)

/** The code beside a newly typed name. A code that the list gives to the old name does not stay. */
export function codeAfterTyping(
  { diseaseName, diseaseCode }: { diseaseName: string; diseaseCode: string },
  typed: string,
): string {
  const codes = codesOf(typed)
  // From '상세불명의 심부전' with I50900 to '만성폐', the code belongs to the old name only and goes. J449 is
  // not listed for the old name, so it stays as entered.
  const isKept = codes.includes(diseaseCode) || !codesOf(diseaseName).includes(diseaseCode)
  if (diseaseCode && isKept) return diseaseCode
  // With no match or several, the code is left empty rather than chosen arbitrarily.
  return codes.length === 1 ? codes[0] : ''
}
