/*
 * Answers how a face of a body lies in the view: whether it is turned away, where a ray or a line
 * meets it, and which segments outline it. Points arrive in view coordinates and are moved to the
 * model, where the surface is intersected. The hits are then classified against the loops in (u,
 * v). The constructor settles whether the face has a filling, and later steps go by that flag. The
 * tree of loops only speeds up the classification and is built and deleted by calls of its own.
 */
#include "VHLR/quadtree/faces/FaceFaceVHLR.h"

#include "VHLR/quadtree/GQuadTreeLine.h"
#include "VHLR/quadtree/GQuadTreeRectangle.h"
#include "VHLR/quadtree/ViewTree.h"
#include "VHLR/quadtree/faces/FaceFillings.h"
#include "VHLR/quadtree/faces/PointClassification.h"
#include "VHLR/quadtree/faces/SurfaceHits.h"
#include "VHLR/quadtree/lines/NearPlane.h"
#include "VHLR/shared/CurvePoints.h"
#include "VHLR/shared/FacingViewer.h"
#include "VHLR/shared/PerspectiveDivide.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/PointInsideFace.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/draw/FillingLines.h"
#include "surfaces/analytic/CylSurf.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

// This also holds for a face without loops.
static bool areAllLoopsOpen(Face const* face) {
  for (GEdgeLoop const* loop = face->getFirstGLoop(); loop; loop = loop->m_pNextLoop)
    if (!loop->m_isOpen) return false;
  return true;
}

FaceFaceVHLR::FaceFaceVHLR(GInstanceVHLR* instance, GInstanceVHLR const* context, int index, Face* face, Geometry* geom)
    : FaceVHLR(instance, index), m_face(face), m_geom(geom) {
  A_REQUIRE(face && geom);
  AuxDataVHLR const* const view = getViewRecord();
  // Without a view nothing can be said about the filling, so FILLED and NO_FILLING aren't touched.
  if (!view) return;
  bool isExcluded = false, isSolid = false;
  setFlag(FILLED, hasVisibleFilling(face, *view, context, &isExcluded, &isSolid));
  setFlag(NO_FILLING, isExcluded);
  if (!hasFlag(FILLED)) return;
  if (isSolid) setFlag(FLAGGED, false);
  // Open loops enclose no area that could be filled, so the face is treated like one whose filling
  // is excluded.
  if (areAllLoopsOpen(face)) {
    setFlag(FILLED, false);
    setFlag(NO_FILLING);
  }
}

// The copy shares the face and its geometry but not the tree of loops, so all loops are asked
// about each point until it builds its own.
FaceFaceVHLR::FaceFaceVHLR(FaceFaceVHLR const& o)
    : FaceVHLR(o), m_face(o.m_face), m_baseFace(o.m_baseFace), m_geom(o.m_geom), m_extraIndex(o.m_extraIndex) {
  A_REQUIRE(m_face && m_geom);
}

FaceFaceVHLR::~FaceFaceVHLR() = default;

Owner<FaceVHLR> FaceFaceVHLR::clone() const { return Owner<FaceVHLR>(new FaceFaceVHLR(*this)); }

void FaceFaceVHLR::setNodes(GNode* face, GNode* geom) {
  A_REQUIRE(face && face->isKindOf(Face::s_GetARunTimeClass()));
  A_REQUIRE(geom && geom->isKindOf(Geometry::s_GetARunTimeClass()));
  m_face = static_cast<Face*>(face);
  m_geom = static_cast<Geometry*>(geom);
}

GNode* FaceFaceVHLR::getGNode() const { return m_face; }

void FaceFaceVHLR::discard() {
  // Only a face made by the engine is taken out of its geometry; one of the model is merely let
  // go. The null test allows a second call.
  if (hasFlag(ENGINE_MADE) && m_face) m_geom->removeFace(m_face, /*makeInactive=*/false);
  m_face = nullptr;
}

bool FaceFaceVHLR::isHidden() const { return m_face->getVisibleType() == VT_HIDDEN; }
bool FaceFaceVHLR::isPlanar() const { return m_face->isPlanar(); }
bool FaceFaceVHLR::isEdgeOfFace(Edge const* edge) const { return edge->getSide(m_face) >= 0; }

int FaceFaceVHLR::countOuterLoops() const {
  Arr<EdgeLoop const*> outer;
  static_cast<Face const*>(m_face)->getOuterLoops(&outer, /*inner=*/nullptr);
  return outer.size();
}

void FaceFaceVHLR::clearHatching() {
  if (m_face->getFilling()) m_face->clearHatching();
}

// The face in the view

bool FaceFaceVHLR::isBackFacing(bool perspective, bool planarOnly, bool ignoreNodeFlags) const {
  bool const planar = isPlanar();
  if (planarOnly && !planar) return false;
  if (!ignoreNodeFlags && m_face->isFlagSet(GF_TWO_SIDED | GF_TWO_SIDED_IN_GRAPHICS)) return false;
  XYZ pnt, normal;
  if (planar) {
    if (m_face->evaluateAtCenterOfEnvelope(pnt, nullptr, nullptr, normal)) return false;
  } else {
    // One point inside stands for the whole curved face. That holds if the face doesn't turn away
    // partway, as with the regions between silhouettes.
    bool const mayBeFilled =
        m_face->getSurface()->isKindOf(CylSurf::s_GetARunTimeClass()) || fillPatternsOnAllSurfaces();
    double uv[2];
    if (!mayBeFilled || findAPointInsideFace(m_face, uv, DOUBLE_EPS)) return false;
    m_face->evaluate(uv, pnt, nullptr, nullptr, normal);
  }
  // A sheared instance doesn't keep angles: the normal is one only in the model.
  XYZ toEye(0, 0, 1);
  if (perspective) {
    getViewTrf().transformPoint(pnt);
    // In perspective the eye is the origin of the view: from (1, 0, -5) the way to it is (-1, 0,
    // 5).
    toEye = -pnt;
  }
  getInverseViewTrf().transformVector(toEye);
  (void)toEye.unit();
  // A face seen exactly edge-on has a product of 0 and counts as turned away.
  return vecDot(toEye, normal) <= DOUBLE_EPS;
}

bool FaceFaceVHLR::getInteriorPoint(double viewPnt[3]) const {
  double uv[2];
  // A result other than zero means that no point was found.
  if (findAPointInsideFace(m_face, uv, DOUBLE_EPS)) return false;
  m_face->evaluate(uv, viewPnt);
  getViewTrf().transformPoint(viewPnt);
  return true;
}

void FaceFaceVHLR::buildLoopTree() {
  constexpr int FEW_LOOPS = 16;
  Outline box;
  int numLoops = 0;
  for (GEdgeLoop const* loop = m_face->getFirstGLoop(); loop; loop = loop->m_pNextLoop, ++numLoops) {
    Envelope const* const envelope = loop->getEnvelope();
    // A loop without an envelope couldn't be found through the tree, so none is built and all
    // loops are asked.
    if (!envelope) return;
    for (int i : {0, 1}) box.addPoint(XYZ((*envelope)[i][0], (*envelope)[i][1], 0));
  }
  // With 16 loops or fewer asking each one will do; the 17th makes a tree worthwhile.
  if (numLoops <= FEW_LOOPS) return;
  m_loopTree = makeViewTree(box, /*maxAbsTreeDepth=*/12, /*maxCellElements=*/16, getDefaultVertexEps());
  for (GEdgeLoop* loop = m_face->getFirstGLoop(); loop; loop = loop->m_pNextLoop) {
    Envelope const& envelope = *loop->getEnvelope();
    m_loopTree->append(new GQuadTreeRectangle(envelope[0], envelope[1], loop));
  }
}

void FaceFaceVHLR::deleteLoopTree() { m_loopTree.reset(); }

bool FaceFaceVHLR::intersectViewRay(double const viewPnt[3], bool perspective, double hit[3], double* dist) const {
  // In perspective the ray comes from the eye at the origin, so the point is also its direction.
  // Otherwise all rays run along -z.
  XYZ pnt(viewPnt), dir = perspective ? pnt : XYZ(0, 0, -1);
  Trf const toModel = getInverseViewTrf();
  toModel.transformPoint(pnt);
  toModel.transformVector(dir);
  SurfaceHits hits;
  // The line has no ends, so it also meets the surface on the far side of the point.
  GLine const ray(/*bounded=*/false, pnt, dir);
  if (!hits.find(m_face->getSurface(), ray, /*bounded=*/false, /*normalized=*/false)) return false;
  int best = -1;
  for (int i = hits.size() - 1; i >= 0; --i) {
    // The translation of toModel is the eye in the model. In perspective, hits behind it are
    // dropped; in parallel views both directions count.
    bool const isBehindEye = perspective && vecDot(XYZ(hits.m_pnts[i]) - XYZ(toModel.t), dir) <= 0;
    if (isBehindEye || classifyPointInFace(*this, hits.m_uvs[i], DOUBLE_EPS) != PNT_INSIDE) continue;
    double const hitDist = vecDist(pnt, hits.m_pnts[i]);
    // Of the hits inside the face the one nearest to the point wins, in front of it or behind it.
    // With no such hit, dist isn't written.
    if (best >= 0 && !(hitDist < *dist)) continue;
    best = i;
    *dist = hitDist;
  }
  if (best < 0) return false;
  getViewTrf().transformPoint(hits.m_pnts[best], hit);
  return true;
}

// Appends where one segment of a polyline passes through the face, as parameters over the whole
// polyline. Segments count from 1: a hit halfway along segment 3 of 5 points gives (3 + 0.5 - 1) /
// 4 = 0.625. False means that the line runs along a neighbour, as passesThroughEdge reports it.
bool FaceFaceVHLR::findCrossings(double const p0[3], double const p1[3], int segment, int numPnts,
                                 Arr<double>& params) {
  XYZ start(p0), end(p1);
  Trf const toModel = getInverseViewTrf();
  toModel.transformPoint(start);
  toModel.transformPoint(end);

  double const tol = getDefaultVertexEps();
  Surface const* const surface = m_face->getSurface();
  // Kept between calls to save allocations, so it holds only the hits of the latest search on this
  // thread.
  thread_local SurfaceHits hits;
  // A segment shorter than the tolerance has no reliable direction to intersect with, so its ends
  // are tested instead.
  bool const found = vecDist(start, end) < tol
                         ? hits.findEnds(surface, start, end, tol)
                         : hits.find(surface, GLine(start, end), /*bounded=*/true, /*normalized=*/true);
  if (!found) return true;
  bool runsAlongNext = false;
  for (int i = hits.size() - 1; i >= 0; --i) {
    // A line that begins or ends on the face doesn't pass through it there.
    if (segment == 1 && vecDist(hits.m_pnts[i], start) < tol) continue;
    if (segment == numPnts - 1 && vecDist(hits.m_pnts[i], end) < tol) continue;
    double* const uv = hits.m_uvs[i];
    // On a periodic surface a hit can lie a whole period away from the loops and would be taken as
    // outside, so uv is moved in place before it is classified.
    putUvIntoSurfacePeriod(m_face, uv);
    PntWithinState const state = classifyPointInFace(*this, uv, tol);
    double t;
    // A hit inside counts at once. One outside counts only in a gap at an edge, and one on the
    // boundary only if the line really passes through there.
    if (state == PNT_INSIDE || (state == PNT_OUTSIDE && findGapAtEdge(m_face, uv, &t)) ||
        (state == PNT_ON_BOUNDARY && passesThroughEdge(m_face, uv, end - start, tol, &runsAlongNext)))
      params.append((segment + hits.m_params[i] - 1) / (numPnts - 1));
  }
  return !runsAlongNext;
}

// The outline in a tree

static void appendSegment(GQuadTree& tree, double const start[3], double const end[3], int pos, int posMax) {
  if (!tree.append(new GQuadTreeLine(nullptr, start, end, nullptr, pos, posMax)))
    A_WARN(8, "Could not append the edge to the quad-tree,");
}

static void appendEdgeToTree(FaceFaceVHLR const& face, AuxDataVHLR const& view, Edge const& edge, bool perspective,
                             GQuadTree& tree) {
  Arr<double[3]> pnts(edge.numPnts());
  for (int i = 0; i < pnts.size(); ++i) (void)edge.getEdgePntXyz(i, edge.getSide(face.m_face), pnts[i]);
  face.transformPointsToView(pnts);
  for (int i = 1; i < pnts.size(); ++i) {
    XYZ start(pnts[i - 1]), end(pnts[i]);
    // Clipping must come before the divide, which makes no sense for points at or behind the eye.
    // A segment that is clipped away entirely is left out.
    if (!clipSegmentToNearPlane(view, start, end)) continue;
    if (perspective) {
      perspectiveDivide(start);
      perspectiveDivide(end);
    }
    appendSegment(tree, start, end, i, pnts.size());
  }
}

// Where a surface has a pole, or edges don't quite meet, the outline has a gap.
static void appendJointToTree(FaceFaceVHLR const& face, Edge const& edge, Edge const& next, bool perspective,
                              GQuadTree& tree) {
  Arr<double[3]> ends(2);
  if (edge.evalxyz(1, face.m_face, ends[0], nullptr, nullptr) ||
      next.evalxyz(0, face.m_face, ends[1], nullptr, nullptr)) {
    A_WARN(8, "Could not evaluate begin and end points of a edge.");
    return;
  }
  // The gap is measured in the model, before the view transform and the divide change lengths.
  if (!(vecDist(ends[0], ends[1]) > getDefaultVertexEps())) return;
  face.transformPointsToView(ends);
  if (perspective) perspectiveDividePoints(ends);
  appendSegment(tree, ends[0], ends[1], 1, 2);
}

void FaceFaceVHLR::appendToTree(GQuadTree& tree, bool perspective) const {
  AuxDataVHLR const* const view = getViewRecord();
  if (!view) return;
  Arr<Edge const*> edges;
  for (EdgeLoop const* loop = m_face->getFirstLoop(); loop; loop = loop->nextLoop()) {
    edges.clear();
    // The edges are gathered first because each joint needs the following edge as well.
    for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) edges.append(it.data());
    for (int i = 0; i < edges.size(); ++i) {
      appendEdgeToTree(*this, *view, *edges[i], perspective, tree);
      // The remainder closes the loop: of three edges, the last is joined to the first. A single
      // edge is joined to itself, from its end to its start.
      appendJointToTree(*this, *edges[i], *edges[(i + 1) % edges.size()], perspective, tree);
    }
  }
}
