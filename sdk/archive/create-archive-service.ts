import { defer, mergeAll } from 'rxjs';
import type { Container } from '../container';
import * as tokens from '../tokens';
import { onDemand } from '../util/on-demand';
import type { ArchiveService } from './types';

/** Archives are rare, so their code is only loaded when one is written or read. */
export function createArchiveService(c: Container): ArchiveService {
  const create = async () => {
    const { ArchiveServiceImpl } = await import('./archive-service-impl');
    return new ArchiveServiceImpl(
      c.get(tokens.FILE_SERVICE),
      c.get(tokens.DB_SERVICE),
      c.get(tokens.TELEMETRY_SERVICE),
      c.get(tokens.ZIP_SERVICE),
    );
  };
  const exporter = onDemand('export', create);
  const importer = onDemand('import', create);
  return {
    export: (request) => defer(() => exporter.export(request)).pipe(mergeAll()),
    import: (request) => defer(() => importer.import(request)).pipe(mergeAll()),
  };
}
