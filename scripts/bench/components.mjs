// Shared components: a table of 5,000 rows, and the memory that 200 closed dialogs leave behind.
import { withBuiltPage } from './built-page.mjs'
import { measureLeak, median } from './program.mjs'

export const benchComponents = () =>
  withBuiltPage('components-page.ts', async (page) => {
    const runs = []
    // Runs go one at a time, since they share one element and one main thread. The median of
    // eleven is the sixth value, so a slow first run hardly counts.
    for (let run = 0; run < 11; run++) runs.push(await page.evaluate('timeTable()'))
    // Takes one step's time from each run by its key in timeTable's result: took('sort') is the
    // median of the eleven sort times.
    const took = (change) => Math.round(median(runs.map((run) => run[change])))
    const typing = []
    for (let run = 0; run < 5; run++) typing.push(await page.evaluate('timeTyping()'))

    // measureLeak chooses how many dialogs each call opens; the callback only passes that number
    // on to the page.
    const grown = await measureLeak(page, (times) => page.evaluate(`openAndCloseDialogs(${times})`))

    return [
      { name: '표 5,000행 × 15열: 첫 화면', took: took('first'), limit: 100 },
      { name: '그 표에서 검색', took: took('search'), limit: 100 },
      { name: '그 표에서 정렬', took: took('sort'), limit: 100 },
      { name: '그 표에서 가운데로 스크롤', took: took('scroll'), limit: 50 },
      { name: '그 표에서 한 줄 선택', took: took('tick'), limit: 50 },
      {
        name: '입력하는 표 3,000행 × 12열: 첫 화면',
        took: median(typing.map(({ open }) => open)),
        limit: 400,
      },
      { name: '그 표에서 한 글자', took: median(typing.map(({ letter }) => letter)), limit: 9 },
      { name: '대화상자 200번 여닫은 뒤 늘어난 메모리 (KB)', took: Math.round(grown), limit: 200 },
    ]
  })
