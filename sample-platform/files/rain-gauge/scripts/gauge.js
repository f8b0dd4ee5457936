/** The gauge holds so many millimetres. */
const FULL = 50;

export function drawScale() {
  let marks = '';
  for (let rain = 0; rain <= FULL; rain += 5) {
    // SVG's y grows downwards, so 0 mm lies at 220, 25 mm at 120 and 50 mm at 20.
    const y = 220 - (200 * rain) / FULL;
    const isNamed = rain % 10 === 0;
    marks += `<path d="M60 ${y}h${isNamed ? 24 : 12}" stroke="#37474f" stroke-width="1.5"/>`;
    if (isNamed) marks += `<text x="50" y="${y + 5}">${rain} mm</text>`;
  }
  document.getElementById('scale').innerHTML = marks;
}

export function fill(rain) {
  // A share of the full height: 20 mm gives 0.4.
  document.getElementById('water').style.transform = `scaleY(${rain / FULL})`;
}
