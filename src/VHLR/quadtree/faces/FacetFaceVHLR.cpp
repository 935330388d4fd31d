/*
 * Tests lines and points against a whole mesh, whose triangles are brought into view coordinates
 * and kept in a quadtree. findCrossings looks up the triangles along a segment and gives the
 * parameters where it passes through them; isPointVisible looks for a triangle above the point, or
 * between it and the eye in a perspective view. Both build the tree on first use. As the tree
 * holds transformed corners, it must be deleted when the mesh or the view transform changes.
 */
#include "VHLR/quadtree/faces/FacetFaceVHLR.h"

#include <algorithm>
#include <cmath>

#include "VHLR/quadtree/GQuadTreeLine.h"
#include "VHLR/quadtree/GQuadTreePoints.h"
#include "VHLR/quadtree/GQuadTreeTriangle.h"
#include "VHLR/quadtree/ViewTree.h"
#include "VHLR/quadtree/faces/PointVisibility.h"
#include "VHLR/shared/CurvePoints.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/SignOf.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

FacetFaceVHLR::FacetFaceVHLR(GInstanceVHLR* instance, int index, GPolyMesh* mesh)
    : FaceVHLR(instance, index), m_mesh(mesh) {
  setFlag(FLAGGED);
}
FacetFaceVHLR::FacetFaceVHLR(FacetFaceVHLR const& o) : FaceVHLR(o), m_mesh(o.m_mesh) {}
FacetFaceVHLR::~FacetFaceVHLR() = default;

FacetedTopology const& FacetFaceVHLR::getTopology() const {
  FacetedTopology const* const topology = m_mesh->getTopology();
  return topology ? *topology : GPolyMesh::s_defaultFacetedTopol;
}

Owner<FaceVHLR> FacetFaceVHLR::clone() const { return Owner<FaceVHLR>(new FacetFaceVHLR(*this)); }

void FacetFaceVHLR::setNodes(GNode*, GNode*) { A_WARN(8, "We should not be here."); }

bool FacetFaceVHLR::getInteriorPoint(double*) const { return A_FAIL(false, 8, "We should not be here."); }

bool FacetFaceVHLR::intersectViewRay(double const*, bool, double*, double*) const {
  return A_FAIL(false, 8, "We should not be here.");
}

void FacetFaceVHLR::appendToTree(GQuadTree&, bool) const { A_WARN(8, "We should not be here."); }

// The triangles

void FacetFaceVHLR::buildTriangleTree() {
  double const tol = getDefaultVertexEps();
  Arr<double[3]> pnts = getTopology().getPoints();
  transformPointsToView(pnts);
  Outline box;
  for (double const(&pnt)[3] : pnts) box.addPoint(pnt);
  // A mesh without points still needs a valid box for the tree, and gets an extent of 0.
  if (box.isEmpty()) box.addPoint(XYZ());
  m_extent = 0;
  for (int c = 0; c < 3; ++c) m_extent = std::max(m_extent, box.m_max[c] - box.m_min[c]);

  m_triangleTree = makeViewTree(box, /*maxAbsTreeDepth=*/12, /*maxCellElements=*/16, tol);
  Arr<int[3]> const& facets = getTopology().getFacets();
  for (int i = facets.size() - 1; i >= 0; --i) {
    XYZ const a(pnts[facets[i][0]]), b(pnts[facets[i][1]]), c(pnts[facets[i][2]]);
    if (!vecIsNull(b - a, tol) && !vecIsNull(c - a, tol)) m_triangleTree->append(new GQuadTreeTriangle(a, b, c));
  }
  m_triangleTree->reallocByRealSize();
}

void FacetFaceVHLR::deleteTriangleTree() { m_triangleTree.reset(); }

static int getSideOfPlane(double const plane[4], XYZ const& pnt, double tol, double* height) {
  *height = vecDot(plane, pnt) + plane[3];
  return signOf(*height, tol);
}

// Where the segment passes through the triangle, as a share of it. Its start must lie off the plane, its end only if
// endMayTouch is off.
static bool crossesTriangle(GQuadTreeTriangle const& triangle, XYZ const& start, XYZ const& end, double tol,
                            bool endMayTouch, double* share, XYZ& pnt) {
  double plane[4], startHeight, endHeight;
  (void)triangle.calcPlaneEquation(plane);
  int const startSide = getSideOfPlane(plane, start, tol, &startHeight);
  int const endSide = getSideOfPlane(plane, end, tol, &endHeight);
  // A start on the plane doesn't count, so a triangle doesn't hide a point that lies on it. Ends
  // on the same side can't have the plane between them.
  if (startSide == 0 || startSide == endSide || (endSide == 0 && !endMayTouch)) return false;
  *share = std::fabs(startHeight / (startHeight - endHeight));
  // The sides differ, so the heights do too and the division is defined. Heights of 3 and -1 give
  // a share of 3 / 4.
  pnt = start + (end - start) * *share;
  int i, j;
  GQuadTreeTriangle::getMaxCoo(plane, &i, &j);
  return triangle.isPointInTriangle(pnt, i, j, /*exact=*/true);
}

bool FacetFaceVHLR::findCrossings(double const p0[3], double const p1[3], int segment, int numPnts,
                                  Arr<double>& params) {
  if (!m_triangleTree) buildTriangleTree();
  double const tol = getDefaultVertexEps();
  GFastArray found;
  m_triangleTree->find(GQuadTreeLine(nullptr, p0, p1, nullptr, 0, 0), found);
  // A crossing at a shared point is counted by the segment that ends there, not by the one that
  // starts there. With 4 points, segments 1 and 2 go on; segment 3 is the last, and merely
  // touching with its end is no crossing.
  bool const goesOn = segment < numPnts - 1;  // it may pass through the face at the point between two segments
  for (int i = found.size() - 1; i >= 0; --i) {
    double share;
    XYZ pnt;
    auto const& triangle = *static_cast<GQuadTreeTriangle const*>(found[i]);
    // The parameter runs from 0 to 1 over the whole line: the middle of segment 2 of 4 points
    // gives (2 + 0.5 - 1) / 3 = 0.5. The values are appended unsorted.
    if (crossesTriangle(triangle, p0, p1, tol, /*endMayTouch=*/goesOn, &share, pnt))
      params.append((segment + share - 1) / (numPnts - 1));
  }
  return true;
}

// Hiding

static bool isVisibleFromAbove(GQuadTree const& triangles, double const pnt[3]) {
  constexpr double MIN_NORMAL_Z = 3e-5f;  // what is steeper has no height to speak of
  double const tol = getDefaultVertexEps();
  GFastArray found;
  triangles.find(GQuadTreePoint(pnt), found);
  for (int i = found.size() - 1; i >= 0; --i) {
    auto const& triangle = *static_cast<GQuadTreeTriangle const*>(found[i]);
    if (!triangle.isPointInTriangle(pnt, /*exact=*/true)) continue;
    double plane[4];
    (void)triangle.calcPlaneEquation(plane);
    if (std::fabs(plane[2]) < MIN_NORMAL_Z) continue;
    // Solves the plane for z at the point's x and y; greater z is nearer to the viewer. The plane
    // (0,0,1,-5) gives 5, which hides a point at z = 4 but not one at z = 5, as the tolerance
    // spares points on the triangle.
    double const height = -(plane[0] * pnt[0] + plane[1] * pnt[1] + plane[3]) / plane[2];
    if (height - tol > pnt[2]) return false;
  }
  return true;
}

static bool isVisibleFromEye(FacetFaceVHLR const& face, XYZ const& pnt, XYZ toEye) {
  double const tol = getDefaultVertexEps();
  // The view box must be current, as the length of the ray is taken from it.
  Outline const& box = face.m_viewBox;
  double reach = 0;
  for (int c = 0; c < 3; ++c) reach = std::max(reach, std::fabs(pnt[c] - (box.m_min[c] + box.m_max[c]) / 2));
  (void)toEye.unit();
  // The ray has to end beyond the mesh. From z = -10 below a box of side 4 around the origin,
  // reach is 10 and the length 2 * (10 + 4) = 28, so it ends at z = 18. The factor 2 also covers
  // slanted rays, whose way is at most the square root of 3 times the largest offset.
  XYZ const far = pnt + toEye * (2 * (reach + face.m_extent));

  GFastArray found;
  face.m_triangleTree->find(GQuadTreeLine(nullptr, pnt, far, nullptr, 0, 0), found);
  for (int i = found.size() - 1; i >= 0; --i) {
    double share;
    XYZ hit;
    auto const& triangle = *static_cast<GQuadTreeTriangle const*>(found[i]);
    if (!crossesTriangle(triangle, pnt, far, tol, /*endMayTouch=*/true, &share, hit)) continue;
    if (isFacePointDrawn(face, hit)) return false;
  }
  return true;
}

// Uses the tree as it is; the caller must have built it.
bool isPointVisibleAgainstTriangles(FacetFaceVHLR const& face, double const viewPnt[3], bool perspective,
                                    double const viewDir[3]) {
  return perspective ? isVisibleFromEye(face, viewPnt, viewDir) : isVisibleFromAbove(*face.m_triangleTree, viewPnt);
}

bool FacetFaceVHLR::isPointVisible(double const viewPnt[3], bool perspective, bool, bool*) {
  if (!m_triangleTree) buildTriangleTree();
  // The eye is the origin of the view coordinates, so the way to it is the negated point.
  XYZ const toEye = perspective ? -XYZ(viewPnt) : XYZ(0, 0, 1);
  return isPointVisibleAgainstTriangles(*this, viewPnt, perspective, toEye);
}
