/*
 * Loads and saves the drawing and handles its background image. An upload stores the image and
 * returns its URL, but the drawing refers to it only after `saveDrawing` has received that URL and
 * kept its key. Reading turns the key back into a URL.
 */
import { refuse, type Route } from '../engine'

/** The floor plan of the store, one per company. */
export const floorPlanRoutes: Route[] = [
  {
    on: 'GET /getDrawing',
    run: ({ records, files }) => {
      const plan = records.first('floor_plans', {})
      return { data: plan ? { ...plan, background_url: files.get(plan.background)?.url ?? null } : null }
    },
  },
  {
    on: 'POST /saveDrawing',
    required: ['nodes[]'],
    run: ({ records, files, input }) => {
      // The URL of a background changes with the server's port, its key does not.
      const { name, canvas_width, canvas_height, nodes, background_url } = input
      const background = files.keyIn(background_url) ?? null
      // The empty filter stands for the one plan there is, so saving again updates it.
      records.save('floor_plans', {}, { name, canvas_width, canvas_height, nodes, background })
      return { message: '도면이 저장되었습니다.' }
    },
  },
  {
    on: 'POST /uploadDrawingBackground',
    run: ({ files, uploads, company }) => {
      const [file] = uploads
      // A request without a file is refused here, too, because the missing type is not true.
      if (!file?.type.startsWith('image/')) refuse(400, '이미지 파일을 선택해주세요.')
      return { data: { url: files.store(file, { kind: 'floor plan', owner: company }).url } }
    },
  },
  {
    on: 'POST /deleteDrawingBackground',
    run: ({ files, company }) => files.removeAll('floor plan', company),
  },
]
