/*
 * Draws a link as one large button that calls `onOpen`, with the page's own title and description
 * or, if either is missing, with the bare address.
 */
import { AppLables } from '../../../core/texts';
import type { LinkMetadata } from './exturlservice';

export function LinkCard({ link, metadata, onOpen }: { link: string; metadata: LinkMetadata; onOpen(): void }) {
  const { 'og:site_name': site, 'og:title': title, 'og:description': description, 'og:image': image } = metadata;
  if (!title || !description) {
    return (
      <button class="no-preview" onClick={onOpen}>
        <strong>{AppLables.noPreview}</strong>
        <span class="link-title">{link}</span>
      </button>
    );
  }
  // Site name and picture are optional; a picture that fails to load is hidden, leaving the text.
  return (
    <button class="item preview-link-content" onClick={onOpen}>
      <span>
        <strong>{site}</strong>
        <span class="link-title">{title}</span>
        <span class="link-description">{description}</span>
      </span>
      {image && <img src={image} alt="" onError={({ currentTarget }) => (currentTarget.hidden = true)} />}
    </button>
  );
}
