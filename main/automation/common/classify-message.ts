/*
 * Classifies the portal's messages, whose wording differs between screens. To correct a wrong result, change these
 * lists and add a line to the test. Unknown messages are `unclear`.
 */

/** What the message responds to: entering a value, saving the claim or sending it to the insurer. */
export type PortalAction = 'enter' | 'save' | 'send'
/** `trouble`: the action failed, but may have been carried out in part or completely. */
type MessageKind = 'confirmed' | 'refused' | 'trouble' | 'unclear'

/** Phrases without information about the result: "no errors", what is no longer possible, and what may happen later. */
const IRRELEVANT = [
  /(이상|오류|문제|누락|중복|미비)[^.!?\n]{0,12}없(습니다|음|으며|고|이)/g,
  /(재전송|재청구|재접수|수정|변경|삭제|취소|추가)[^.!?\n]{0,12}(불가|(할|하실|될) 수 없|되지 않)[^.!?\n]*/g,
  /[^.!?\n]*((거부|거절|반려|취소|제한|지연|보류)[^.!?\n]{0,4}(될|할|있을) 수 있|(오류|문제)[가이 ]*(있|발생)[^.!?\n]{0,4}(경우|시 ))[^.!?\n]*/g,
]
/** Additions to a successful save: the claim must still be sent, or nothing has changed. */
const STILL_TO_SEND = /[^.!?\n]*(전송|접수|제출)(하|되)지 ?않(으면|았)[^.!?\n]*/g
const UNCHANGED = /변경(된|한) ?(내용|내역|사항|자료)[이가은 ]*없습니다/
const TROUBLE =
  /오류|장애|통신|네트워크|세션|(접속|로그인|인증서?)[^.!?\n]{0,10}만료|다시 로그인|시간.{0,4}초과|응답/
const DONE = '(되었|됐|하였|했|완료했|완료하였|완료되었|완료됐|이루어졌)(습니다|어요|음)'
const WORK = '(저장|전송|송신|제출|접수|등록|신청|청구|처리|진행)'
/** Words allowed between the action and "is done". "접수마감되었습니다" must not match. */
const BETWEEN_WORDS =
  '(을|를|이|가|에|서|건|정상(적으로)?|성공(적으로)?|완료|처리|신청|접수|전송|등록|제출| )*'
const REFUSED = [
  /반려|거부|거절/,
  /(취소|마감|종료|중단|중지|제외|반송)(되었|됐|하였|했)/,
  new RegExp(`${WORK}[^.!?\\n]{0,8}(실패|불가|(되지|하지) ?(않|못)|(할|될|하실) 수 없)`),
]
/** Reasons for a refusal. Next to a confirmation they may be mere advice. */
const OBJECTION = [
  /(기간|기한|처방전?)[^.!?\n]{0,8}(만료|경과|지났|지나 )/,
  /누락|필수|잘못|초과|제한|상실|사망|미등록/,
  /(않습니다|않았습니다|못했습니다|못하였습니다|없습니다|아닙니다|겹칩니다)/,
  /(입력|선택|첨부|작성)(하세요|하십시오|해 ?주|하여 ?주|하시기|하셔야| 바랍)/,
]
const donePattern = (work: string) =>
  new RegExp(`(${work})${BETWEEN_WORDS}${DONE}|(${work})[이가에 ]*(완료|성공)( ?\\(.*\\))?$`)
const CONFIRMED = {
  enter: /(?!)/,
  save: donePattern('저장|등록|처리'),
  send: donePattern('전송|송신|제출|접수|신청|청구|처리'),
}
/** In the same sentence as a confirmation: only part of the action is done. */
const PARTIAL = /임시|일부|예정|대기|보류|중입니다|하셔야|해야|(?<!\d)0 ?건/

const EARLIER = /이미|동일한?|같은|기존|(^|[^가-힣])기 ?(?=청구|접수|지급|전송|제출)/
const CLAIM = /접수|전송|제출|지급|청구(된|되어|되었|하신|한 |내역| ?건)/
const OVERLAP =
  /(기간|청구|접수|지급|처방)[^.!?\n]{0,12}(중복|겹[치칩])|(중복|겹[치친])[^.!?\n]{0,8}(기간|청구|접수|지급|처방)/
/** A saved draft or a document is no claim. */
const NOT_A_CLAIM = /(저장|작성)(된|하던|하신| ?중)|(제출|첨부|등록|접수)(된|하신|한) ?(서류|파일|문서)/

/** Whether the message says that the insurer already has this claim. */
export const isDuplicate = (text: string) => {
  const words = withoutIrrelevant(text)
  return !NOT_A_CLAIM.test(words) && (OVERLAP.test(words) || (EARLIER.test(words) && CLAIM.test(words)))
}

const withoutIrrelevant = (text: string) => IRRELEVANT.reduce((rest, words) => rest.replace(words, ''), text)

export function classifyMessage(text: string, asked: PortalAction): MessageKind {
  const saved = text.replace(STILL_TO_SEND, '').replace(UNCHANGED, '저장되었습니다')
  const words = withoutIrrelevant(asked === 'save' ? saved : text)
  const says = (patterns: RegExp[]) => patterns.some((pattern) => pattern.test(words))
  if (TROUBLE.test(words)) return 'trouble'
  // After sending, the claim that the insurer already has may be the one just sent.
  if (isDuplicate(text)) return asked === 'send' ? 'trouble' : 'refused'
  if (says(REFUSED)) return 'refused'
  const isDone = words
    .split(/[.!?\n]/)
    .some((sentence) => CONFIRMED[asked].test(sentence.trim()) && !PARTIAL.test(sentence))
  if (says(OBJECTION)) return isDone ? 'unclear' : 'refused'
  return isDone ? 'confirmed' : 'unclear'
}

/** Questions whose "예" would discard or close the claim. */
export const wouldLoseWork = (question: string) =>
  /삭제|초기화|사라[지집]|(취소|종료)하시겠|나가시겠|닫으시겠/.test(question)

export const isSessionEnd = (text: string) => /세션|로그아웃|(다시|재) ?로그인|로그인이 필요/.test(text)

const PASSWORD = '(비밀번호|암호|패스워드)'
const PASSWORD_REFUSED = [
  new RegExp(`${PASSWORD}[가이는를 ]*없습니다`),
  new RegExp(
    `${PASSWORD}[^.!?\\n]{0,10}(틀|일치하지|맞지|올바르지|유효하지|다릅니다|잘못|잠[겼김]|오류(?! ?(발생 ?)?시))`,
  ),
  // "인증서와 비밀번호를 확인해 주세요" is advice after any failed sign-in.
  new RegExp(`(?<!인증서와 )${PASSWORD}(를 ?| )?확인(하|해| 바)`),
  new RegExp(`(틀린|잘못된|않은) (인증서 )?${PASSWORD}`),
]
const CERTIFICATE_REFUSED =
  /인증서를? 찾을 수 없|인증서[가는 ]*없습니다|인증서[^.!?\n]{0,10}(만료|폐기|지났)|(만료|폐기)된 (공동|공인)?인증서/

/** A document can have a password, too. */
const ABOUT_DOCUMENT = /pdf|첨부|서류|문서|(?<!인증서 ?)파일/i

/** Another attempt with this password can lock the certificate. */
export const isPasswordRefused = (text: string) =>
  text
    .split(/[.!?](?=\s|$)|\n/)
    .some(
      (sentence) =>
        !ABOUT_DOCUMENT.test(sentence) && PASSWORD_REFUSED.some((pattern) => pattern.test(sentence)),
    )
export const isCertificateRefused = (text: string) =>
  isPasswordRefused(text) || CERTIFICATE_REFUSED.test(text)

/** An error whose message is written for the user. */
export class UserFacingError extends Error {
  constructor(
    message: string,
    /** The portal's message, if it caused the error. */
    readonly portalSaid = '',
  ) {
    super(message)
  }
}

/** For messages that leave the state of the claim open. */
export const portalMessageError = (text: string) => new UserFacingError(`공단 알림: ${text}`, text)

/** The portal refused the action. */
export class PortalRefusal extends UserFacingError {
  constructor(text: string) {
    const said = `공단 알림: ${text}`
    const duplicate = `같은 청구가 이미 접수되어 있습니다. 공단 청구내역을 확인해 주세요. (${said})`
    super(isDuplicate(text) ? duplicate : said, text)
  }
}

/** Throws if the message reports a refusal or trouble. */
export function throwIfRefused(text: string, asked: PortalAction): 'confirmed' | 'unclear' {
  const said = classifyMessage(text, asked)
  if (said === 'refused') throw new PortalRefusal(text)
  if (said === 'trouble') throw portalMessageError(text)
  return said
}
