const groups = {
  기본색상: ['레드', '주황', '옐로우', '그린', '블루', '블랙', '화이트'],
  파스텔: ['연핑크', '연보라', '민트', '연베이지', '연브라운'],
  무늬: ['체크', '꽃무늬', '줄무늬', '블랙꽃무늬', '핑크꽃무늬', '별무늬'],
  어두운색상: ['남색', '버건디', '진회색', '와인', '진베이지', '군청'],
  밝은색상: ['아이보리', '베이지', '실버', '골드'],
}

/** Options for the colour of a new item, with the group names as headings. */
export const colours = Object.entries(groups).flatMap(([heading, names]) => [
  { value: heading, label: heading, disabled: true },
  ...names.map((name) => ({ value: name })),
])
