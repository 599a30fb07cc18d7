/* Shared by all pages of the mock portal. The top page creates `portal`; the frames use it and the functions below. */
export const make = (html) => {
  // Elements in a template stay inactive, so an iframe made here starts to load only when it is
  // appended. Handlers and properties set before that are in time. Only the first element of the
  // html is returned.
  const holder = document.createElement('template')
  holder.innerHTML = html.trim()
  return holder.content.firstElementChild
}
/**
 * Writes `<` as `&#60;`. Single quotes stay as they are, so the result suits text and
 * double-quoted attributes.
 */
export const escapeText = (text) => String(text).replace(/[&<>"]/g, (one) => `&#${one.charCodeAt(0)};`)

// Frames load this module too, but only the top window builds `portal`, so all screens share one
// progress bar and one set of dialogs.
if (window === top) {
  let asking = 0
  // Counts pending calls: with two under way, the end of the first leaves the bar visible.
  const bar = (by) => {
    asking += by
    document.querySelector('#___processbar2').style.display = asking ? 'flex' : 'none'
  }
  let count = 0
  /** Shows a dialog in its own frame. Resolves with the id of the pressed button. */
  const message = (kind, text, buttons) =>
    new Promise((answer) => {
      // Alerts and confirms share the counter, so ids don't repeat while the page lives:
      // `alert_1`, then `confirm_2`.
      const frame = make(`<iframe class="message" id="${kind}_${++count}"></iframe>`)
      frame.srcdoc = `<!doctype html><style>
        body { display: grid; gap: 20px; place-content: center; place-items: center; height: 90vh; font: 14px sans-serif }
        </style><body>
        <div class="w2textbox">${escapeText(text)}</div><div>${buttons
          .map(([id, name]) => `<button id="${id}">${name}</button>`)
          .join(' ')}</div>`
      // The buttons exist only after the frame's html has loaded.
      frame.onload = () => {
        for (const button of frame.contentDocument.querySelectorAll('button'))
          button.onclick = () => {
            frame.remove()
            answer(button.id)
          }
      }
      document.body.append(frame)
    })
  window.portal = {
    missingFields: [],
    say: (text) => message('alert', text, [['btn_Confirm', '확인']]),
    // True only for 예. The promise stays pending until a button is pressed.
    confirm: async (text) =>
      (await message('confirm', text, [
        ['btn_Yes', '예'],
        ['btn_No', '아니오'],
      ])) === 'btn_Yes',
    /** Calls the server while the progress bar covers the page. Null if the response is unusable. */
    async ask(action, data = {}) {
      // Every path out of the request must reach `bar(-1)`, which is why errors are caught and
      // turned into a null reply.
      bar(1)
      let reply = null
      try {
        const body = new URLSearchParams({ data: JSON.stringify(data) })
        const response = await fetch(`/portal/do/${action}`, { method: 'POST', body })
        reply = response.ok ? await response.json() : null
      } catch {
        // The real portal shows no message either.
      }
      // Freezes the page.
      while (reply?.freeze);
      // The bar goes before any message is shown, so that it doesn't cover the dialog that the
      // user must answer.
      bar(-1)
      // Once the message is confirmed, the top page returns to the start page and its frames go
      // with it. The caller gets null, as after a failed response.
      if (reply?.expired) {
        await portal.say('세션이 만료되었습니다. 다시 로그인해 주세요.')
        location.href = '/portal/index.do'
        return null
      }
      // The caller gets the reply only after the user has confirmed the message.
      if (reply?.say) await portal.say(reply.say)
      return reply
    },
    /** Opens a pop-up. Resolves with the value that it passes to `finish`. */
    open: (screen, given = {}) =>
      new Promise((answer) => {
        const frame = make(`<iframe class="popup" src="/portal/ui/${screen}.html"></iframe>`)
        // Both properties are set on the iframe element before it is appended, so they exist when
        // the pop-up's page runs.
        frame.given = given
        frame.finish = (value) => {
          frame.remove()
          answer(value)
        }
        document.body.append(frame)
      }),
    work(screen) {
      // Replaces the open screen, including anything typed there. The frame's id is fixed, so only
      // one may exist at a time.
      document
        .querySelector('#windowContainer')
        .replaceChildren(
          make(`<iframe id="windowContainer_subWindow1_iframe" src="/portal/ui/${screen}.html"></iframe>`),
        )
    },
  }
}
/**
 * In the top window the block above has just set this. In a frame, the top page must have run this
 * module first, or the value is undefined.
 */
export const portal = top.portal

/** The portal's own select box. */
export function combo(id, options, changed = () => {}) {
  // The placeholder takes index 0, so the first real option has the id `…_itemTable_1`.
  const names = ['[선택]', ...options]
  const box = make(`<div class="combo" id="${id}"><span id="${id}_label">[선택]</span>
    <button type="button" id="${id}_button">▾</button>
    <div class="layer" hidden>${names.map((name, index) => `<div id="${id}_itemTable_${index}">${name}</div>`).join('')}</div></div>`)
  const layer = box.querySelector('.layer')
  // One handler serves the whole box: a click on an item takes its text and closes the layer, and
  // a click anywhere else in the box toggles the layer.
  box.onclick = (event) => {
    const item = event.target.closest('.layer div')
    if (item) {
      box.querySelector('span').textContent = item.textContent
      changed(item.textContent)
    }
    layer.hidden = Boolean(item) || !layer.hidden
  }
  return box
}

/**
 * Both 20260210 and 2026-02-10 become 2026.02.10. Without eight digits just the digits remain:
 * 2026-2-1 gives 202621.
 */
const toDate = (text) => text.replace(/\D/g, '').replace(/^(\d{4})(\d{2})(\d{2})$/, '$1.$2.$3')

/** Draws a block of fields: [id, name, kind, what]. `left` is called when the user leaves a changed field. */
export function fields(rows, left = () => {}) {
  const block = make('<div class="fields"></div>')
  for (const [id, name, kind = 'text', what] of rows) {
    // A missing field is not drawn at all, so `shownFields` has no entry for it either.
    if (portal.missingFields.includes(id)) continue
    const row = make(`<div class="field"><label for="${id}">${name}</label></div>`)
    // A combo fires no change event, as it only rewrites its label. It reports through its own
    // callback instead of the listener below.
    if (kind === 'combo') row.append(combo(id, what, (value) => left(id, value)))
    else if (kind === 'select')
      row.append(
        make(
          `<select id="${id}"><option>[선택]</option>${what.map((one) => `<option>${one}</option>`).join('')}</select>`,
        ),
      )
    else if (kind === 'tick' || kind === 'radio')
      row.append(make(`<input type="${kind === 'tick' ? 'checkbox' : 'radio'}" id="${id}">`))
    else row.append(make(`<input id="${id}" autocomplete="off">`))
    if (kind === 'search') {
      const button = make(`<button type="button" id="${what.button}">조회</button>`)
      // The search gets the input element itself, so that it can write the result there. Writing a
      // value from code fires no change event and so doesn't call `left`.
      button.onclick = () => what.open(row.querySelector('input'))
      row.append(button)
    }
    // Change events bubble up from the input. The date is rewritten first, so `left` gets
    // 2026.02.10 when the user types 20260210.
    row.addEventListener('change', ({ target }) => {
      if (kind === 'date') target.value = toDate(target.value)
      left(id, target.type === 'checkbox' ? target.checked : target.value)
    })
    block.append(row)
  }
  return block
}

/**
 * A list whose cells open an editor when they are clicked. Columns: {at, id, name, kind: 'text' | 'amount' | 'select' |
 * 'button' | 'tick', options, press, changed}. The first row is a hidden template, as in the real lists.
 */
export function grid(id, body, columns, drawn = []) {
  // Column positions may have gaps: positions 0, 2 and 5 give six cells, of which 1, 3 and 4 have
  // the class "unseen" and no column id.
  const width = Math.max(...columns.map((column) => column.at)) + 1
  const at = (index) => columns.find((column) => column.at === index)
  const cells = (row, text) =>
    Array.from({ length: width }, (_, index) => {
      const column = at(index)
      const name = column ? ` data-col_id="${column.id}"` : ' class="unseen"'
      return `<td id="${id}_cell_${row}_${index}"${name}>${text(column)}</td>`
    }).join('')
  const head = columns.map((column) => `<th>${column.name}</th>`).join('')
  const root =
    make(`<div class="scroll" id="${id}_scrollY_div"><table id="${id}_body_table"><thead><tr>${head}</tr></thead>
    <tbody id="${body}"><tr class="w2grid_hidedRow"><td data-col_id="${columns[0].id}"></td></tr></tbody></table></div>`)
  const table = root.querySelector('tbody')
  // Leaves out the template row, so row 0 is the first real one in ids and callbacks alike.
  const rows = () => [...table.querySelectorAll('tr:not(.w2grid_hidedRow)')]
  // Content of a cell that has no value yet, by the kind of its column; blank for gaps and plain
  // text.
  const start = (column) =>
    column?.kind === 'select'
      ? '[선택]'
      : column?.kind === 'button'
        ? '<button type="button">등록</button>'
        : column?.kind === 'tick'
          ? '<input type="checkbox">'
          : ''
  const add = (values = {}) => {
    const row = make(
      `<table><tbody><tr>${cells(rows().length, (column) => escapeHtmlUnless(column, values))}</tr></tbody></table>`,
    )
    table.append(row.querySelector('tr'))
  }
  // A given value replaces the start content, even if it is an empty string.
  const escapeHtmlUnless = (column, values) =>
    column && values[column.id] !== undefined ? escapeText(values[column.id]) : start(column)

  // One listener on the table body also covers rows that are added later. The column comes from
  // the last part of the cell's id: 5 in `…_cell_2_5`.
  table.addEventListener('click', (event) => {
    const cell = event.target.closest('td')
    const column = cell && at(Number(cell.id.split('_').at(-1)))
    // Clicks on a tick box or inside an open editor are left alone; otherwise a second click would
    // rebuild the editor and lose the typed text.
    if (!column || event.target.matches('input')) return
    const row = rows().indexOf(cell.parentElement)
    if (column.kind === 'select') return choose(cell, column)
    // Comes before editing, so a text column with `press` opens no editor.
    if (column.press) return column.press({ cell, row, set: (values) => set(row, values) })
    if (column.kind === 'text' || column.kind === 'amount') edit(cell, column)
  })
  // Each name must be a column id. Writing a cell this way doesn't call `changed`, so a `changed`
  // handler can use it without calling itself again.
  const set = (row, values) => {
    for (const [name, value] of Object.entries(values))
      rows()[row].querySelector(`[data-col_id="${name}"]`).textContent = value
  }
  const edit = (cell, column) => {
    const editor = make(`<input id="G_${id}__${column.id}">`)
    // An amount shown as 2,050,000 is edited as 2050000.
    editor.value = cell.textContent.replaceAll(',', '')
    const commit = () => {
      // Taking the focused editor out of the cell can fire blur. Without this line, Enter could
      // commit twice.
      editor.onblur = null
      // The typed 1845000 is shown as 1,845,000, and an emptied amount as 0. `changed` gets the
      // text as typed.
      cell.textContent =
        column.kind === 'amount' ? Number(editor.value).toLocaleString('ko-KR') : editor.value
      column.changed?.(editor.value, rows().indexOf(cell.parentElement), set)
    }
    editor.onblur = commit
    editor.onkeydown = ({ key }) => {
      if (key === 'Enter') commit()
    }
    cell.replaceChildren(editor)
    // Works only once the editor is in the page. Without focus there would be no blur to commit
    // the value.
    editor.focus()
  }
  const choose = (cell, column) => {
    const names = ['[선택]', ...column.options]
    const layer = make(
      `<div class="layer"><table><tbody>${names
        .map(
          (name, index) =>
            `<tr><td id="G_${id}___selectbox_${column.id}_itemTable_${index}">${name}</td></tr>`,
        )
        .join('')}</tbody></table></div>`,
    )
    const box = cell.getBoundingClientRect()
    // The cell's box is relative to the window, so the scroll offset is added: a bottom edge at
    // 300 in a page scrolled by 200 gives 500px.
    layer.style.cssText = `left:${box.left + scrollX}px;top:${box.bottom + scrollY}px`
    layer.onclick = ({ target }) => {
      cell.textContent = target.textContent
      layer.remove()
    }
    document.body.append(layer)
  }
  // Replaces all rows but keeps the hidden template.
  const draw = (all) => {
    rows().forEach((row) => row.remove())
    all.forEach((values) => add(values))
  }
  draw(drawn)
  // Ticks are read as true or false, other cells as their visible text, so an unused select gives
  // `[선택]`. Text in an open editor is not included until it is committed.
  const values = () =>
    rows().map((row) =>
      Object.fromEntries(
        columns.map((column) => {
          const cell = row.querySelector(`[data-col_id="${column.id}"]`)
          const box = cell.querySelector('input[type="checkbox"]')
          return [column.id, box ? box.checked : cell.innerText.trim()]
        }),
      ),
    )
  return { root, add, set, values, draw }
}

/** Values of all visible fields, by field id. */
export const shownFields = () =>
  Object.fromEntries(
    [...document.querySelectorAll('.field input, .field select, .field .combo')]
      .filter((one) => one.id && one.closest('.field').offsetParent)
      .map((one) => {
        // A combo's value is its label, which `showFields` writes back in the same form.
        if (one.matches('.combo')) return [one.id, one.querySelector('span').textContent]
        return [one.id, one.type === 'checkbox' || one.type === 'radio' ? one.checked : one.value]
      }),
  )

/** Fills the fields with saved values. */
export function showFields(values) {
  // Ids that this screen doesn't have are skipped. No change events fire, so `left` is not called
  // for restored values.
  for (const [id, value] of Object.entries(values)) {
    const field = document.getElementById(id)
    if (field?.matches('.combo')) field.querySelector('span').textContent = value
    else if (typeof value === 'boolean') field.checked = value
    else if (field) field.value = value
  }
}

/** Opens the upload pop-up inside the screen. `taken` receives the uploaded files. */
export function upload(taken) {
  const popup =
    make(`<div class="popup" id="popup_fileUpload"><iframe name="btrsFrame" src="/portal/ui/upload.html"
    style="width:100%;height:100%"></iframe></div>`)
  // Set before the pop-up is appended. Calling it is what closes the pop-up and hands over the
  // files.
  popup.querySelector('iframe').finish = (files) => {
    popup.remove()
    taken(files)
  }
  document.body.append(popup)
}
