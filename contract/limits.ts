/** How much may be entered: forms stop there, and the back-end takes no more. Texts are counted in signs. */
export const limits = {
  earTag: 20,
  electronicTag: 10,
  boarTag: 10,
  /** What is typed, without the type of house before it. */
  houseName: 10,
  penName: 4,
  vaccineName: 15,
  operator: 10,
  vendor: 20,
  /** Of a disease, or of pigs that weren't immunised. */
  note: 1000,
  post: 200,
  comment: 200,
  question: 200,
  /** As it travels, URI-encoded. */
  message: 1000,
  memo: 50,

  /** What a pig weighs, or a litter. */
  kilos: 999.99,
  /** Piglets of a litter. */
  born: 30,
  diseasePictures: 4,
  postPictures: 3,
  addresses: 5,
  /** Of one kind in the older store's cart. */
  goods: 999,
} as const
