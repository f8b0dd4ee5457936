import type { Observable } from 'rxjs';

export interface DeviceLocation {
  state?: string;
  stateId?: string;
  district?: string;
  districtId?: string;
  /** The user chose it without a connection, so the platform can't know it yet. */
  declaredOffline?: boolean;
}

/** Other fields are sent along as they are. */
export interface DeviceRegisterRequest {
  userDeclaredLocation?: DeviceLocation;
  [field: string]: unknown;
}

export interface DeviceRegisterAction {
  type?: string;
  key?: string;
  data?: { key?: string };
}

export interface DeviceRegisterResponse {
  /** The server's time, readable as a date. */
  ts?: string;
  result?: { actions?: DeviceRegisterAction[] };
}

export interface DeviceProfile {
  userDeclaredLocation?: DeviceLocation;
  /** What the platform made of the network address. */
  ipLocation?: { state?: string; district?: string };
}

/** The platform's record of this device. */
export interface DeviceRegisterService {
  registerDevice(request?: DeviceRegisterRequest): Observable<DeviceRegisterResponse>;
  getDeviceProfile(): Observable<DeviceProfile>;
}
