/*
 * Parses by recursive descent: `binary` works through the operator levels down to `prefixed`, then
 * `members`, then `primary`, which returns to `binary` inside brackets. These functions share one
 * token reader and one depth counter per parse. Scopes come in only when the finished closure is
 * called, so one parsed expression can serve many scopes. Errors are thrown in both stages and
 * left to the caller.
 */
import { TokenReader } from './tokens';
import { isPresent, looselyEqual, memberOf, textForm, toNumber } from './values';

/** The three names that an expression knows. */
export type Scopes = Record<'app' | 'stage' | 'content', object>;

/** A parsed expression: a tree of closures over the operators below. No text is ever run as script. */
export type Expression = (scopes: Scopes) => unknown;

/** The right side comes unevaluated, for `&&` and `||`. */
type Operator = (left: unknown, right: () => unknown) => unknown;

/**
 * Counted in `prefixed`, which each bracket or sign enters again: "((1))" reaches 3. Without a
 * limit, long nesting would exhaust the stack.
 */
const MAX_DEPTH = 100;

const arithmetic =
  (calculate: (left: number, right: number) => number): Operator =>
  (left, right) =>
    calculate(toNumber(left), toNumber(right()));

/**
 * Two texts compare as texts, so '10' < '9' is true, while '10' < 9 compares numbers and is false.
 */
const order =
  (compare: <T>(left: T, right: T) => boolean): Operator =>
  (left, evaluateRight) => {
    const right = evaluateRight();
    const areTexts = typeof left === 'string' && typeof right === 'string';
    return areTexts ? compare(left, right) : compare(toNumber(left), toNumber(right));
  };

/**
 * A list joins like a text: `'b' + [1, 2]` gives "b1,2".
 */
const plus: Operator = (left, evaluateRight) => {
  const right = evaluateRight();
  const joins = [left, right].some((side) => typeof side === 'string' || Array.isArray(side));
  return joins ? textForm(left) + textForm(right) : toNumber(left) + toNumber(right);
};

/** From the loosest binding to the tightest. */
const LEVELS: Record<string, Operator>[] = [
  { '||': (left, right) => left || right() },
  { '&&': (left, right) => left && right() },
  {
    '==': (left, right) => looselyEqual(left, right()),
    '!=': (left, right) => !looselyEqual(left, right()),
    '===': (left, right) => left === right(),
    '!==': (left, right) => left !== right(),
  },
  {
    '<': order((a, b) => a < b),
    '<=': order((a, b) => a <= b),
    '>': order((a, b) => a > b),
    '>=': order((a, b) => a >= b),
  },
  { '+': plus, '-': arithmetic((a, b) => a - b) },
  { '*': arithmetic((a, b) => a * b), '/': arithmetic((a, b) => a / b), '%': arithmetic((a, b) => a % b) },
];

const PREFIXES = { '!': (value: unknown) => !value, '-': (value: unknown) => -toNumber(value), '+': toNumber };

/**
 * Looked up with `has`, because the value of `undefined` can't be told from a missing entry.
 */
const KEYWORDS = new Map<string, unknown>([
  ['true', true],
  ['false', false],
  ['null', null],
  ['undefined', undefined],
]);

/** Throws when the text is outside the grammar. */
export function parse(source: string): Expression {
  const tokens = new TokenReader(source);
  let depth = 0;

  function binary(level = 0): Expression {
    if (level === LEVELS.length) return prefixed();
    let expression = binary(level + 1);
    // Looping groups from the left: `10 - 2 - 3` is (10 - 2) - 3 = 5.
    for (let sign; (sign = tokens.accept(...Object.keys(LEVELS[level])));) {
      // The closure must hold the present left side in a constant; reading `expression` later
      // would make it call itself.
      const [left, operate, right] = [expression, LEVELS[level][sign], binary(level + 1)];
      expression = (scopes) => operate(left(scopes), () => right(scopes));
    }
    return expression;
  }

  function prefixed(): Expression {
    if (++depth > MAX_DEPTH) throw new Error('nested too deeply');
    const sign = tokens.accept('!', '-', '+');
    const operand = sign ? prefixed() : members();
    // Only nesting counts, so a long flat sum stays at depth 1. A throw skips this, but ends the
    // parse anyway.
    depth--;
    return sign ? (scopes) => PREFIXES[sign](operand(scopes)) : operand;
  }

  // Runs inside `prefixed`, so `-stage.count` negates the member's value. Here "[" opens a key; in
  // `primary` it opens a list.
  function members(): Expression {
    let expression = primary();
    for (let sign; (sign = tokens.accept('.', '['));) {
      expression = member(expression, sign === '.' ? constant(tokens.take('name').value) : closedBy(']'));
    }
    return expression;
  }

  function primary(): Expression {
    if (tokens.accept('(')) return closedBy(')');
    if (tokens.accept('[')) return list();
    const { kind, value } = tokens.take('number', 'text', 'name');
    if (kind !== 'name') return constant(kind === 'number' ? Number(value) : value);
    return KEYWORDS.has(value) ? constant(KEYWORDS.get(value)) : scope(value);
  }

  function closedBy(sign: string): Expression {
    const inner = binary();
    tokens.expect(sign);
    return inner;
  }

  function list(): Expression {
    const items: Expression[] = [];
    while (!tokens.accept(']')) {
      // A comma must be followed by an item: "[]" is a list, "[1,]" throws.
      if (items.length) tokens.expect(',');
      items.push(binary());
    }
    return (scopes) => items.map((item) => item(scopes));
  }

  const expression = binary();
  // Otherwise "1 2" would pass as 1.
  if (!tokens.isAtEnd) throw new Error('unexpected text after the expression');
  return expression;
}

function constant(value: unknown): Expression {
  return () => value;
}

function scope(name: string): Expression {
  return (scopes) => {
    // Checked at evaluation, so an unknown name in a skipped `&&` or `||` side does no harm.
    // Comparing with the three names also keeps out inherited ones such as `toString`.
    if (name !== 'app' && name !== 'stage' && name !== 'content') throw new Error(`${name} is not defined`);
    return scopes[name];
  };
}

function member(owner: Expression, key: Expression): Expression {
  return (scopes) => {
    const value = owner(scopes);
    // A missing member is just `undefined`; asking that for a member fails, hence guards like
    // `stage.a && stage.a.b`.
    if (!isPresent(value)) throw new Error(`${value} has no members`);
    return memberOf(value, key(scopes));
  };
}
