/** The region wheel: province, city and district. */
export type Region = [province: string, city: string, district: string]

/** Preset: the position on each of the three wheels. Null when nothing was chosen. */
export async function pickRegion(preset: [number, number, number] = [2, 2, 2]): Promise<Region | null> {
  const [{ show }, { default: RegionWheel }] = await Promise.all([
    import('./drawn/draw'),
    import('./drawn/RegionWheel.vue'),
  ])
  const element = document.body.appendChild(document.createElement('div'))
  return new Promise(resolve => {
    const wheel = show(RegionWheel, { preset, onPicked: resolve, onClosed: () => wheel.close() }, element)
  })
}
