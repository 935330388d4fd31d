/*
 * Marks every edge as internal first, then overwrites those found along the sides of the closed
 * contours.
 */
#include "Triangulation/creasing/CreasingMarks.h"

#include <algorithm>

void markContours(WingedEdgeDataStructure const& faces, Arr<Arr<int>> const& contours, Arr<int>& marks) {
  marks.resize(faces.getEdges().size());
  std::fill(marks.begin(), marks.end(), CM_INTERNAL);
  for (Arr<int> const& contour : contours) {
    for (int i = 0; i < contour.size(); ++i) {
      int const e = faces.getEdgeId(contour[i], contour[(i + 1) % contour.size()]);
      // A side without an edge is passed over.
      if (e >= 0) marks[e] = CM_CONTOUR;
    }
  }
}
