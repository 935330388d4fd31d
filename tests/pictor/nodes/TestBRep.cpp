/*
 * Builds bodies of flat faces for the tests, with their loops, edges and meshes. addBox() lays out
 * eight corners and passes six rings of them to addFace(), which sets up the plane, looks for each
 * side among the edges made so far and hangs it into the loop with appendEdge(). An edge found
 * there is shared as side 1, so neighbouring faces must run along it in opposite directions.
 * makeRing() makes a loop of a single edge without a body.
 */
#include "pictor/nodes/TestBRep.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "basalt/Vectors.h"
#include "pictor/nodes/brep/FacetedTopology.h"
#include "pictor/nodes/brep/GEdge.h"

A_CLASS(TestPlaneFace,
        ADDTable{8, 0, {A_FIELD(TestPlaneFace, m_origin), A_FIELD(TestPlaneFace, m_x), A_FIELD(TestPlaneFace, m_y)}})
A_CLASS(TestBRep, ADDTable{8, 0, {A_FIELD(TestBRep, m_edges)}})

UV TestPlaneFace::project(XYZ const& pnt) const {
  XYZ const offset = pnt - m_origin;
  return UV(vecDot(offset, m_x), vecDot(offset, m_y));
}

void TestPlaneFace::evaluate(double const* uv, double* pnt, double (*d1)[3], double (*d2)[2][3], double* normal) const {
  if (pnt) {
    vecLinCom(uv[0], m_x, uv[1], m_y, pnt);
    vecAdd(pnt, m_origin, pnt);
  }
  if (d1) std::copy_n(&m_x.x, 3, d1[0]), std::copy_n(&m_y.x, 3, d1[1]);
  if (d2) std::fill_n(&d2[0][0][0], 12, 0.0);
  if (normal) vecCross(m_x, m_y, normal);
}

Err TestPlaneFace::evaluateAtCenterOfEnvelope(double* pnt, double (*d1)[3], double (*d2)[2][3], double* normal,
                                              double (*)[2]) const {
  evaluate(UV(0, 0), pnt, d1, d2, normal);
  return ERR_SUCCESS;
}

Err TestPlaneFace::projectPntToSurf(double const* pnt, double* uv, double* dist) const {
  UV const foot = project(pnt);
  std::copy_n(&foot.u, 2, uv);
  if (dist) *dist = 0;
  return ERR_SUCCESS;
}

bool TestPlaneFace::facet(FacetCntrl const&, Owner<FacetedTopology>& mesh, bool*, FacetingInfo*) const {
  mesh = FacetedTopology::createFacetedTopology();
  for (GEdgeLoopPntIter iter(*m_pFirstLoop); !iter.isDone(); iter.increment()) {
    double pnt[3];
    evaluate(iter.getUV(), pnt, nullptr, nullptr, nullptr);
    // A fan around point 0: the first two points make no triangle, then four corners give (0, 1,
    // 2) and (0, 2, 3).
    int const i = mesh->addPoint(pnt, nullptr, iter.getUV()), idx[3] = {0, i - 1, i};
    if (i > 1) mesh->addFacet(idx);
  }
  return true;
}

TestPlaneFace* TestBRep::addFace(Arr<XYZ> const& corners) {
  TestPlaneFace* face = new TestPlaneFace;
  m_faces.append(face);
  face->m_origin = corners[0];
  face->m_x = corners[1] - corners[0];
  EXPECT_EQ(face->m_x.unit(), ERR_SUCCESS);
  // v runs towards the last corner, so the angle at corners[0] must be a right one.
  face->m_y = corners.back() - corners[0];
  EXPECT_EQ(face->m_y.unit(), ERR_SUCCESS);
  face->m_pFirstLoop = new GEdgeLoop(face);
  for (int i = 0; i < corners.size(); ++i) {
    XYZ const &start = corners[i], &end = corners[(i + 1) % corners.size()];
    GEdge* edge = findEdge(end, start);
    int const side = edge ? 1 : 0;
    if (!edge) {
      edge = new GEdge;
      edge->m_edgeFlags = EF_FIRST | EF_LAST;
      m_edges.append(edge);
    }
    edge->setFace(side, face);
    // Each end is stored in the edge's own direction. Side 1 runs against it, so this face's end
    // is the edge's start.
    edge->m_first.set(side, face->project(side ? end : start));
    edge->m_last.set(side, face->project(side ? start : end));
    appendEdge(face->m_pFirstLoop, edge);
  }
  return face;
}

GEdge* TestBRep::findEdge(XYZ const& start, XYZ const& end) const {
  for (int i = 0; i < m_edges.size(); ++i) {
    XYZ ends[2];
    if (!m_edges[i]->getEndsXyz(ends[0], ends[1]) && ends[0] == start && ends[1] == end) return m_edges[i];
  }
  return nullptr;
}

void TestBRep::addBox(XYZ const& lo, XYZ const& hi) {
  XYZ c[8];
  for (int i = 0; i < 8; ++i) c[i] = XYZ(i & 1 ? hi.x : lo.x, i & 2 ? hi.y : lo.y, i & 4 ? hi.z : lo.z);
  // Counter-clockwise seen from outside. Each edge occurs twice, once each way, such as 1-0 in the
  // first face and 0-1 in the third, which makes 12 edges.
  int const faces[6][4] = {{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4}, {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}};
  for (auto const& face : faces) {
    Arr<XYZ> corners;
    for (int i : face) corners.append(c[i]);
    addFace(corners);
  }
}

void appendEdge(GEdgeLoop* loop, GEdge* edge) {
  GFace* const face = loop->m_pFace;
  // The loop is itself a link of the ring, after the last edge. Its old m_pPrev must be read
  // before setPrev() replaces it.
  GEdgeBase* const last = loop->m_pPrev;
  edge->setPrev(last, face);
  edge->setNext(loop, face);
  last->setNext(edge, face);
  loop->setPrev(edge, face);
}

GEdge* makeRing(GEdgeLoop* loop, std::vector<UV> const& uvs) {
  GEdge* edge = new GEdge;
  edge->setFace(0, loop->m_pFace);
  edge->m_edgeFlags = EF_FIRST | EF_LAST;
  // The edge closes on itself: it starts and ends at uvs[0], so uvs must not be empty, and the
  // other points lie between.
  edge->m_first = edge->m_last = EdgePnt(uvs[0], nullptr);
  for (size_t i = 1; i < uvs.size(); ++i) edge->m_pnts.append(EdgePnt(uvs[i], nullptr));
  appendEdge(loop, edge);
  return edge;
}
