import { type Container, Token } from '../container';
import * as tokens from '../tokens';
import { ContentChanges } from './content-changes';
import { ContentUsageQuery, SizeOnDeviceUpdateTask } from './size-on-device';
import { Workspaces } from './workspaces';

/** What all who change the contents of the device share, so that their changes stay apart. */
export const CONTENT_UPKEEP = new Token<ReturnType<typeof createContentUpkeep>>('CONTENT_UPKEEP');

export function createContentUpkeep(c: Container) {
  const db = c.get(tokens.DB_SERVICE);
  const preferences = c.get(tokens.SHARED_PREFERENCES);
  return {
    changes: new ContentChanges(db, c.get(tokens.KEY_VALUE_STORE), preferences),
    workspaces: new Workspaces(),
    sizeTask: new SizeOnDeviceUpdateTask(db, preferences),
    usage: new ContentUsageQuery(db),
  };
}
