#include "intersection/faceSurface/QuickMatchSegmentEnds.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/containers/Sort.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/nodes/brep/EdgePnt.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"

static char const A_SOURCE[] = "FaceInt";

namespace {

// The surface in whose parameters the intersection runs along parallel straight lines; null: there is none.
Surface const* getQuickMatchSurface(Surface const& faceSurface, Surface const& surface, bool* circle) {
  *circle = false;
  SurfaceType const faceType = faceSurface.surfaceType(), type = surface.surfaceType();
  if (faceType == SURF_TYPE_PLANE && type == SURF_TYPE_PLANE) return &faceSurface;
  bool const isPlaneFirst = faceType == SURF_TYPE_PLANE && type == SURF_TYPE_CYLSURF;
  if (!isPlaneFirst && !(faceType == SURF_TYPE_CYLSURF && type == SURF_TYPE_PLANE)) return nullptr;

  auto const* const plane = surfaceCast<Plane>(isPlaneFirst ? &faceSurface : &surface);
  auto const* const cylinder = surfaceCast<CylSurf>(isPlaneFirst ? &surface : &faceSurface);
  if (!plane || !cylinder) return A_FAIL(nullptr, 5, "Inconsistency between surfaceType and downcast.");
  XYZ const norm = plane->getNorm(), axis = cylinder->getAxis();
  if (std::abs(vecDot(axis, norm)) <= DOUBLE_EPS) return plane;
  if (!vecsAreParallel(axis, norm)) return nullptr;
  *circle = true;
  return cylinder;
}

struct QuickMatchKey {
  int idx;        // in the list of directions
  double along;   // the place on its line
  double across;  // the place of the line
  bool isEnd;
  bool runsAhead;  // the oriented curve runs towards larger values of `along`
};

// Line by line, and on each as the curve runs. Where one piece ends and the next one starts, the end comes first.
bool compareQuickMatchKeys(QuickMatchKey const& a, QuickMatchKey const& b, double tol) {
  if (std::abs(a.across - b.across) > tol) return a.across < b.across;
  if (std::abs(b.along - a.along) > tol) return (b.along > a.along) == a.runsAhead;
  return a.isEnd && !b.isEnd;
}

bool areAtOnePlace(QuickMatchKey const& a, QuickMatchKey const& b, double tol) {
  return std::abs(a.across - b.across) <= tol && std::abs(a.along - b.along) <= tol;
}

Err makeKeys(Arr<EdgePntVec> const& dirs, Arr<int> const& entryKinds, int side, Arr<QuickMatchKey>* keys) {
  UV along;
  (void)vecUnit2d(dirs[0].m_dir[side], along);
  UV const across(-along.v, along.u);
  for (int i = 0; i < dirs.size(); ++i) {
    if (entryKinds[i] == 0) return ERR_NOT_APPLICABLE;
    double const sense = vecDot2d(along, dirs[i].m_dir[side]);
    if (std::abs(sense) <= DOUBLE_EPS)
      return A_FAIL(ERR_FAILURE, 5, "Expected intersection direction to be parallel to sorting direction.");
    double const* const uv = dirs[i].m_pnt[side];
    bool const isEnd = entryKinds[i] == -1;
    // A direction leads into the face: at the end of a piece that is against the curve.
    keys->append({i, vecDot2d(uv, along), vecDot2d(uv, across), isEnd, isEnd != (sense > 0)});
  }
  return ERR_SUCCESS;
}

bool formPairs(Arr<QuickMatchKey> const& keys) {
  for (int i = 0; i < keys.size(); ++i)
    if (keys[i].isEnd != (i % 2 == 1)) return false;
  return keys.size() % 2 == 0;
}

// A line that passes close to a corner can be found to enter the face, or to leave it, there and once more on the next edge. Of
// such a row of starts and ends those stay that would be matched first if the line were followed from the last direction on.
Arr<QuickMatchKey> getWithoutRepeatedEnds(Arr<QuickMatchKey> const& keys, double tol) {
  Arr<QuickMatchKey> pairs;
  auto const isFoundEarlier = [](QuickMatchKey const& a, QuickMatchKey const& b) { return a.idx < b.idx; };
  for (QuickMatchKey const *start = keys.begin(), *next; start != keys.end(); start = next) {
    auto const isOther = [&](QuickMatchKey const& key) { return std::abs(key.across - start->across) > tol; };
    QuickMatchKey const* const end =
        std::find_if(start, keys.end(), [&](QuickMatchKey const& key) { return key.isEnd || isOther(key); });
    next = std::find_if(end, keys.end(), [&](QuickMatchKey const& key) { return !key.isEnd || isOther(key); });
    if (start == end || end == next) {
      next = std::max(next, start + 1);
      continue;
    }
    QuickMatchKey const* const last = std::max_element(start, next, isFoundEarlier);
    pairs.append(last->isEnd ? end[-1] : *last);
    pairs.append(last->isEnd ? *last : *end);
  }
  return pairs;
}

}

Err quickMatchSegmentEnds(Surface const& faceSurface, Surface const& surface, Arr<EdgePntVec> const& dirs,
                          Arr<int> const& entryKinds, TessEpsCntrl const& tols, bool noDirection,
                          Arr<XSegEnds>* pairs) {
  pairs->clear();
  bool circle;
  Surface const* const sortSurface = getQuickMatchSurface(faceSurface, surface, &circle);
  if (!sortSurface || (circle && noDirection)) return ERR_NOT_APPLICABLE;
  Arr<QuickMatchKey> keys;
  if (Err const err = makeKeys(dirs, entryKinds, sortSurface == &faceSurface ? 0 : 1, &keys)) return err;
  double const tol = tols.getVertexEps();
  stableInsertionSort(keys.begin(), keys.end(), [tol](QuickMatchKey const& a, QuickMatchKey const& b) {
    return compareQuickMatchKeys(a, b, tol);
  });
  if (!circle && !formPairs(keys)) keys = getWithoutRepeatedEnds(keys, tol);

  int const n = keys.size();
  if (n % 2 != 0) return ERR_NOT_APPLICABLE;
  int first = 0;
  if (circle)
    while (first < n && keys[first].isEnd) ++first;
  if (first == n) return ERR_NOT_APPLICABLE;
  for (int i = 0; i < n; i += 2) {
    QuickMatchKey const &start = keys[(first + i) % n], &end = keys[(first + i + 1) % n];
    // A circle that touches the boundary once would become a piece without length.
    if (start.isEnd || !end.isEnd || areAtOnePlace(start, end, tol)) {
      pairs->clear();
      return ERR_NOT_APPLICABLE;
    }
    pairs->append({start.idx, end.idx});
  }
  return ERR_SUCCESS;
}
