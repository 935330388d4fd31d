#include <cmath>
#include <memory>

#include "VHLR/quadtree/GQuadTree.h"
#include "VHLR/quadtree/GQuadTreePoints.h"
#include "VHLR/quadtree/GQuadTreeTriangle.h"
#include "basalt/Geometry.h"
#include "basalt/diagnostics/Reports.h"
#include "gnodeutil/meshes/GPolyMeshUtil.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/draw/FillingLines.h"
#include "pictor/nodes/brep/FacetedTopology.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "GPolyMeshUtil";

// The facets of all faces that have some; null when there are none.
static std::unique_ptr<GQuadTree> buildFacetTree(Arr<Face const*> const& faces, double eps) {
  Outline total;
  Arr<Face const*> kept;
  for (int i = faces.size() - 1; i >= 0; --i) {
    Outline box;
    if (!faces[i]->updateCachedFacets() || !faces[i]->getFacetedTopology()->getOutline(&box)) continue;
    total.add(box);
    kept.append(faces[i]);
  }
  if (kept.empty()) return nullptr;

  double const box[2][3] = {{total.m_min[0], total.m_min[1], total.m_min[2]},
                            {total.m_max[0], total.m_max[1], total.m_max[2]}};
  auto tree = std::make_unique<GQuadTree>(box, 8, 12, 16, 2, eps, /*square=*/true, -1);
  for (int i = kept.size() - 1; i >= 0; --i) {
    FacetedTopology const& facets = *kept[i]->getFacetedTopology();
    for (int facet = facets.numFacets() - 1; facet >= 0; --facet) {
      double p[3][3];
      facets.getFacetPnts(facet, p);
      if (vecIsNull(XYZ(p[1]) - XYZ(p[0]), eps) || vecIsNull(XYZ(p[2]) - XYZ(p[0]), eps)) continue;
      (void)tree->append(new GQuadTreeFaceTriangle(p[0], p[1], p[2], kept[i], facet));
    }
  }
  return tree;
}

namespace {
struct FaceHit {
  Face const* face = nullptr;
  int facet = -1;
  double height;
  XYZ normal;
};

// Sends rays up or down. The farthest face at or beyond the default height wins.
class HeightFinder {
 public:
  HeightFinder(GQuadTree const* tree, bool downward, double defaultHeight)
      : m_tree(tree), m_downward(downward), m_defaultHeight(defaultHeight) {}

  Err find(double const pnt[3], FaceHit* best) {
    *best = {nullptr, -1, m_defaultHeight, {0, 0, m_downward ? -1.0 : 1.0}};
    if (!m_tree || !m_tree->find(GQuadTreePoint(pnt), m_found)) return ERR_SUCCESS;
    for (int i = m_found.size() - 1; i >= 0; --i) {
      auto const* triangle = static_cast<GQuadTreeFaceTriangle const*>(m_found[i]);
      if (!triangle) return A_FAIL(ERR_FAILURE, 5, "Null GQuadTreeFaceTriangle.");
      double plane[4];
      if (!triangle->isPointInTriangle(pnt, /*exact=*/true) || !triangle->calcPlaneEquation(plane) ||
          std::fabs(plane[2]) < DOUBLE_EPS)
        continue;
      double const height = -(plane[0] * pnt[0] + plane[1] * pnt[1] + plane[3]) / plane[2];
      if (m_downward ? height <= best->height : height >= best->height)
        *best = {triangle->getFace(), triangle->getFacet(), height, XYZ(plane)};
    }
    return ERR_SUCCESS;
  }

 private:
  GQuadTree const* m_tree;
  bool m_downward;
  double m_defaultHeight;
  GFastArray m_found;
};
}

Err GPolyMeshUtil::roomHeightsAtGrid(Face const* floor, double spacing, Arr<Face const*> const& facesToHit,
                                     bool downward, double defaultHeight, FaceHitReporter* reporter) {
  double const eps = TessEpsCntrl().getVertexEps();
  if (!floor || !(spacing > eps) || !reporter)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for roomHeightsAtGrid.");
  std::unique_ptr<GQuadTree> const tree = buildFacetTree(facesToHit, eps);
  HeightFinder finder(tree.get(), downward, defaultHeight);

  double const origin[2] = {0, 0}, step[2] = {0, spacing};
  Arr<double[2]> segments;
  (void)trimLineSystem(origin, step, floor, &segments, false, nullptr, DOUBLE_EPS);  // a failure leaves none
  for (int s = 0; s + 1 < segments.size(); s += 2) {
    auto const [from, to] = std::minmax(segments[s][0], segments[s + 1][0]);
    double const first = std::ceil(from / spacing), last = std::floor(to / spacing);
    for (int i = 0; i <= last - first; ++i) {
      double const uv[2] = {i * spacing + first * spacing, segments[s][1]};
      XYZ pnt;
      floor->evaluate(uv, pnt);
      FaceHit hit;
      if (Err const err = finder.find(pnt, &hit)) return err;
      pnt.z = hit.height;
      if (!reporter->reportFaceHit(hit.face, hit.facet, pnt, hit.normal)) return ERR_SUCCESS;
    }
  }
  return ERR_SUCCESS;
}
