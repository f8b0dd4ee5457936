import type { WebviewParamRule, WebviewReturnRule } from './types';

export type Values = Record<string, string>;

/** What a page that ends a flow brings along. */
export interface Capture {
  rule: WebviewReturnRule;
  /** Values by the names that the rule gives them. */
  captured: Values;
  /** The address's other query parameters. */
  extras: Values;
}

/** Looks for the first rule that the address of a loaded page fulfils. */
export function captureFrom(address: string, rules: WebviewReturnRule[]): Capture | undefined {
  const url = new URL(address);
  const rule = rules.find(
    ({ when }) =>
      url.origin === when.host &&
      url.pathname === when.path &&
      when.params.every((param) => holds(param, url.searchParams)),
  );
  if (!rule) return undefined;
  const { params } = rule.when;
  const named = new Set(params.map((param) => param.key));
  return {
    rule,
    captured: Object.fromEntries(params.map(({ key, resolveTo }) => [resolveTo, url.searchParams.get(key) ?? ''])),
    extras: Object.fromEntries([...url.searchParams].filter(([name]) => !named.has(name))),
  };
}

function holds({ key, match, exists }: WebviewParamRule, params: URLSearchParams): boolean {
  if (exists === 'false') return !params.has(key);
  return match ? params.get(key) === match : params.has(key);
}
