import { pageSettings } from '@/core'

interface Banner {
  key: string
  title: string
  text: string
}
/** Shown in the frame: the film of that name in `assets/`, or an illustration if there is none. */
interface ShowBanner extends Banner {
  key: 'tevo' | 'velk'
  film?: string
}
interface NoticeBanner extends Banner {
  tag: string
  phone?: string
}

const films = import.meta.glob<string>('../../../assets/promo-*.mp4', {
  eager: true,
  query: '?url',
  import: 'default',
})
const film = (key: string) => films[`../../../assets/promo-${key}.mp4`]

export const showBanners: ShowBanner[] = [
  { key: 'tevo', title: '테보의료기 홍보', text: '산소발생기 자동청구 프로그램', film: film('tevo') },
  { key: 'velk', title: '벨크 광고', text: '산소발생기 제품 소개', film: film('velk') },
]

export const mobileAppBanner = (): NoticeBanner => ({
  key: 'mobileApp',
  tag: 'NEW',
  title: '모바일 앱 출시',
  text: '테스트 앱 문의',
  phone: pageSettings().contactPhone,
})
