/*
 * Finds the parts of a line that lie in a face, given the places where the line meets the
 * boundary. The places are first sorted and merged in the caller's array, then walked in order.
 * Each gap between neighbours is tested at its middle, and the covered stretches and gaps are
 * joined into the coverage as they come.
 */
#include "gnodeutil/faces/FaceCoverageOfLine.h"

#include <algorithm>

#include "basalt/Geometry.h"
#include "basalt/diagnostics/Reports.h"
#include "topology/faces/Face.h"
#include "topology/faces/FaceContainmentCurveCacheInfo.h"

static char const A_SOURCE[] = "MockUtils";

using Place = std::pair<double, double>;

// Real parameters must stay below this bound, or a stretch would be taken for a single point.
static bool isSinglePoint(Place const& place) { return place.second > 5e29; }
static double getEnd(Place const& place) { return isSinglePoint(place) ? place.first : place.second; }

static void sortAndMerge(Arr<Place>& places) {
  std::sort(places.begin(), places.end());
  int numKept = 0;
  for (Place const& next : places) {
    // A place that starts within the tolerance of the last kept end is merged into it. The stretch
    // 1 to 3, the point 2 and the stretch 3 to 5 become 1 to 5. Writing never overtakes reading,
    // so one array is enough.
    if (numKept == 0 || next.first > getEnd(places[numKept - 1]) + DOUBLE_EPS) {
      places[numKept++] = next;
    } else if (!isSinglePoint(next)) {
      Place& current = places[numKept - 1];
      current.second = isSinglePoint(current) ? next.second : std::max(current.second, next.second);
    }
  }
  places.resize(numKept);
}

// A point on the boundary counts as inside: between two places there should be none.
static bool isInFace(Face const& face, UV const& uv, FaceContainmentCurveCacheInfo* cache) {
  PntWithinState state;
  if (face.isPntWithinFace(uv, DOUBLE_EPS, &state, /*pBndEdge=*/nullptr, /*bndParam=*/nullptr, /*outerLoopsOnly=*/false,
                           /*insideBox=*/nullptr, /*usePolygon=*/false, cache))
    return A_FAIL(false, 8, "Face::isPntWithinFace() failed");
  if (state == PNT_ON_BOUNDARY) A_WARN(8, "Unexpected. Time to debug this function");
  return state != PNT_OUTSIDE;
}

Err findFaceCoverageOfLineIntervals(Face const* face, int fixedIndex, double slope, double value, Arr<Place>* places,
                                    Arr<Place>* coverage, FaceContainmentCurveCacheInfo* cache) {
  if (coverage) coverage->clear();
  if (!face || !places || !coverage || places == coverage) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Bad, bad arguments");
  sortAndMerge(*places);

  // Lives for the whole call, so that all the gap tests share one cache.
  FaceContainmentCurveCacheInfo ownCache;
  if (!cache) cache = &ownCache;
  auto const getPoint = [&](double t) {
    return fixedIndex == 0 ? UV(value, t) : fixedIndex == 1 ? UV(t, value) : UV(t, slope * t + value);
  };
  bool isOpen = false;  // whether the last stretch of the coverage may grow
  auto const cover = [&](double from, double to) {
    if (!isOpen) coverage->append(Place(from, to));
    coverage->back().second = to;
    isOpen = true;
  };
  for (int i = 0; i < places->size(); ++i) {
    Place const& place = (*places)[i];
    if (i > 0) {
      double const gapStart = getEnd((*places)[i - 1]);
      // The boundary isn't met between neighbouring places, so the middle answers for the whole
      // gap.
      if (isInFace(*face, getPoint((gapStart + place.first) / 2), cache)) {
        cover(gapStart, place.first);
      } else {
        isOpen = false;
      }
    }
    // A single point adds nothing but leaves the stretch open: with points at 0, 2 and 5 and both
    // gaps inside, the coverage is one stretch from 0 to 5.
    if (!isSinglePoint(place)) cover(place.first, place.second);
  }
  return ERR_SUCCESS;
}
