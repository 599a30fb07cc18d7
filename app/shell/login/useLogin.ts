import type { Refusal } from '@bridge/server'
import { onBeforeUnmount, onMounted, reactive, ref } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import {
  $dialog,
  ask,
  clearSession,
  desktop,
  getKakaoRedirectUri,
  isDesktop,
  refusalOf,
  resetForLogin,
  session,
} from '@/core'
import { clearAllCookies } from '@/core/session/purge'
import { showAnnouncement, showUpdateNotice } from './announcements'
import { askForKakaoPage, confirmKakaoLogin, kakaoFailure, markKakaoStart, takeKakaoMark } from './kakao'
import { loginFailure } from './login-failure'
import { savedId, storeChoice } from './saved-id'
import { signIn, type LoginReply } from './sign-in'

interface KakaoReturn {
  code?: string | null
  error?: string | null
}

const OPTIONS = { withCredentials: true, silent: true }

/** State and actions of the login page. `focusField` is called for the field to type in next. */
export function useLogin(focusField: (field: 'id' | 'password') => void) {
  const form = reactive({ id: '', password: '', saveId: false })
  /** The login in progress. Only one runs at a time. */
  const busy = ref<'password' | 'kakao' | null>(null)
  /** A super-administrator is choosing a company. */
  const choosing = ref(false)

  /**
   * Ends the old session and starts a new one. Returns the refusal or failure; null if the login succeeded or the user
   * was already told.
   */
  async function enter(login: () => Promise<LoginReply>, fault: string): Promise<Refusal | null> {
    clearSession()
    clearAllCookies()
    let reply: LoginReply
    try {
      reply = await login()
    } catch (error) {
      console.error('로그인 오류:', (error as Error).message)
      return { message: loginFailure(error, fault), code: refusalOf(error).code }
    }
    const result = await signIn(reply, form.saveId)
    if (result === 'refused') return null
    // Clears the password for the next person at this computer.
    form.password = ''
    choosing.value = result === 'choose'
    return null
  }

  async function submit() {
    if (busy.value) return
    if (!form.id || !form.password) {
      await $dialog.alert('error', '입력 오류', '계정과 비밀번호를 입력해주세요.')
      return focusField(form.id ? 'password' : 'id')
    }
    busy.value = 'password'
    const fault = '서버 오류로 인해 로그인에 실패했습니다.'
    const { id, password } = form
    const refusal = await enter(() => ask('POST /login', { id, password }, OPTIONS), fault)
    busy.value = null
    if (!refusal) return
    const suspended = refusal.code === 'COMPANY_SUSPENDED'
    const title = suspended ? '이용이 중지된 업체입니다' : '로그인 실패'
    await $dialog.alert(suspended ? 'warning' : 'error', title, refusal.message)
    focusField('password')
  }

  async function startKakao() {
    if (busy.value) return
    busy.value = 'kakao'
    const address = await askForKakaoPage()
    if (address) {
      // In a browser this leaves the page, which loads again afterwards.
      storeChoice(form.saveId)
      markKakaoStart()
      if (isDesktop()) await signInAtKakao(address)
      else location.assign(address)
    }
    busy.value = null
  }

  async function signInAtKakao(address: string) {
    const host = desktop()
    if (!host?.kakaoLogin) {
      return kakaoFailure('앱을 다시 시작한 뒤에도 같은 문제가 반복되면 최신 버전으로 업데이트해 주세요.')
    }
    const answer = await host.kakaoLogin(address, getKakaoRedirectUri()).catch(() => ({ error: 'no_answer' }))
    takeKakaoMark()
    if (!answer || 'canceled' in answer) return
    if ('code' in answer && answer.code) await exchange(answer.code)
    else await kakaoFailure()
  }

  async function exchange(code: string) {
    busy.value = 'kakao'
    const request = { code, redirect_uri: getKakaoRedirectUri() }
    const fault = '카카오 로그인 처리 중 오류가 발생했습니다.'
    const refusal = await enter(() => ask('POST /kakaoLoginCheck', request, OPTIONS), fault)
    busy.value = null
    if (refusal) await kakaoFailure(refusal.message)
  }

  /** Handles the return from Kakao, by the page's URL or a link that the system passed to the program. */
  async function returnFromKakao({ code, error }: KakaoReturn, startedHere: boolean) {
    if (error || !code) await kakaoFailure()
    else if (startedHere || (await confirmKakaoLogin())) await exchange(code)
  }

  async function stopChoosing() {
    choosing.value = false
    await resetForLogin()
    focusField(form.id ? 'password' : 'id')
  }

  const route = useRoute()
  const router = useRouter()
  let shown = true
  const hasTyped = () => form.password !== '' || form.id !== savedId().id
  const isSigningIn = () => busy.value !== null || choosing.value || (!session.signedIn && hasTyped())
  let stopLinks: (() => void) | undefined

  onBeforeUnmount(() => {
    shown = false
    stopLinks?.()
  })

  onMounted(async () => {
    const startedHere = takeKakaoMark()
    const { code, error } = route.query as KakaoReturn
    // A reload must not send the code again.
    if (code && !error) await router.replace({ path: route.path })

    choosing.value = !(await resetForLogin())
    const saved = savedId()
    form.id ||= saved.id
    form.saveId ||= saved.on
    if (choosing.value) return
    focusField(form.id ? 'password' : 'id')

    await showUpdateNotice()
    void showAnnouncement(() => shown, isSigningIn)
    if (code || error) await returnFromKakao({ code, error }, startedHere)
    await followKakaoLinks()
  })

  async function followKakaoLinks() {
    const host = desktop()
    if (!shown || !host?.onKakaoDeepLink) return
    const follow = (link: KakaoReturn | null) => link && void returnFromKakao(link, takeKakaoMark())
    stopLinks = host.onKakaoDeepLink(follow)
    follow((await host.takePendingKakaoDeepLink?.().catch(() => null)) ?? null)
  }

  return { form, busy, choosing, submit, startKakao, stopChoosing }
}
