/*
 * Follows the discovery of servers on the local network, and points the SDK's content, page and
 * telemetry requests to one while it is connected. Each change is reported before the SDK is
 * switched.
 */
import { Injectable } from '@angular/core';
import { type DiscoveredServer, startDiscovery } from '@platform/discovery';
import { QuorvelSdk } from '@sdk';
import { Environment, InteractSubtype, InteractType, PageId } from '@src/app/constants';
import { screenTelemetry } from '@src/util/screen-telemetry';

/** Takes content from a server of the school's own network while there is one. */
@Injectable({ providedIn: 'root' })
export class ContentServerService {
  private readonly telemetry = screenTelemetry(PageId.HOME, Environment.HOME);

  /**
   * Keeps no handle to stop the discovery, and a second call would start it again.
   */
  follow(): void {
    startDiscovery((server) => this.use(server));
  }

  private use(harluneInfo: DiscoveredServer): void {
    // Any action other than 'connected' counts as a loss of the server.
    const isConnected = harluneInfo.actionType === 'connected';
    const { HARLUNE_DEVICE_CONNECTED, HARLUNE_DEVICE_DISCONNECTED } = InteractSubtype;
    const subtype = isConnected ? HARLUNE_DEVICE_CONNECTED : HARLUNE_DEVICE_DISCONNECTED;
    this.telemetry.interact(InteractType.OTHER, subtype, { values: { harluneInfo } });
    // Without a host, the SDK asks the platform again.
    const host = isConnected ? harluneInfo.ip : undefined;
    // The three get the same host, so content, pages and telemetry move there and back together.
    QuorvelSdk.instance.updateContentServiceConfig({ host });
    QuorvelSdk.instance.updatePageServiceConfig({ host });
    QuorvelSdk.instance.updateTelemetryConfig({ host });
  }
}
