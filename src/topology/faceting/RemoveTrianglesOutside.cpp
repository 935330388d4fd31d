#include "topology/faceting/RemoveTrianglesOutside.h"

#include <algorithm>

#include "Triangulation/Triangulation.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/planar/PointSets.h"
#include "basalt/planar/Polygons.h"
#include "basalt/planar/VecArithmetic2d.h"
#include "pictor/curves/Tolerances.h"
#include "topology/DebugDraw.h"
#include "topology/faces/Face.h"
#include "topology/faceting/FacetingChecks.h"

static char const A_SOURCE[] = "Face";

namespace {

constexpr int MAX_VISITS = 500000;

// The outer loop comes first.
PntWithinState locateInPolygons(Arr<double[2]> const& boundary, Arr<int> const& pntsPerLoop, UV const& pnt) {
  PntWithinState state = PNT_INSIDE;
  int first = 0;
  for (int const numPnts : pntsPerLoop) {
    Poly2d const loop(numPnts, boundary.data() + first);
    bool const isHole = first > 0;
    if (pntOnPolygon(pnt, loop, DOUBLE_EPS)) {
      state = PNT_ON_BOUNDARY;
    } else if (pntInsidePolygon(pnt, loop) == isHole) {
      return PNT_OUTSIDE;
    }
    first += numPnts;
  }
  return state;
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
        m_isRemoved(triangles.size()) {}

  bool run(crs::Set<int> const& duplicates) {
    Arr<bool> isChecked(m_uvs.size());
    for (int const index : duplicates) isChecked[index] = true;
    m_isSeen = isChecked;
    int const numTriangles = m_triangles.size();
    for (int numPasses = 1;; ++numPasses) {
      Arr<bool> isCheckedNext(m_uvs.size());
      if (!makePass(isChecked, &isCheckedNext) || m_numVisits > MAX_VISITS) return true;
      if (numPasses == numTriangles + 2) return A_FAIL(false, 5, "Infinite loop in facetFaceWithSpecifiedAlgorithm.");
      isChecked.swap(isCheckedNext);
    }
  }

  bool isRemoved(int triangle) const { return m_isRemoved[triangle]; }

 private:
  // Whether a triangle went.
  bool makePass(Arr<bool> const& isChecked, Arr<bool>* isCheckedNext) {
    bool removedOne = false;
    for (int i = 0; i < m_triangles.size(); ++i) {
      int const* const row = m_triangles[i];
      if (m_isRemoved[i] || std::none_of(row, row + 3, [&](int corner) { return isChecked[corner - 1]; })) continue;
      ++m_numVisits;
      UV const corners[3] = {m_uvs[row[0] - 1], m_uvs[row[1] - 1], m_uvs[row[2] - 1]};
      if (!isOutside((corners[0] + corners[1] + corners[2]) * (1.0 / 3))) continue;
      removedOne = m_isRemoved[i] = true;
      if (dbgDrawRemovedTriangles) drawRemoved(m_face, corners);
      for (int k = 0; k < 3; ++k)
        if (!std::exchange(m_isSeen[row[k] - 1], true)) (*isCheckedNext)[row[k] - 1] = true;
    }
    return removedOne;
  }

  // Triangles end at the chords of the boundary. Next to it, these decide in place of its curves.
  bool isOutside(UV const& pnt) const {
    PntWithinState const place = locateInPolygons(m_boundary, m_pntsPerLoop, pnt);
    if (place == PNT_INSIDE) return false;
    PntWithinState state;
    if (!m_face.isPntWithinFace(pnt, m_tol, &state))
      return state == PNT_OUTSIDE || (state == PNT_ON_BOUNDARY && place == PNT_OUTSIDE);
    return A_FAIL(false, 5,
                  "isPntWithinFace failed; some triangles may lie outside the face, resulting in incorrect graphics.");
  }

  Face const& m_face;
  Arr<double[2]> const& m_uvs;
  Arr<double[2]> const& m_boundary;
  Arr<int> const& m_pntsPerLoop;
  Arr<int[3]> const& m_triangles;
  double const m_tol = TessEpsCntrl().getVertexEps();
  int m_numVisits = 0;
  Arr<bool> m_isRemoved;  // by triangle
  Arr<bool> m_isSeen;     // by point
};

// Where a loop touches itself, the triangulation may have left out all but one of the points there.
void findLonelyDuplicates(Arr<double[2]> const& uvs, Arr<double[2]> const& boundary, crs::Set<int>* duplicates) {
  Arr<Arr<int>> groups;
  if (findDuplicate2DPoints(boundary, /*duplicates=*/nullptr, &groups)) return;
  for (Arr<int> const& group : groups)
    for (int i = 0; i < uvs.size(); ++i)
      if (vecAlmostEqual2d(uvs[i], boundary[group.front()])) duplicates->insert(i);
}

}

bool removeTrianglesOutside(Face const& face, Triangulation const& triangulation, Arr<double[2]> const& uvs,
                            Arr<double[2]> const& boundary, Arr<int> const& pntsPerLoop, Arr<int[3]>& triangles) {
  crs::Set<int> duplicates;
  if (triangulation.findDuplicateVertexIndices(duplicates)) {
    A_WARN(5,
           "findDuplicateVertexIndices failed; some triangles may lie outside the face, resulting in incorrect "
           "graphics.");
    duplicates.clear();
  }
  if (duplicates.empty()) findLonelyDuplicates(uvs, boundary, &duplicates);
  if (duplicates.empty()) return A_FAIL(true, 5, "No duplicate vertices found although bFoundDuplicatePoints is true.");

  OutsideSearch search(face, uvs, boundary, pntsPerLoop, triangles);
  if (!search.run(duplicates)) return false;
  int numKept = 0;
  for (int i = 0; i < triangles.size(); ++i)
    if (!search.isRemoved(i)) std::copy_n(triangles[i], 3, triangles[numKept++]);
  triangles.resize(numKept);
  return true;
}
