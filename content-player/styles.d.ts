/** A style sheet as text, for `addStyles`. */
declare module '*.css?inline' {
  const css: string;
  export default css;
}
