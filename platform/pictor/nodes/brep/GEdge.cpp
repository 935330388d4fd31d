/*
 * Supplies what edges share, working from their stored points. A point is kept as (u, v) on the
 * faces at both sides, and positions in space come from passing one side's (u, v) to that side's
 * face. The side also indexes the faces and the ring links, so these must change together.
 * Projections and refined evaluations just report failure here.
 */
#include "pictor/nodes/brep/GEdge.h"

#include <algorithm>
#include <cmath>

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/nodes/brep/GFace.h"

static char const A_SOURCE[] = "GEdge";

A_VALUE_CLASS(EdgePnt, ADDTable{8, 0, {A_FIELD(EdgePnt, m_uv)}})
A_CLASS(GEdgeBase, ADDTable{8, 0, {}})

static bool hasFirstWithLast(void const* edge) {
  // Refuses an edge that has a last point but no first one; the other three combinations of the
  // two flags pass.
  return (static_cast<GEdge const*>(edge)->m_edgeFlags & (EF_FIRST | EF_LAST)) != EF_LAST;
}
A_CLASS(GEdge,
        ADDTable{8,
                 0,
                 {A_FIELD(GEdge, m_face), A_FIELD(GEdge, m_next), A_FIELD(GEdge, m_prev), A_FIELD(GEdge, m_first),
                  A_FIELD(GEdge, m_last), A_FIELD(GEdge, m_pnts), A_FIELD(GEdge, m_edgeFlags)},
                 {},
                 nullptr,
                 hasFirstWithLast})

EdgePnt EdgePnt::linCom(EdgePnt const& a, double s, EdgePnt const& b, double t) {
  EdgePnt out;
  for (int side = 0; side < 2; ++side) vecLinCom2d(s, a[side], t, b[side], out[side]);
  return out;
}

GEdge::GEdge() = default;
GEdge::~GEdge() = default;

GNodeType GEdge::getGNodeType() const { return GNT_EDGE; }
void GEdge::internalAllocViewSpecificData() const {}
void GEdge::internalFreeViewSpecificData() const {}
void* GEdge::getViewSpecificData() const { return nullptr; }
bool GEdge::isLoop() const { return false; }

Err GEdge::projectPnt(double const*, double*, EdgePnt*, double*) const { return ERR_FAILURE; }
Err GEdge::projectUVPnt(GFace const*, double const*, double*, double*, EdgeProjectPntCurveCacheInfo*) const {
  return ERR_FAILURE;
}
Err GEdge::evalxyz(double, double*, double*, double*) const { return ERR_FAILURE; }
Err GEdge::evalRefinedUVDirs(double, EdgePnt const&, EdgePntVec*, bool) const { return ERR_FAILURE; }
Err GEdge::evalRefinedDir(double, EdgePnt const*, int, double*, EdgePntVec*, bool*) const { return ERR_FAILURE; }
Err GEdge::findExtremaInDirection(double const*, TessEpsCntrl const&, double*, double const*) const {
  return ERR_FAILURE;
}
Err GEdge::evalRefinedEdgePointForGraphics(double*, double*, double*, double*) const { return ERR_FAILURE; }

// Points

void GEdge::getEdgePnts(bool, Arr<EdgePnt>* out) const { getEdgePnts(out); }

void GEdge::getEdgePnts(Arr<EdgePnt>* out) const {
  int const n = numPnts();
  out->clear();
  out->reserve(n);
  for (int i = 0; i < n; ++i) out->append(getPnt(i));
}

EdgePnt const& GEdge::getEdgePntAlongFaceLoop(GFace const* face, int i) const {
  // Where the edge runs against the loop the count goes backwards: of 5 points, number 0 along the
  // loop is stored point 4.
  return getPnt(runsWithLoop(getSide(face)) ? i : numPnts() - 1 - i);
}

Err GEdge::getEdgePntXyz(int i, int side, double xyz[3]) const {
  if (i < 0 || i >= numPnts()) return ERR_BAD_ARGUMENTS;
  // A side that is out of range or has no face gives way to one that has, as both describe the
  // same point in space.
  if (side < 0 || side > 1 || !m_face[side]) side = m_face[0] ? 0 : 1;
  if (!m_face[side]) return ERR_FAILURE;
  m_face[side]->evaluate(getPnt(i)[side], xyz, nullptr, nullptr, nullptr);
  return ERR_SUCCESS;
}

Err GEdge::getEdgePntXyz(int i, double xyz[3]) const { return getEdgePntXyz(i, 0, xyz); }

Err GEdge::getEndsXyz(double start[3], double end[3]) const {
  // An edge without points fails here already, since index 0 is out of range.
  Err const err = getEdgePntXyz(0, start);
  return err ? err : getEdgePntXyz(numPnts() - 1, end);
}

Err GEdge::evaluatePnts(Arr<double[3]>* out) const {
  int const n = numPnts();
  out->clear();
  out->reserve(n);
  // The entry is added before it is evaluated, so after an error the list is incomplete and not to
  // be used.
  for (int i = 0; i < n; ++i)
    if (Err const err = getEdgePntXyz(i, out->extend())) return err;
  return n > 0 ? ERR_SUCCESS : ERR_FAILURE;
}

Err GEdge::evaluatePnts(double t0, double t1, Arr<double[3]>* out) const {
  out->clear();
  int const side = m_face[0] ? 0 : 1, n = numPnts();
  if (!m_face[side] || n == 0) return ERR_FAILURE;

  auto append = [&](double const* uv) { m_face[side]->evaluate(uv, out->extend(), nullptr, nullptr, nullptr); };
  auto appendAt = [&](double t) {
    EdgePnt pnt;
    if (Err const err = evalUV(t, &pnt)) return err;
    append(pnt[side]);
    return ERR_SUCCESS;
  };
  if (Err const err = appendAt(t0)) return err;
  // The margin keeps out stored points that coincide with an end, which would otherwise appear
  // twice.
  double const lo = std::min(t0, t1) + DOUBLE_EPS, hi = std::max(t0, t1) - DOUBLE_EPS;
  // Stored point i stands at parameter i / (n - 1), and a single point would divide by zero. With
  // 5 points, going from 0.3 to 0.8 yields 0.3, 0.5, 0.75, 0.8; going from 0.8 to 0.3 yields the
  // same in reverse.
  for (int k = 0; k < n && n > 1; ++k) {
    int const i = t0 <= t1 ? k : n - 1 - k;
    double const t = double(i) / (n - 1);
    if (t > lo && t < hi) append(getPnt(i)[side]);
  }
  return appendAt(t1);
}

int GEdge::appendPnts2(Arr<double[2]>* uvs, bool reversed, int, int side) const {
  A_REQUIRE(side == 0 || side == 1, 0);
  int const n = numPnts();
  // Adds to what the list holds, so calls for successive edges build up one outline.
  for (int i = 0; i < n; ++i) uvs->append(getPnt(reversed ? n - 1 - i : i)[side]);
  return n;
}

double GEdge::approxLength() const {
  Arr<double[3]> pnts;
  // Callers can't tell an edge that failed to evaluate from one of no length: both give 0.
  if (evaluatePnts(&pnts)) return 0;
  double length = 0;
  for (int i = 1; i < pnts.size(); ++i) length += vecDist(pnts[i - 1], pnts[i]);
  return length;
}

Err GEdge::transformEdgePnts(int side, TrfUV const& trf) {
  if (side != 0 && side != 1) return ERR_BAD_ARGUMENTS;
  // Works on a copy, so a point that can't be transformed leaves the whole edge and its flags as
  // they were.
  Arr<EdgePnt> pnts;
  getEdgePnts(&pnts);
  for (EdgePnt& pnt : pnts)
    if (Err const err = trf.transformPoint(pnt[side])) return err;
  for (int i = 0; i < pnts.size(); ++i) getPnt(i) = pnts[i];
  m_edgeFlags &= ~EF_ARC;
  return ERR_SUCCESS;
}

Err GEdge::reverseParametrization() {
  std::reverse(m_pnts.begin(), m_pnts.end());
  // The ring links stay, and toggling EF_FLIPPED records that the points now run the other way.
  // Reversing twice restores the edge.
  if (m_edgeFlags & EF_LAST) std::swap(m_first, m_last);
  m_edgeFlags ^= EF_FLIPPED;
  return ERR_SUCCESS;
}

// Faces and rings

void GEdge::setNext(GEdgeBase* node, GFace* face) {
  // Links are filed by side, so the face must already be set on the edge before its ring is
  // linked.
  int const side = getSide(face);
  A_REQUIRE(side >= 0);
  m_next[side] = node;
}

void GEdge::setPrev(GEdgeBase* node, GFace* face) {
  int const side = getSide(face);
  A_REQUIRE(side >= 0);
  m_prev[side] = node;
}

GFace* GEdge::getFace(int side) const {
  if (side < 0)
    return A_FAIL(nullptr, 8, "Invalid GFace index (-1) on GEdge. Most probably GEdge does not have any GFace.");
  A_REQUIRE(side < 2, nullptr);
  return m_face[side];
}

void GEdge::setFace(int side, GFace* face) {
  A_REQUIRE(side == 0 || side == 1);
  m_face[side] = face;
}

void GEdge::swapSides() {
  // A seam stands in its ring with its side-0 links and points, whatever is exchanged: there is nothing to swap.
  if (m_face[0] && m_face[0] == m_face[1]) return;
  // Exchanged as a whole: anything left behind would pair a face with the links or the (u, v) of
  // the other one.
  std::swap(m_face[0], m_face[1]);
  std::swap(m_next[0], m_next[1]);
  std::swap(m_prev[0], m_prev[1]);
  m_first.swapSides();
  m_last.swapSides();
  for (EdgePnt& pnt : m_pnts) pnt.swapSides();
  m_edgeFlags ^= EF_FLIPPED;
}

GEdgeLoop* GEdge::previousGEdgeBaseIsLoop(GFace const* face) const {
  int const side = getSide(face);
  // Null when the face isn't at this edge, when nothing is linked, or when an ordinary edge comes
  // before. The cast relies on isLoop().
  GEdgeBase* const before = side < 0 ? nullptr : m_prev[side];
  return before && before->isLoop() ? static_cast<GEdgeLoop*>(before) : nullptr;
}

// Shape in the parameter plane

bool GEdge::lineOnFace(int side) const {
  int const n = numPnts();
  A_REQUIRE(side == 0 || side == 1, false);
  if (n <= 2) return n == 2;
  double dir[2];
  vecSub2d(m_last[side], m_first[side], dir);
  // Ends that coincide give no direction, so a closed edge with inner points is not a line.
  if (vecUnit2d(dir)) return false;
  return std::all_of(m_pnts.begin(), m_pnts.end(), [&](EdgePnt const& pnt) {
    double toPnt[2];
    vecSub2d(pnt[side], m_first[side], toPnt);
    // As dir has length 1, the cross product is the distance from the line. With ends (0, 0) and
    // (4, 0), the point (2, 0.5) is 0.5 away and fails.
    return std::fabs(vecCross2d(dir, toPnt)) <= DOUBLE_EPS;
  });
}

Err GEdge::calculateEnvelope(int side, Envelope* out) const {
  if (side != 0 && side != 1) return ERR_BAD_ARGUMENTS;
  out->unset();
  // Only stored points count, so a curve that bulges between them can reach outside the envelope.
  for (int i = 0, n = numPnts(); i < n; ++i) out->updateEnvelopeForPnt(getPnt(i)[side]);
  return out->isSet() ? ERR_SUCCESS : ERR_FAILURE;
}

Err GEdge::computeSegmentEnvelope(int segment, int side, Envelope* out) const {
  // Segment i joins points i and i + 1, so n points have segments 0 to n - 2 and fewer than two
  // points have none.
  if (side < 0 || side > 1 || segment < 0 || segment > numPnts() - 2) return ERR_BAD_ARGUMENTS;
  out->unset();
  out->updateEnvelopeForPnt(getPnt(segment)[side]);
  out->updateEnvelopeForPnt(getPnt(segment + 1)[side]);
  return ERR_SUCCESS;
}

int GEdge::getKind() const { return 0; }

bool edgeIsDegenerate(GEdge const* edge, TessEpsCntrl const& eps) {
  Arr<double[3]> pnts;
  // An edge that can't be evaluated counts as not degenerate.
  if (!edge || edge->evaluatePnts(&pnts)) return false;
  double const tol = eps.getVertexEps();
  // Measured in space: an edge along the pole of a sphere is degenerate here although its (u, v)
  // differ, while edgeIsDegenInFace() compares the (u, v) and says no.
  return std::all_of(pnts.begin(), pnts.end(), [&](auto const& pnt) { return vecDist(pnt, pnts[0]) <= tol; });
}

bool edgeIsDegenInFace(GEdge const* edge, GFace const* face) {
  int const side = edge ? edge->getSide(face) : -1;
  if (side < 0 || edge->numPnts() == 0) return false;
  for (int i = 1; i < edge->numPnts(); ++i)
    if (vecDist2d(edge->getPnt(i)[side], edge->m_first[side]) > DOUBLE_EPS) return false;
  return true;
}

bool betterTesselationOfConcaveSurfaces() { return true; }
