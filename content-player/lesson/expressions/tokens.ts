export interface Token {
  kind: 'number' | 'text' | 'name' | 'sign';
  /** For a quoted text, what it says. */
  value: string;
}

const TOKEN =
  /\s*(?:((?:\d+(?:\.\d+)?|\.\d+)(?:[eE][+-]?\d+)?)|('(?:\\.|[^'\\])*'|"(?:\\.|[^"\\])*")|([\p{L}_$][\p{L}\p{M}\p{N}_$]*)|([=!]==?|[<>]=?|&&|\|\||[-+*/%!.,()[\]]))/suy;

/** Cuts an expression or a path into its words and signs. Throws at anything else. */
function tokenize(source: string): Token[] {
  const tokens: Token[] = [];
  const end = source.trimEnd().length;
  for (let position = 0; position < end; position = TOKEN.lastIndex) {
    TOKEN.lastIndex = position;
    const match = TOKEN.exec(source);
    if (!match) throw new Error(`unexpected character at ${position}`);
    const [, number, quoted, name, sign] = match;
    if (number) tokens.push({ kind: 'number', value: number });
    else if (quoted) tokens.push({ kind: 'text', value: quoted.slice(1, -1).replace(/\\(.)/gs, '$1') });
    else if (name) tokens.push({ kind: 'name', value: name });
    else tokens.push({ kind: 'sign', value: sign });
  }
  return tokens;
}

/** Reads tokens from left to right. */
export class TokenReader {
  private readonly tokens: Token[];
  private position = 0;

  constructor(source: string) {
    this.tokens = tokenize(source);
  }

  get isAtEnd(): boolean {
    return this.position === this.tokens.length;
  }

  /** Takes the next token when it is one of these signs. */
  accept<Sign extends string>(...signs: Sign[]): Sign | undefined {
    const token = this.tokens.at(this.position);
    const sign = signs.find((sign) => token?.kind === 'sign' && token.value === sign);
    if (sign) this.position++;
    return sign;
  }

  expect(sign: string): void {
    if (!this.accept(sign)) throw new Error(`"${sign}" is missing`);
  }

  /** Takes the next token, which must be of one of these kinds. */
  take(...kinds: Token['kind'][]): Token {
    const token = this.tokens.at(this.position++);
    if (!token || !kinds.includes(token.kind)) throw new Error(`unexpected ${token ? `"${token.value}"` : 'end'}`);
    return token;
  }
}
