import { fileReply, refuse, Reply, unwrapped, type Call, type Route } from '../engine'
import { placeholderPicture } from './placeholder-picture'

/** The image storage: product images by key, and the placeholder. */
function picture({ files, allRecords, input }: Call): Reply {
  if (input.name === 'icon.png') return fileReply('icon.png', 'image/png', placeholderPicture)
  const file = files.of(allRecords).get(String(input.name))
  if (file?.kind !== 'product') refuse(404, '이미지를 찾을 수 없습니다.')
  return new Reply(null, { path: files.pathOf(file.key), type: file.type, name: file.name })
}

/** The brand site: colours, sizes and prices of an insured product. */
function productFacts({ allRecords, input }: Call): Reply {
  const product = allRecords.first('insured_products', { pcode: String(input.number ?? '') })
  const { color = '', size = '', buy_price = 0, rent_price = 0 } = product ?? {}
  return unwrapped({ result: [{ color, size, buyprice: buy_price, rentprice: rent_price }] })
}

/** Other sites that this server mocks. */
export const siteRoutes: Route[] = [
  { on: 'GET /Product-image/:name', run: picture, for: 'everybody', site: true },
  { on: 'POST /orderupproductload', run: productFacts, for: 'everybody', site: true },
]
