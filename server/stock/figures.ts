/*
 * Answers questions about the stock without changing it: shortages, total value, recent moves and
 * what lies where. Sums and filters run in SQL where they can, and the functions shape the rows
 * for the screens. `isGoods` is shared by the shortage and value queries, while the location
 * routes include concentrators as well.
 */
import { dayText, type Call, type Route, type Row } from '../engine'

/** Concentrators are single devices: a rented one is not out of stock, and none is for sale. */
const isGoods = `instr(coalesce(name1, ''), '산소발생기') = 0`

/**
 * Lists items that have a safety stock or have run out, with the largest shortfall first: 2 pieces
 * with a safety stock of 10 give -8 and come before 5 with 6, which give -1. Items that still have
 * enough are included if a safety stock is set.
 */
function safetyStock({ records }: Call): Row {
  const items = records.query(
    `select * from stock_items where (safety > 0 or all_quantity <= 0) and ${isGoods}
     order by all_quantity - safety, num`,
  )
  return { items }
}

/**
 * The price is read from the JSON in `rest`. A negative quantity counts as 0, so 3 pieces at 1000
 * and -2 at 500 are worth 3000. `total` gives 0 when there are no rows, where `sum` would give
 * null.
 */
function stockValue({ records }: Call): Row {
  const [data] = records.query(
    `select total(max(quantity, 0) * price) as totalValue, count(*) as totalProducts,
       count(*) filter (where price <= 0) as missingSupplyPrice
     from (select quantity, cast(json_extract(rest, '$.price3') as integer) as price from stock_items
       where ${isGoods})`,
  )
  return { data }
}

function recentMoves({ records, input }: Call): Row {
  const [todaySummary] = records.query(
    `select count(*) filter (where type = 'stock_in') as inCount,
       count(*) filter (where type = 'stock_out') as outCount,
       count(*) filter (where type = 'stock_adjustment') as adjustCount
     from (select json_extract(rest, '$.change_type') as type from stock_logs where created_at >= ?)`,
    [dayText()],
  )
  // The list takes the newest entries whatever their day, unlike the summary above. A limit that
  // is missing, 0 or unreadable means 20.
  const logs = records.list('stock_logs', {}, { sort: 'id desc', limit: Number(input.limit) || 20 })
  return {
    data: {
      todaySummary,
      logs: logs.map((log) => ({
        changeType: log.change_type,
        quantityChange: log.quantity_change,
        createdAt: log.created_at,
        changeReason: log.change_reason,
        customerName: log.customer_name,
        productName: log.product_name,
      })),
    },
  }
}

/** Locations of items, and empty ones on the floor plan. */
function locations({ records }: Call): Row {
  // This also drops null locations, since comparing null yields null and not true.
  const held = records.query(`select distinct location from stock_items where trim(location) <> ''`)
  const nodes: Row[] = records.first('floor_plans', {})?.nodes ?? []
  // A node can name a location itself and further ones as the values of its `cellMap`.
  const planned = nodes.flatMap(({ location, cellMap }) => [location, ...Object.values(cellMap ?? {})])
  const codes = [...held.map((row) => row.location), ...planned.filter(Boolean)]
  // The set merges places that are both planned and in use. Numeric order puts "A-2" before
  // "A-10".
  return { data: [...new Set(codes)].sort((one, other) => one.localeCompare(other, 'ko', { numeric: true })) }
}

function locationCounts({ records }: Call): Row {
  const data: Record<string, { stockCount: number; itemCount: number; items: Row[] }> = {}
  for (const { location, name3, all_quantity } of records.list('stock_items', { location: { not: '' } })) {
    // Without this, a null location would become a place named "null".
    if (!location) continue
    // The first item at a location creates its entry, and later ones add to it.
    const place = (data[location] ??= { stockCount: 0, itemCount: 0, items: [] })
    place.stockCount += all_quantity
    place.itemCount++
    place.items.push({ name: name3, quantity: all_quantity })
  }
  return { data }
}

export const stockFigureRoutes: Route[] = [
  { on: 'GET /getSafetyStock', run: safetyStock },
  { on: 'GET /getTotalStockValue', run: stockValue },
  { on: 'GET /getRecentStockLogs', run: recentMoves },
  { on: 'GET /getAllLocations', run: locations },
  { on: 'GET /getLocationStockCounts', run: locationCounts },
  {
    on: 'GET /getProductsForLocation',
    run: ({ records, input }) => {
      const search = { text: input.search, in: ['name3', 'name4', 'code', 'bcode'] }
      const items = records.list('stock_items', {}, { search, sort: 'name0, name1, name3, num' })
      // Offers `num` as `id`, too.
      return { data: items.map((item) => ({ id: item.num, ...item })) }
    },
  },
]
