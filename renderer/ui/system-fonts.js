// A thread that asks for a letter in each weight. The browser then holds the system's font, and a Chinese one is large.
const context = new OffscreenCanvas(1, 1).getContext('2d')
for (const weight of ['normal', 'bold']) {
  context.font = `${weight} 14px unknown`
  context.measureText('a')
}
close()
