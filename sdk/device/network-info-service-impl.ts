/*
 * Keeps the present network status, taken from the connection type at creation and replaced at
 * each report, and shows it as a stream that others can't write to.
 */
import { connectionType, onNetworkChange } from '@platform/network';
import { BehaviorSubject } from 'rxjs';
import { type NetworkInfoService, NetworkStatus } from './types';

export class NetworkInfoServiceImpl implements NetworkInfoService {
  private readonly status = new BehaviorSubject(
    connectionType() === 'none' ? NetworkStatus.OFFLINE : NetworkStatus.ONLINE,
  );
  readonly networkStatus$ = this.status.asObservable();

  constructor() {
    onNetworkChange((type) => this.status.next(type === 'online' ? NetworkStatus.ONLINE : NetworkStatus.OFFLINE));
  }
}
