/** A round badge with the first letter of a name. */
export function Initial({ name }: { name: string }) {
  return (
    <span class="user-initial" aria-hidden="true">
      {[...name.trim()][0]?.toUpperCase()}
    </span>
  );
}
