/** A shape besides locations and shelves: figure, line, building part or furniture. */
export interface ShapeType {
  /** Stored in saved plans. */
  key: string
  /**
   * Shapes that belong together share this text; it is empty for the arrow, the line and the text.
   */
  group: string
  label: string
  /**
   * Size of a newly added element, in plan units.
   */
  width: number
  height: number
}

/**
 * Turns the short rows of the table below into objects, so that the group is written once per
 * block.
 */
const shapes = (group: string, list: [key: string, label: string, width: number, height: number][]) =>
  list.map(([key, label, width, height]): ShapeType => ({ key, group, label, width, height }))

/**
 * A key ending in '_outline' uses the figure named before the suffix, so that part must match a
 * key of `figures`.
 */
export const GENERIC_SHAPE_TYPES = [
  ...shapes('채우기', [
    ['rect', '■  사각형', 80, 60],
    ['circle', '●  원', 70, 70],
    ['triangle', '▲  삼각형', 80, 70],
    ['star', '★  별', 70, 70],
    ['hexagon', '⬡  육각형', 70, 70],
  ]),
  ...shapes('윤곽선', [
    ['rect_outline', '□  사각형 (윤곽)', 80, 60],
    ['circle_outline', '○  원 (윤곽)', 70, 70],
    ['triangle_outline', '△  삼각형 (윤곽)', 80, 70],
    ['star_outline', '☆  별 (윤곽)', 70, 70],
    ['hexagon_outline', '⬡  육각형 (윤곽)', 70, 70],
  ]),
  ...shapes('', [
    ['arrow', '→  화살표', 120, 20],
    ['line', '─  직선', 120, 20],
    ['text', 'T   텍스트', 120, 30],
  ]),
  ...shapes('도면', [
    ['door', '문 (단문)', 60, 60],
    ['double_door', '문 (양문)', 100, 50],
    ['window', '창문', 80, 16],
    ['wall', '벽', 150, 10],
    ['stairs', '계단', 60, 80],
    ['pillar', '기둥', 30, 30],
    ['elevator', '엘리베이터', 60, 60],
    ['toilet', '화장실', 40, 50],
    ['sink', '세면대', 45, 35],
    ['desk', '책상', 60, 50],
  ]),
  ...shapes('수납 / 가구', [
    ['cabinet', '캐비넷', 60, 70],
    ['rack', '적재대', 60, 80],
    ['pallet', '파렛트', 70, 70],
    ['locker', '보관함', 75, 50],
    ['fridge', '냉장고', 50, 70],
    ['cart', '카트', 60, 55],
    ['workbench', '작업대', 80, 50],
  ]),
]

/** A path of a drawing, in the colour of the shape. */
interface Piece {
  /** Path data. */
  d: string
  /** Opacity of the filling, from 0 to 1. */
  fill?: number
  /** Width of the outline. */
  line?: number
  /**
   * Lengths of dash and gap, such as '4 4'. Without it the line is solid.
   */
  dash?: string
  /**
   * White instead of the shape's colour, for lines that lie on a filled area.
   */
  isWhite?: boolean
}
interface ShapeDrawing {
  pieces: Piece[]
  letters?: { text: string; x: number; y: number; size: number }
  /** The clickable path, and how far beside it a click still counts. */
  grip: { d: string; reach?: number }
}

/**
 * Rounds to two decimals, so 143.3013 becomes 143.3. It also turns tiny remainders of sines and
 * cosines, such as 6e-17, into 0, which keeps exponents out of the paths.
 */
const n = (value: number) => Number(value.toFixed(2))
const joined = (points: number[][]) => points.map(([x, y]) => `${n(x)} ${n(y)}`).join('L')
const path = (...points: number[][]) => `M${joined(points)}`
const polygon = (...points: number[][]) => `M${joined(points)}Z`
const line = (x1: number, y1: number, x2: number, y2: number) => path([x1, y1], [x2, y2])
const box = (x: number, y: number, w: number, h: number) =>
  polygon([x, y], [x + w, y], [x + w, y + h], [x, y + h])
/**
 * Starts at the left end and draws two halves, because an SVG arc that ends at its own starting
 * point draws nothing.
 */
const ellipse = (x: number, y: number, rx: number, ry = rx) =>
  `M${n(x - rx)} ${n(y)}a${n(rx)} ${n(ry)} 0 1 1 ${n(2 * rx)} 0a${n(rx)} ${n(ry)} 0 1 1 ${n(-2 * rx)} 0Z`

/**
 * In SVG y grows downwards, so growing degrees run clockwise and -90 is the top.
 */
const around = (x: number, y: number, radius: number, degrees: number) => {
  const angle = (degrees * Math.PI) / 180
  return [x + radius * Math.cos(angle), y + radius * Math.sin(angle)]
}
/** An arc, clockwise; 0 degrees is on the right. */
function arc(x: number, y: number, radius: number, from: number, to: number): string {
  const r = n(radius)
  // The flags "0 1" choose the shorter arc, clockwise. From `from` to `to` may therefore be at
  // most 180 degrees.
  return `${path(around(x, y, radius, from))}A${r} ${r} 0 0 1 ${joined([around(x, y, radius, to)])}`
}
/** A polygon around the centre of the box. Its corners take turns with the `radii`; the first is at the top. */
const corners =
  (count: number, ...radii: number[]) =>
  (w: number, h: number) => {
    // The shorter side sets the size, so the figure stays regular. For a hexagon in 200 by 100
    // that is 50 around (100, 50), and its second corner, at -30 degrees, is (143.3, 25).
    const size = Math.min(w, h) / 2
    return polygon(
      ...Array.from({ length: count }, (_, at) =>
        around(w / 2, h / 2, size * radii[at % radii.length], -90 + (360 / count) * at),
      ),
    )
  }

/**
 * One closed path per figure, which `buildGenericShape` either fills or outlines.
 */
const figures: Record<string, (w: number, h: number) => string> = {
  rect: (w, h) => {
    // Half of each side limits the radius, as the corners would overlap in a very small box.
    const r = Math.min(4, w / 2, h / 2)
    return `M${r} 0H${w - r}a${r} ${r} 0 0 1 ${r} ${r}V${h - r}a${r} ${r} 0 0 1 ${-r} ${r}H${r}a${r} ${r} 0 0 1 ${-r} ${-r}V${r}a${r} ${r} 0 0 1 ${r} ${-r}Z`
  },
  circle: (w, h) => ellipse(w / 2, h / 2, w / 2, h / 2),
  triangle: (w, h) => polygon([w / 2, 0], [w, h], [0, h]),
  star: corners(10, 1, 0.4),
  hexagon: corners(6, 1),
  // Also the plain box for types that aren't known.
  wall: (w, h) => box(0, 0, w, h),
}

const drawn = (width: number, ...paths: string[]): Piece[] => paths.map((d) => ({ d, line: width }))
const dashed = (width: number, dash: string, d: string): Piece => ({ d, line: width, dash })
const filled = (...paths: string[]): Piece[] => paths.map((d) => ({ d, fill: 1 }))
const frame = (w: number, h: number) => drawn(2, box(0, 0, w, h))

type Symbol = (w: number, h: number) => Piece[]
/**
 * Shapes made of several pieces, looked up before `figures`. Most measures are fractions of the
 * box, so the symbols stretch with it; fixed ones keep small details such as knobs the same size.
 */
const symbols: Record<string, Symbol> = {
  // The hinge is at the lower left, the door leaf runs up the left side, and the arc continues the
  // same path to (h, h). The width is ignored, since the swing of a door depends only on the
  // length of its leaf.
  door: (_, h) => [
    ...drawn(2, `${line(0, h, 0, 0)}A${n(h)} ${n(h)} 0 0 1 ${n(h)} ${n(h)}`),
    dashed(1, '4 4', arc(0, h, 0.95 * h, -90, 0)),
  ],
  // One hinge in each lower corner. With 100 by 50 the arcs have a radius of 47.5 and almost meet
  // at the dashed middle line.
  double_door: (w, h) => [
    ...drawn(2, line(0, h, 0, 0), line(w, h, w, 0)),
    dashed(1, '4 4', arc(0, h, 0.95 * h, -90, 0)),
    dashed(1, '4 4', arc(w, h, 0.95 * h, -180, -90)),
    dashed(1, '2 2', line(w / 2, 0, w / 2, h)),
  ],
  window: (w, h) => [
    ...frame(w, h),
    ...drawn(1, line(0, 0.3 * h, w, 0.3 * h), line(0, 0.7 * h, w, 0.7 * h), line(w / 2, 0, w / 2, h)),
  ],
  // Five lines make six equal steps. The arrow points up, and its head stays 12 wide at any size.
  stairs: (w, h) => [
    ...frame(w, h),
    ...drawn(1, ...[1, 2, 3, 4, 5].map((step) => line(0, (step * h) / 6, w, (step * h) / 6))),
    ...drawn(
      1.5,
      line(w / 2, 0.8 * h, w / 2, 0.2 * h) +
        path([w / 2 - 6, 0.35 * h], [w / 2, 0.2 * h], [w / 2 + 6, 0.35 * h]),
    ),
  ],
  pillar: (w, h) => {
    // The hatching must end at the edge, or it would cover neighbouring shapes.
    const starts = Array.from({ length: Math.ceil((w + h) / 6) }, (_, at) => at * 6 - h)
    // Each line runs at 45 degrees from (x, 0) to (x + h, h), clipped to the box from 0 to w. In
    // 30 by 30, x = -24 gives a line from (0, 24) to (6, 30).
    const hatching = starts.map((x) => {
      const [from, to] = [Math.max(0, x), Math.min(w, x + h)]
      return line(from, from - x, to, to - x)
    })
    return [...filled(box(0, 0, w, h)), { d: hatching.join(''), line: 1, isWhite: true }]
  },
  elevator: (w, h) => [...frame(w, h), ...drawn(1.5, line(0, 0, w, h), line(w, 0, 0, h))],
  toilet: (w, h) => [
    ...frame(w, h),
    ...drawn(1.5, ellipse(w / 2, 0.55 * h, 0.3 * w, 0.3 * h), box(0.25 * w, 0.05 * h, 0.5 * w, 0.18 * h)),
  ],
  sink: (w, h) => {
    // The smallest of three limits: 45 by 35 gives min(8, 6.75, 7) = 6.75.
    const r = n(Math.min(8, 0.15 * w, 0.2 * h))
    return [
      ...drawn(2, `M${r} 0H${w - r}A${r} ${r} 0 0 1 ${w} ${r}V${h}H0V${r}A${r} ${r} 0 0 1 ${r} 0Z`),
      ...drawn(1, ellipse(w / 2, h / 2, 0.25 * w, 0.2 * h)),
      ...filled(ellipse(w / 2, 0.15 * h, Math.min(3, 0.06 * w))),
    ]
  },
  // The chair is the upper half of a circle around the middle of the lower edge. It reaches up to
  // 0.65 of the height, just below the desk, which ends at 0.6.
  desk: (w, h) => [
    { d: box(0, 0, w, 0.6 * h), fill: 32 / 255, line: 2 },
    ...drawn(1.5, arc(w / 2, h, 0.35 * h, 180, 360)),
  ],
  cabinet: (w, h) => [
    ...frame(w, h),
    ...drawn(1.5, line(w / 2, 0, w / 2, h)),
    ...filled(ellipse(w / 2 - 6, h / 2, 2.5), ellipse(w / 2 + 6, h / 2, 2.5)),
  ],
  rack: (w, h) => [
    ...frame(w, h),
    ...drawn(1.5, ...[1, 2, 3].map((shelf) => line(0, (shelf * h) / 4, w, (shelf * h) / 4))),
    ...drawn(1, line(0.08 * w, 0, 0.08 * w, h), line(0.92 * w, 0, 0.92 * w, h)),
  ],
  pallet: (w, h) => {
    // Thickness of the three boards. At a height of 70 it is 8.4, and they start at 0, 30.8 and
    // 61.6. The uprights fill only the space between the outer boards.
    const board = 0.12 * h
    return [
      ...frame(w, h),
      ...[0, h / 2 - board / 2, h - board].map((y) => ({ d: box(0, y, w, board), fill: 37 / 255, line: 2 })),
      ...drawn(1, ...[0.05, 0.45, 0.85].map((x) => box(x * w, board, 0.1 * w, h - 2 * board))),
    ]
  },
  // Three columns and two rows of doors, each with a knob 4 below its centre.
  locker: (w, h) => [
    ...frame(w, h),
    ...drawn(1, line(w / 3, 0, w / 3, h), line((2 * w) / 3, 0, (2 * w) / 3, h), line(0, h / 2, w, h / 2)),
    ...filled(
      ...[0, 1].flatMap((row) =>
        [0.5, 1.5, 2.5].map((column) => ellipse((w / 3) * column, (h / 2) * (row + 0.5) + 4, 1.5)),
      ),
    ),
  ],
  fridge: (w, h) => {
    const freezer = 0.35 * h
    const [x, y, arm] = [0.35 * w, 0.5 * freezer, Math.min(6, 0.2 * freezer)]
    // About the cosine of 45 degrees, so the slanted strokes of the snowflake are nearly as long
    // as the straight ones.
    const slant = 0.7 * arm
    return [
      ...frame(w, h),
      ...drawn(1.5, line(0, freezer, w, freezer)),
      ...drawn(
        2.5,
        line(w - 8, 0.3 * freezer, w - 8, 0.7 * freezer),
        line(w - 8, freezer + 0.2 * (h - freezer), w - 8, freezer + 0.5 * (h - freezer)),
      ),
      ...drawn(
        1,
        line(x, y - arm, x, y + arm),
        line(x - arm, y, x + arm, y),
        line(x - slant, y - slant, x + slant, y + slant),
        line(x + slant, y - slant, x - slant, y + slant),
      ),
    ]
  },
  cart: (w, h) => {
    // The wheels hang 3 below the basket. The handle on the right reaches 8 beyond the box, so it
    // lies outside the grip.
    const r = Math.min(0.1 * h, 5)
    return [
      ...drawn(2, box(0, 0, w, 0.75 * h)),
      ...drawn(1, line(0, 0.375 * h, w, 0.375 * h)),
      ...[0.15, 0.85, 0.35, 0.65].map((x) => ({ d: ellipse(x * w, 0.75 * h + r + 3, r), fill: 1, line: 1 })),
      ...drawn(1.5, path([w + 2, 0.15 * h], [w + 8, 0.075 * h], [w + 8, 0.45 * h], [w + 2, 0.375 * h])),
    ]
  },
  workbench: (w, h) => [
    { d: box(0, 0, w, 0.2 * h), fill: 48 / 255, line: 2 },
    ...drawn(1.5, ...[0.05, 0.87].map((x) => box(x * w, 0.2 * h, 0.08 * w, 0.8 * h))),
    ...drawn(1, line(0.05 * w, 0.65 * h, 0.95 * w, 0.65 * h)),
  ],
}

/** The drawing of a shape in a box of this size. Unknown types become a plain box. */
export function buildGenericShape(type: string, w: number, h: number): ShapeDrawing {
  // Only own keys count: with a plain lookup, a stored type such as 'constructor' would find an
  // inherited function.
  if (Object.hasOwn(symbols, type)) {
    const letters = {
      elevator: { text: 'EV', x: w / 2, y: h / 2, size: 11 },
      workbench: { text: 'WORK', x: w / 2, y: 0.1 * h, size: 10 },
    }[type]
    return { pieces: symbols[type](w, h), letters, grip: { d: box(0, 0, w, h) } }
  }
  const middle = line(0, h / 2, w, h / 2)
  // A line has no area to click, so the grip is the line itself with some reach on both sides.
  if (type === 'line') return { pieces: drawn(3, middle), grip: { d: middle, reach: 15 } }
  if (type === 'arrow') {
    const head = polygon([w, h / 2], [w - 12, h / 2 - 5], [w - 12, h / 2 + 5])
    return { pieces: [...drawn(3, middle), { d: head, fill: 1, line: 3 }], grip: { d: middle, reach: 15 } }
  }
  // 'rect_outline' splits into 'rect' and '', while 'rect' gives no second part. The test below
  // must therefore compare with undefined, as '' is falsy too.
  const [figure, isOutlined] = type.split('_outline', 2)
  const d = (Object.hasOwn(figures, figure) ? figures[figure] : figures.wall)(w, h)
  return isOutlined === undefined
    ? { pieces: filled(d), grip: { d } }
    : { pieces: drawn(2, d), grip: { d, reach: 25 } }
}
