import type { ReadonlySignal } from '@preact/signals';
import { AppLables } from '../../../core/texts';

/** The level that leaves the choice to the streaming engine. */
const AUTO = -1;

export interface VideoToolsProps {
  /** The height of each level of a stream. */
  heights: ReadonlySignal<number[]>;
  onChoose: (level: number) => void;
  /** Without it there is no download button. */
  onDownload?: () => void;
}

/** What the browser's own controls lack. */
export function VideoTools({ heights, onChoose, onDownload }: VideoToolsProps) {
  const levels = [...heights.value.entries()].filter(([, height]) => height).reverse();
  return (
    <>
      {onDownload && <button onClick={onDownload}>{AppLables.downloadVideo}</button>}
      {levels.length > 1 && (
        <select
          aria-label={AppLables.resolution}
          onChange={({ currentTarget }) => onChoose(Number(currentTarget.value))}
        >
          <option value={AUTO}>{AppLables.automatic}</option>
          {levels.map(([level, height]) => (
            <option key={level} value={level}>
              {height}p
            </option>
          ))}
        </select>
      )}
    </>
  );
}
