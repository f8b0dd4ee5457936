/**
 * Types a stylesheet imported with `?inline` as one string.
 */
declare module '*.scss?inline' {
  const styles: string;
  export default styles;
}
