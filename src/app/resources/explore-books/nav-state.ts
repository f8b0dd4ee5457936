/** The class and the medium of the user, when another screen has opened the page with them. */
export interface ExploreBooksNavState {
  selectedGrade?: string[];
  selectedMedium?: string[];
}
