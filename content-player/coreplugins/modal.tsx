import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { EventBus } from '../core/event-bus';

interface ModalProps {
  class: string;
  label: string;
  /** Called for the back key, the escape key and a tap beside the popup. */
  onClose(): void;
  children: ComponentChildren;
}

/** A popup that is open as long as it is drawn. What lies behind it takes neither taps nor the keyboard's focus. */
export function Modal({ label, onClose, ...rest }: ModalProps) {
  const dialog = useRef<HTMLDialogElement>(null);
  useLayoutEffect(() => {
    dialog.current!.showModal();
    // The browser would put a focus ring on the first control, which after a tap looks like a choice.
    dialog.current!.focus();
    return EventBus.on('renderer:device:back', onClose);
  }, []);
  const onClick = ({ target }: Event) => target === dialog.current && onClose();
  return <dialog ref={dialog} tabIndex={-1} aria-label={label} onClose={onClose} onClick={onClick} {...rest} />;
}
