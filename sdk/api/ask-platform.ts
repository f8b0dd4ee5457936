import { firstValueFrom } from 'rxjs';
import {
  HttpClientError,
  HttpServerError,
  NetworkError,
  Request,
  ResponseCode,
  type ApiService,
  type ErrorBody,
  type HttpRequestType,
  type Response,
} from './types';

/** What the platform puts around its answers. Some of its services fill only one of these. */
const ENVELOPE = ['params', 'responseCode', 'result', 'ets'];
const YES = /^(ok|success|2\d\d)/i;
/** The platform's word for what is wrong with the request, not with itself. */
const CLIENT_ERROR = 'CLIENT_ERROR';

/** What the platform says to a question. */
export interface Answer<Result> {
  id?: string;
  params?: { resmsgid?: string };
  result: Result;
}

/** Begins a request that goes with the token of this installation. */
export const appRequest = (type: HttpRequestType, path: string) =>
  new Request.Builder().withType(type).withPath(path).withApiToken(true);

/**
 * Sends a request that only the platform can answer, and answers the body of its reply. Public networks send their
 * sign-in page in the place of any reply, with status 200: fails with `NetworkError` then, as nothing has arrived.
 */
export async function askPlatform<T>(api: ApiService, request: Request): Promise<T> {
  const { body } = await firstValueFrom(api.fetch<T>(request));
  if (typeof body === 'string' && body.trimStart().startsWith('<')) throw notThePlatform(request);
  return body;
}

/** The same for a question: fails with `NetworkError` too where the answer has no `result`. */
export async function askForAnswer<Result extends object>(api: ApiService, request: Request): Promise<Answer<Result>> {
  const answer = await askPlatform<Answer<Result> | null>(api, request);
  if (typeof answer?.result !== 'object' || !answer.result) throw notThePlatform(request);
  return answer;
}

export const askForResult = async <Result extends object>(api: ApiService, request: Request): Promise<Result> =>
  (await askForAnswer<Result>(api, request)).result;

/** The same for one record in the result. An empty one is no answer either: what the phone has is better. */
export async function askForRecord<T extends object>(api: ApiService, request: Request, name: string): Promise<T> {
  const record = (await askForResult<Record<string, T | undefined>>(api, request))[name];
  if (!record || !Object.keys(record).length) throw notThePlatform(request);
  return record;
}

/**
 * The same for what counts here, or is deleted, once the platform has taken it: any other text and the JSON of a gateway
 * fail too, and so does an answer by which the platform says no. Answers nothing where the reply is empty.
 */
export async function tellPlatform<T extends object>(api: ApiService, request: Request): Promise<T | undefined> {
  const response = await firstValueFrom(api.fetch<T & ErrorBody>(request));
  const { body } = response;
  if (!body || !Object.keys(body).length) return undefined;
  if (!ENVELOPE.some((name) => Object.hasOwn(body, name))) throw notThePlatform(request);
  if (!saysNo(body)) return body;
  const ErrorClass = body.responseCode === CLIENT_ERROR ? HttpClientError : HttpServerError;
  throw new ErrorClass(`${request.path} - ${JSON.stringify(body.params)}`, response as Response<ErrorBody>);
}

const saysNo = ({ params, responseCode }: ErrorBody) =>
  !!params?.err || !YES.test(String(params?.status ?? responseCode ?? 'ok'));

const notThePlatform = ({ path }: Request) =>
  new NetworkError(`${path} was not answered by the platform`, ResponseCode.HTTP_SUCCESS);
