/*
 * Records the ends of edges with a sort key, the projection of the point on a fixed direction, so
 * that ends in the same place can be found near each other in a sorted array. Each record is
 * filled by init, then the arrays are sorted, and only then can slits between tangent faces be
 * taken out, as that search walks starts and ends side by side by rising key. Equal keys do not
 * prove equal places, so the edges themselves are compared as well.
 */
#include "faceops/repair/EdgeStartEnd.h"

#include <algorithm>

#include "basalt/containers/Sort.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/EdgeOverlaps.h"
#include "intersection/edgeCrossings/EdgePredicates.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"

namespace {

char const A_SOURCE[] = "FaceUtil";

// No component is zero or equal to another, so steps along different axes give different keys.
// Distant points can still share one: (3, 0, 0) and (0, 2, 0) both give 1.2.
constexpr double SORT_DIRECTION[3] = {0.4, 0.6, 0.7};

bool comesBefore(EdgeStartEnd const& a, EdgeStartEnd const& b) {
  if (!a.m_sortWithTol) return a.m_sortKey < b.m_sortKey;
  // With a tolerance of 0.1, keys 1.00, 1.08 and 1.16 and tags 3, 2 and 1, the second comes before
  // the first, the third before the second, and yet the first before the third.
  if (std::fabs(a.m_sortKey - b.m_sortKey) > a.m_sortTol) return a.m_sortKey < b.m_sortKey;
  return a.m_pntOnEdge.m_pEdge->getTag() < b.m_pntOnEdge.m_pEdge->getTag();
}

bool liesBetweenTangentFaces(Edge const* edge) {
  return edgeFacesAreTangent(edge, TENTH_DEGREE, /*ignoreOrientation=*/true);
}

void removeEdges(Edge const* a, Edge const* b, Arr<EdgeStartEnd>* ends) {
  auto const isOneOfThem = [&](EdgeStartEnd const& end) {
    return end.m_pntOnEdge.m_pEdge == a || end.m_pntOnEdge.m_pEdge == b;
  };
  // remove_if keeps the order of what stays, so the arrays remain sorted for the search that goes
  // on.
  ends->resize(static_cast<int>(std::remove_if(ends->begin(), ends->end(), isOneOfThem) - ends->begin()));
}

}

void EdgeStartEnd::init(Edge* edge, Face* face, bool atStart, bool markOpenSide, bool sortWithTol, double sortTol) {
  if (!edge || !face) return A_WARN(8, "Invalid input for EdgeStartEnd::init.");
  int const side = edge->getSide(face);
  A_REQUIRE(side >= 0);
  // A loop that runs against the edge enters it at its last point. So the first point is wanted
  // for the start of an edge running with the loop and for the end of one running against it.
  bool const isFirstPnt = edge->runsWithLoop(side) == atStart;
  m_pntOnEdge = PntOnEdge(edge, isFirstPnt ? 0.0 : 1.0, isFirstPnt ? edge->m_first : edge->m_last);
  (void)edge->evalxyz(m_pntOnEdge.m_edgeParam, m_xyz, nullptr, nullptr);
  m_sortKey = vecDot(m_xyz, SORT_DIRECTION);
  m_sortWithTol = sortWithTol;
  m_sortTol = sortTol;
  Face const* const other = edge->getFace(1 - side);
  m_openSide = markOpenSide && (!other || face->isFlagSet(GF_TWO_SIDED) || other->isFlagSet(GF_TWO_SIDED));
  m_used = false;
}

// With a tolerance three ends can come before each other in a circle, so that std::sort might leave the array.
void sortEdgeStartEnds(Arr<EdgeStartEnd>* ends) { stableInsertionSort(ends->begin(), ends->end(), comesBefore); }

void removeCoincidentEdgesBeforeRelink(double tol, Arr<EdgeStartEnd>& starts, Arr<EdgeStartEnd>& ends,
                                       bool* removedAny) {
  if (removedAny) *removedAny = false;
  int firstStart = 0;  // none before it is near the ends still to come
  for (int i = 0; i < ends.size(); ++i) {
    Edge* const edge = ends[i].m_pntOnEdge.m_pEdge;
    if (!liesBetweenTangentFaces(edge)) continue;
    double const key = ends[i].m_sortKey;
    while (firstStart < starts.size() && starts[firstStart].m_sortKey < key - tol) ++firstStart;
    // With a key of 5 and a tol of 0.01 only starts with keys from 4.99 to 5.01 are compared.
    for (int j = firstStart; j < starts.size() && starts[j].m_sortKey <= key + tol; ++j) {
      Edge* const other = starts[j].m_pntOnEdge.m_pEdge;
      if (other == edge || !liesBetweenTangentFaces(other) || !areEdgesCoincident(edge, other, tol)) continue;
      removeEdges(edge, other, &starts);
      removeEdges(edge, other, &ends);
      if (starts.empty() != ends.empty()) A_WARN(8, "Inconsistency in removeCoincidentEdgesBeforeRelink.");
      if (removedAny) *removedAny = true;
      // Another record has moved into the place of each.
      --i;
      // The start of other stood at or after firstStart, but that of edge may have stood before
      // it, which shifts the index by one. Stepping back too far does no harm, as the while loop
      // moves on again.
      firstStart = std::max(firstStart - 1, 0);
      break;
    }
  }
}
