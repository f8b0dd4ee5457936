/*
 * Loads a controller's data, inline or from a JSON file, and makes its `model`, or else the whole
 * data, the entries to move through.
 */
import { dataOf } from '../document/attributes';
import type { ControllerRecord } from '../document/types';
import { Controller, type Entry } from './controller';
import { readControllerFile } from './controller-files';

export const DataGenerator = {
  loadData(baseDir: string, type: string, id: string, controller: Controller, dataType = 'json'): void {
    readControllerFile(baseDir, `${type}/${id}.${dataType.toLowerCase()}`, (data) => controller.onLoad(data));
  },
};

/** One record, or a list of them. */
export class DataController extends Controller {
  override initController({ id, __cdata }: ControllerRecord, baseDir: string): void {
    if (__cdata) this.onLoad(dataOf(__cdata));
    else DataGenerator.loadData(baseDir, 'data', String(id), this);
  }

  override onLoad(data: unknown): void {
    // Empty data such as null marks an error, and the controller never enters the registry.
    if (data) this.hold(data as Entry, ((data as Entry)['model'] ?? data) as Entry | Entry[]);
    else this._error = true;
  }
}
