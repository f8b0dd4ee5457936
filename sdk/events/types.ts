import type { Observable } from 'rxjs';

export enum EventNamespace {
  AUTH = 'AUTH',
  TELEMETRY = 'TELEMETRY',
  DOWNLOADS = 'DOWNLOADS',
  CONTENT = 'CONTENT',
  ERROR = 'ERROR',
  STORAGE = 'STORAGE',
}

/** Event types of the namespace ERROR; the payload is the error. */
export enum ErrorEventType {
  HTTP_SERVER_ERROR = 'HTTP_SERVER_ERROR',
  HTTP_CLIENT_ERROR = 'HTTP_CLIENT_ERROR',
  /** The platform answers, but the browser keeps its replies from the app. */
  REPLIES_WITHHELD = 'REPLIES_WITHHELD',
  /** The session can't be renewed: the user has to sign in again. */
  AUTH_TOKEN_REFRESH_ERROR = 'AUTH_TOKEN_REFRESH_ERROR',
  /** What a learner has just answered could not be stored. */
  RESULT_NOT_STORED = 'RESULT_NOT_STORED',
}

/** `type` is a member of the namespace's enum of event types. Each area may declare its own kinds of event. */
export interface EventsBusEvent<Type extends string = string, Payload = unknown> {
  type: Type;
  payload?: Payload;
}

/** What is given to `emit`. */
export interface SdkEvent {
  namespace: EventNamespace;
  event: EventsBusEvent;
}

export interface EventObserver {
  /** The first value, the end or the failure of the stream ends the handling of this event. */
  onEvent(event: EventsBusEvent): Observable<unknown>;
}

export interface ObserverRegistration {
  namespace: EventNamespace;
  observer: EventObserver;
}

/** Carries the events of the SDK's services to anyone who listens. */
export interface EventsBusService {
  /** The events of one namespace, or of all, from now on; never completes. */
  events<E extends EventsBusEvent = EventsBusEvent>(namespace?: EventNamespace): Observable<E>;
  /** Reaches every subscriber before it returns. */
  emit(event: SdkEvent): void;
  /** The observer is called once the SDK has started, and then for as long as the app runs. */
  registerObserver(registration: ObserverRegistration): void;
  /** Hands the events to the observers while it is subscribed; never completes. */
  onInit(): Observable<undefined>;
}
