/*
 * Turns one table of text into two flat lists of places, in which a district points to its state
 * through `parentId`. Both lists come from the same rows, so these references can't go astray. The
 * fourth column must be there even when it is empty: Moti Islands keeps its closing "|", which
 * gives an empty cell and so no districts, while a row without that bar would fail at `split`.
 */
import type { Json } from '../http';
import { rows } from './names';

/** States and their districts. The islands are governed as a whole. */
const STATES = rows(`
  vasantpur   | 09 | Vasantpur     | Amrapur, Chandanpur, Devganga, Kesarbagh, Lalganj, Mohanpura, Rampur Kalan, Shantinagar
  suryagarh   | 14 | Suryagarh     | Balrampura, Hiranpur, Jaswantgarh, Pratapnagar, Sonbarsa
  neelkot     | 21 | Neelkot       | Devdar Ghati, Himsagar, Kamalkund, Shivpuri Khas
  motidweep   | 35 | Moti Islands  |
`).map(([id, code, name, districts]) => ({ id, code, name, districts: districts.split(',').map((each) => each.trim()).filter(Boolean) }));

/**
 * A `parentId` of null marks the top of the tree. The codes stay text, or "09" would lose its
 * zero.
 */
export const states: Json[] = STATES.map(({ id, code, name }) => ({ id, code, name, type: 'state', parentId: null }));

/**
 * Rampur Kalan, seventh in the row of `vasantpur`, gets the id `vasantpur-rampur-kalan` and the
 * code `0907`. The code depends on the position: a district put in the middle of a row renumbers
 * those after it, so add new ones at the end. The state's id in front keeps districts of the same
 * name in two states apart.
 */
export const districts: Json[] = STATES.flatMap((state) =>
  state.districts.map((name, i) => ({
    id: `${state.id}-${name.toLowerCase().replace(/\W+/g, '-')}`,
    code: `${state.code}${String(i + 1).padStart(2, '0')}`,
    name,
    type: 'district',
    parentId: state.id,
  })),
);
