#include "geomops/compare/CompareGeometries.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "geomops/compare/ChangedGeomIdInfo.h"
#include "geomops/compare/CompareFaces.h"
#include "geomops/compare/IncorporateOutline.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "GeometryComparison";

namespace {

class GeometryComparison {
 public:
  GeometryComparison(TessEpsCntrl const& tol, bool wantsRegion, ChangedGeomIdInfo* ids)
      : m_tol(tol), m_wantsRegion(wantsRegion), m_ids(ids) {}

  // To be called for both geometries first.
  Err index(Geometry const* geom, int geomIdx) {
    for (GFaceIter it(geom, /*activeOnly=*/true, /*withRegions=*/true); !it.isDone(); it.increment()) {
      Face const* const face = asFace(it.current());
      if (face->getTag() == -1) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Unset face tag.");
      if (!m_faces[geomIdx].emplace(face->getTag(), face).second) {
        return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Duplicate face tags.");
      }
      for (EdgeLoop const* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) ++m_numLoops[geomIdx];
      if (Err const err = indexEdges(face, geomIdx)) return err;
    }
    return ERR_SUCCESS;
  }

  Err run() {
    m_changed = m_faces[0].size() != m_faces[1].size() || m_numLoops[0] != m_numLoops[1] ||
                m_edges[0].size() != m_edges[1].size();
    for (int geomIdx : {0, 1}) {
      if (findUnmatchedFaces(geomIdx)) return ERR_FAILURE;
      findUnmatchedEdges(geomIdx);
    }
    return compareFaces();
  }

  bool isChanged() const { return m_changed; }
  Arr<Outline> const& getBoxes() const { return m_boxes; }

 private:
  // Each edge once, though two faces have it.
  Err indexEdges(Face const* face, int geomIdx) {
    for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) {
      Edge const* const edge = it.data();
      if (!edge->isPreferredFace(face)) continue;
      if (edge->getTag() == -1) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Unset edge tag.");
      if (!m_edges[geomIdx].emplace(edge->getTag(), edge).second) {
        return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Duplicate edge tags.");
      }
    }
    return ERR_SUCCESS;
  }

  // They differ, and nobody wants to know more.
  bool isSettled() const { return m_changed && !m_wantsRegion && !m_ids; }

  Err findUnmatchedFaces(int geomIdx) {
    for (auto const& [tag, face] : m_faces[geomIdx]) {
      if (isSettled()) break;
      if (m_faces[1 - geomIdx].count(tag)) continue;
      m_changed = true;
      if (m_ids) (geomIdx == 0 ? m_ids->m_facesOnlyInFirst : m_ids->m_facesOnlyInSecond).insert(tag);
      if (m_wantsRegion && face->computeBBox(m_tol, &m_boxes.extend())) {
        return A_FAIL(ERR_FAILURE, 5, "Face::computeBBox failed in compareGeometries.");
      }
    }
    return ERR_SUCCESS;
  }

  // The faces around such an edge bring their boxes.
  void findUnmatchedEdges(int geomIdx) {
    for (auto const& [tag, edge] : m_edges[geomIdx]) {
      if (isSettled()) break;
      if (m_edges[1 - geomIdx].count(tag)) continue;
      m_changed = true;
      if (m_ids) (geomIdx == 0 ? m_ids->m_edgesOnlyInFirst : m_ids->m_edgesOnlyInSecond).insert(tag);
    }
  }

  Err compareFaces() {
    EdgePairOverlapMap overlaps;
    Arr<Outline> boxes;
    for (auto const& [tag, face] : m_faces[0]) {
      if (isSettled()) break;
      auto const other = m_faces[1].find(tag);
      if (other == m_faces[1].end()) continue;
      bool differ = true;
      if (compareFaceGeoms(face, other->second, m_tol, m_faces, m_edges, &overlaps, &differ,
                           m_wantsRegion ? &boxes : nullptr, m_ids)) {
        return ERR_FAILURE;
      }
      if (!differ) continue;
      m_changed = true;
      m_boxes.appendAll(boxes);
    }
    return ERR_SUCCESS;
  }

  TessEpsCntrl const& m_tol;
  bool m_wantsRegion;
  ChangedGeomIdInfo* m_ids;  // null: not wanted

  FacesByTag m_faces[2];
  EdgesByTag m_edges[2];
  int m_numLoops[2] = {0, 0};
  bool m_changed = false;
  Arr<Outline> m_boxes;
};

Err fillRegion(Arr<Outline> const& boxes, RegionOfChange* region) {
  Arr<Outline> merged;
  if (incorporateOutline(&boxes, &merged, /*dropThin=*/true, DOUBLE_EPS)) return ERR_FAILURE;
  region->clear();
  for (Outline const& box : merged) {
    if (region->addOutline(box)) {
      region->makeInfinite();
      return ERR_FAILURE;
    }
  }
  return ERR_SUCCESS;
}

}

Err compareGeometries(Geometry const* first, Geometry const* second, TessEpsCntrl const& tol, bool* changed,
                      RegionOfChange* region, ChangedGeomIdInfo* changedIds) {
  if (changed) *changed = true;
  if (region) region->makeInfinite();
  if (changedIds) changedIds->clear();
  if (!first || !second || !changed) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for compareGeometries.");
  }
  if (first == second) {
    *changed = false;
    if (region) region->clear();
    return ERR_SUCCESS;
  }

  GeometryComparison comparison(tol, region != nullptr, changedIds);
  if (Err const err = comparison.index(first, 0)) return err;
  if (Err const err = comparison.index(second, 1)) return err;
  if (comparison.run()) return ERR_FAILURE;
  *changed = comparison.isChanged();
  return region ? fillRegion(comparison.getBoxes(), region) : ERR_SUCCESS;
}
