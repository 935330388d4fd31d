#include "topology/faceting/RemoveTrianglesOutside.h"

#include <algorithm>
#include <numeric>
#include <utility>
#include <vector>

#include "Triangulation/Triangulation.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/planar/PointSets.h"
#include "basalt/planar/Polygons.h"
#include "pictor/curves/Tolerances.h"
#include "topology/DebugDraw.h"
#include "topology/faces/Face.h"
#include "topology/faceting/FacetingChecks.h"

static char const A_SOURCE[] = "Face";

namespace {

// The outer loop comes first.
bool isInsidePolygons(Arr<double[2]> const& boundary, Arr<int> const& pntsPerLoop, UV const& pnt) {
  int first = 0;
  for (int const numPnts : pntsPerLoop) {
    bool const isHole = first > 0;
    if (pntInsidePolygon(pnt, Poly2d(numPnts, boundary.data() + first)) == isHole) return false;
    first += numPnts;
  }
  return true;
}

void drawRemoved(Face const& face, UV const corners[3]) {
  Err err;
  FacetDebugDrawer const drawer(face.getSurface(), /*map=*/nullptr, &err);
  if (err) {
    A_WARN(5, "Cannot construct FacetDebugDrawer object in debugging code.");
    return;
  }
  dbgDrawFace(&face);
  for (int i = 0; i < 6; ++i) (void)drawer.debugDrawTriPoint(corners[i % 3]);
  dbgDrawFace(&face);
}

class OutsideSearch {
 public:
  OutsideSearch(Face const& face, Arr<double[2]> const& uvs, Arr<double[2]> const& boundary,
                Arr<int> const& pntsPerLoop, Arr<int[3]> const& triangles)
      : m_face(face),
        m_uvs(uvs),
        m_boundary(boundary),
        m_pntsPerLoop(pntsPerLoop),
        m_triangles(triangles),
        m_isRemoved(triangles.size()) {
    sortByPnt();
  }

  void run(crs::Set<int> const& duplicates) {
    Arr<bool> isSeen(m_uvs.size()), isTested(m_triangles.size());
    std::vector<int> pnts(duplicates.begin(), duplicates.end());
    for (int const pnt : pnts) isSeen[pnt] = true;
    while (!pnts.empty()) {
      int const pnt = pnts.back();
      pnts.pop_back();
      for (int k = m_firsts[pnt]; k < m_firsts[pnt + 1]; ++k) {
        int const i = m_trianglesByPnt[k];
        if (std::exchange(isTested[i], true) || !isOutside(m_triangles[i])) continue;
        m_isRemoved[i] = true;
        for (int const corner : m_triangles[i])
          if (!std::exchange(isSeen[corner - 1], true)) pnts.push_back(corner - 1);
      }
    }
  }

  bool isRemoved(int triangle) const { return m_isRemoved[triangle]; }

 private:
  void sortByPnt() {
    m_firsts.resize(m_uvs.size() + 1);
    for (int const(&row)[3] : m_triangles)
      for (int const corner : row) ++m_firsts[corner];
    std::partial_sum(m_firsts.begin(), m_firsts.end(), m_firsts.begin());
    m_trianglesByPnt.resize(m_firsts.back());
    std::vector<int> places = m_firsts;
    for (int i = 0; i < m_triangles.size(); ++i)
      for (int const corner : m_triangles[i]) m_trianglesByPnt[places[corner - 1]++] = i;
  }

  // Triangles end at the chords of the boundary. Next to it, these decide in place of its curves.
  bool isOutside(int const* triangle) const {
    UV const corners[3] = {m_uvs[triangle[0] - 1], m_uvs[triangle[1] - 1], m_uvs[triangle[2] - 1]};
    UV const middle = (corners[0] + corners[1] + corners[2]) * (1.0 / 3);
    if (isInsidePolygons(m_boundary, m_pntsPerLoop, middle)) return false;
    PntWithinState state;
    if (m_face.isPntWithinFace(middle, m_tol, &state)) {
      return A_FAIL(
          false, 5,
          "isPntWithinFace failed; some triangles may lie outside the face, resulting in incorrect graphics.");
    }
    if (state == PNT_INSIDE) return false;
    if (dbgDrawRemovedTriangles) drawRemoved(m_face, corners);
    return true;
  }

  Face const& m_face;
  Arr<double[2]> const& m_uvs;
  Arr<double[2]> const& m_boundary;
  Arr<int> const& m_pntsPerLoop;
  Arr<int[3]> const& m_triangles;
  double const m_tol = TessEpsCntrl().getVertexEps();
  std::vector<int> m_trianglesByPnt, m_firsts;  // those of a point start at its first
  Arr<bool> m_isRemoved;                        // by triangle
};

// Where a loop touches itself, the triangulation may have left out all but one of the points there.
void findLonelyDuplicates(Arr<double[2]> const& uvs, Arr<double[2]> const& boundary, crs::Set<int>* duplicates) {
  Arr<double[2]> pnts = uvs;
  for (double const(&pnt)[2] : boundary) std::copy_n(pnt, 2, pnts.extend());
  Arr<Arr<int>> groups;
  if (findDuplicate2DPoints(pnts, /*duplicates=*/nullptr, &groups)) return;
  for (Arr<int> const& group : groups)
    if (group.size() > 2 && group.front() < uvs.size()) duplicates->insert(group.front());
}

}

void removeTrianglesOutside(Face const& face, Triangulation const& triangulation, Arr<double[2]> const& uvs,
                            Arr<double[2]> const& boundary, Arr<int> const& pntsPerLoop, Arr<int[3]>& triangles) {
  crs::Set<int> duplicates;
  if (triangulation.findDuplicateVertexIndices(duplicates)) {
    A_WARN(5,
           "findDuplicateVertexIndices failed; some triangles may lie outside the face, resulting in incorrect "
           "graphics.");
    duplicates.clear();
  }
  if (duplicates.empty()) findLonelyDuplicates(uvs, boundary, &duplicates);
  if (duplicates.empty()) {
    A_WARN(5, "No duplicate vertices found although bFoundDuplicatePoints is true.");
    return;
  }

  OutsideSearch search(face, uvs, boundary, pntsPerLoop, triangles);
  search.run(duplicates);
  int numKept = 0;
  for (int i = 0; i < triangles.size(); ++i)
    if (!search.isRemoved(i)) std::copy_n(triangles[i], 3, triangles[numKept++]);
  triangles.resize(numKept);
}
