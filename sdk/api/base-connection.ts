/*
 * Takes one request through a single attempt: request interceptors in order, the HTTP call that
 * its type selects, then response interceptors in order. Each interceptor works on what the one
 * before it answered. Repeating a request isn't done here; a response interceptor may do so and
 * answer the later reply instead.
 */
import type { SdkConfig } from '../config';
import type { DeviceInfo } from '../device/types';
import { HttpRequestType, ResponseCode, type HttpClient, type Request, type Response } from './types';

/** One attempt at a request: its interceptors, the call, and the interceptors of the reply. */
export class BaseConnection {
  constructor(
    private readonly httpClient: HttpClient,
    private readonly apiConfig: SdkConfig['apiConfig'],
    deviceInfo: DeviceInfo,
  ) {
    httpClient.addHeaders({
      'X-Channel-Id': apiConfig.api_authentication.channelId,
      'X-App-Id': apiConfig.api_authentication.producerId,
      'X-Device-Id': deviceInfo.getDeviceID(),
      Accept: 'application/json',
      'Content-Type': 'application/json',
    });
  }

  /** Fails with the reply itself when that isn't a 200. */
  async invoke(request: Request): Promise<Response> {
    this.httpClient.setSerializer(request.serializer);
    // Both lists are read before the loop, since an interceptor may answer another request object;
    // the lists of the original stay in force.
    const { requestInterceptors, responseInterceptors } = request;
    for (const interceptor of requestInterceptors) request = await interceptor.interceptRequest(request);
    let response = await this.send(request);
    // The interceptors get the request with the headers it was sent with, which an authenticator
    // compares with its current token.
    for (const interceptor of responseInterceptors) response = await interceptor.interceptResponse(request, response);
    // Judged last, so that an interceptor can first turn a 401 into a 200. Other successes, such
    // as 201, are thrown as well.
    if (response.responseCode !== ResponseCode.HTTP_SUCCESS) throw response;
    return response;
  }

  private send({ host = this.apiConfig.host, path, type, headers, parameters, body }: Request): Promise<Response> {
    switch (type) {
      case HttpRequestType.GET:
        return this.httpClient.get(host, path, headers, parameters);
      case HttpRequestType.PATCH:
        return this.httpClient.patch(host, path, headers, body);
      case HttpRequestType.POST:
        return this.httpClient.post(host, path, headers, body);
    }
  }
}
