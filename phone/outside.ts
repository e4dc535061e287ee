/** An app outside this one, which the phone shows over everything: its screen asks for what only it could decide. */
export interface OutsideApp {
  /** In its header, such as "微信支付". */
  name: string
  look?: 'messenger' | 'wallet'
  title: string
  text?: string
  /** The link that is being shared. */
  link?: { address: string; title: string; text: string; picture: string }
  buttons: OutsideButton[]
}
/** The answer is the pressed button's position, or -1 when the user went back. */
export interface OutsideButton {
  text: string
  /** Also opens this address, or saves what lies there under a name. */
  address?: string
  saveAs?: string
}
