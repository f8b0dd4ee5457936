/** Called with the function that passes the tap on to the handler below. */
export type BackHandler = (next: () => void) => void;

/** The phone's back button, the browser's back and the Escape key. Only the newest handler of the highest priority is called. */
export interface BackButton {
  /** Answers how to stop. */
  subscribeWithPriority(priority: number, handler: BackHandler): () => void;
  /** Acts as if the user had tapped it. */
  press(): void;
}
export declare const backButton: BackButton;
