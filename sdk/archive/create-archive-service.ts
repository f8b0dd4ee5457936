/*
 * Wraps the archive implementation in a service that loads it, together with the four services it
 * needs, when a returned stream is subscribed to, and then passes the request on.
 */
import { defer, switchMap } from 'rxjs';
import type { Container } from '../container';
import * as tokens from '../tokens';
import { onDemand } from '../util/on-demand';
import type { ArchiveService } from './types';

/** Archives are rare, so their code is only loaded when one is written or read. */
export function createArchiveService(c: Container): ArchiveService {
  const archives = onDemand('service', async () => {
    const { ArchiveServiceImpl } = await import('./archive-service-impl');
    const service = new ArchiveServiceImpl(
      c.get(tokens.FILE_SERVICE),
      c.get(tokens.DB_SERVICE),
      c.get(tokens.TELEMETRY_SERVICE),
      c.get(tokens.ZIP_SERVICE),
    );
    return { service: () => service };
  });
  // Without `defer`, creating the service would already start the import of the module.
  const loaded = defer(() => archives.service());
  return {
    export: (request) => loaded.pipe(switchMap((service) => service.export(request))),
    import: (request) => loaded.pipe(switchMap((service) => service.import(request))),
  };
}
