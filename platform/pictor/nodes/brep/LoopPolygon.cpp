// The polygon of a loop: its corners, what lies in it, its area.
#include <algorithm>
#include <cmath>

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/nodes/brep/GFace.h"
#include "pictor/nodes/brep/LoopEdges.h"

static char const A_SOURCE[] = "GEdge";

template <class Visit>
static void forEachCorner(GEdgeLoop const& loop, Visit const& visit) {
  double const* before = nullptr;
  for (GEdge const* edge : LoopEdges(loop)) {
    int const side = edge->getSide(loop.m_pFace), n = edge->numPnts();
    if (side < 0) return;
    bool const forward = edge->runsWithLoop(side);
    for (int i = 0; i < n; ++i) {
      double const* uv = edge->getPnt(forward ? i : n - 1 - i)[side];
      if (before && vecAlmostEqual2d(before, uv)) continue;
      visit(uv);
      before = uv;
    }
  }
}

// The last side leads back to the first corner, and has no length where the last edge already did.
template <class Visit>
static void forEachSide(GEdgeLoop const& loop, Visit const& visit) {
  double const *first = nullptr, *before = nullptr;
  forEachCorner(loop, [&](double const* uv) {
    if (before)
      visit(before, uv);
    else
      first = uv;
    before = uv;
  });
  if (first) visit(before, first);
}

static Arr<double[2]> getCorners(GEdgeLoop const& loop) {
  Arr<double[2]> corners;
  forEachCorner(loop, [&](double const* uv) { corners.append(uv); });
  if (corners.size() > 1 && vecAlmostEqual2d(corners.front(), corners.back())) corners.remove(corners.size() - 1);
  return corners;
}

GEdgeLoopPntIter::GEdgeLoopPntIter(GEdgeLoop const& loop) : m_corners(getCorners(loop)) {
  if (m_corners.size() > 1) return;
  A_WARN(8, "Invalid number of the GEdgeLoop points [%d].", m_corners.size());
  m_corners.clear();
}

// Points in the polygon

namespace {
// A box around a point that gives way to the sides of a polygon, each side with a margin around it.
class Clearance {
 public:
  Clearance(double const* uv, double (*box)[2], double tol, double (*metric)[2]) : m_uv(uv), m_box(box) {
    m_margin[0] = m_margin[1] = tol;
    if (metric) measureMargins(tol, metric);
    for (int c = 0; c < 2; ++c) m_scale[c] = 1 / std::max(box[1][c] - box[0][c], DOUBLE_EPS);
  }

  void keepClearOf(double const* p, double const* q, int halvings = 16) {
    if (m_isPoint) return;
    double lo[2], hi[2];
    for (int c = 0; c < 2; ++c) {
      lo[c] = std::min(p[c], q[c]) - m_margin[c];
      hi[c] = std::max(p[c], q[c]) + m_margin[c];
      if (lo[c] >= m_box[1][c] || hi[c] <= m_box[0][c]) return;
    }
    if (cutBox(lo, hi)) return;
    // The side runs past the point at a slant, or too close to it.
    bool const slants = p[0] != q[0] && p[1] != q[1];
    if (halvings == 0 || !slants) return shrinkToPoint();
    double const middle[2] = {(p[0] + q[0]) / 2, (p[1] + q[1]) / 2};
    keepClearOf(p, middle, halvings - 1);
    keepClearOf(middle, q, halvings - 1);
  }

 private:
  // A length in space as a difference in u and one in v.
  void measureMargins(double tol, double (*metric)[2]) {
    double const E = metric[0][0], F = metric[0][1], G = metric[1][1], det = E * G - F * F;
    if (det > 1e-12 * E * G) {
      m_margin[0] = tol * std::sqrt(G / det);
      m_margin[1] = tol * std::sqrt(E / det);
    } else {
      m_margin[0] = m_margin[1] = UNSET_DOUBLE;
    }
  }

  // Moves the side of the box that can stay farthest from the point, measured by what the box was at first. Weighing
  // cuts by what each takes away would let the many short sides of a curve gnaw the box to a sliver. False: no cut keeps
  // the point in.
  bool cutBox(double const* lo, double const* hi) {
    double farthest = -1, *bound = nullptr, value = 0;
    auto offer = [&](double* candidate, double to, double dist) {
      if (dist > farthest) farthest = dist, bound = candidate, value = to;
    };
    for (int c = 0; c < 2; ++c) {
      if (lo[c] >= m_uv[c]) offer(&m_box[1][c], lo[c], (lo[c] - m_uv[c]) * m_scale[c]);
      if (hi[c] <= m_uv[c]) offer(&m_box[0][c], hi[c], (m_uv[c] - hi[c]) * m_scale[c]);
    }
    if (bound) *bound = value;
    return bound != nullptr;
  }

  void shrinkToPoint() {
    for (int c = 0; c < 2; ++c) m_box[0][c] = m_box[1][c] = m_uv[c];
    m_isPoint = true;
  }

  double const* m_uv;
  double (*m_box)[2];
  double m_margin[2], m_scale[2];
  bool m_isPoint = false;
};
}

bool GEdgeLoop::pntInsidePolygon(double const* uv, double (*box)[2], double tol, double (*metric)[2]) const {
  double const u = uv[0], v = uv[1];
  bool inside = false;
  auto cross = [&](double const* p, double const* q) {
    if ((p[1] >= v) == (q[1] < v) && (v - p[1]) * (p[0] - q[0]) / (p[1] - q[1]) + p[0] < u) inside = !inside;
  };
  if (box) {
    Clearance clearance(uv, box, tol, metric);
    forEachSide(*this, [&](double const* p, double const* q) {
      cross(p, q);
      clearance.keepClearOf(p, q);
    });
  } else {
    forEachSide(*this, cross);
  }
  return inside;
}

bool GEdgeLoop::pntOnPolygon(double const* uv, double tol) const {
  bool isOn = false;
  forEachSide(*this, [&](double const* p, double const* q) { isOn = isOn || pntOnSegment2d(uv, p, q, tol); });
  return isOn;
}

PntWithinState GEdgeLoop::pntWithin(double const* uv, double tol, GEdge const** edge, double (*box)[2],
                                    double (*metric)[2], FaceContainmentCurveCacheInfo*) const {
  if (edge) *edge = nullptr;
  return PntWithinState(pntInsidePolygon(uv, box, tol, metric));
}

// Loops

namespace {
// Where points lie against a closed polygon. Neighbouring points mostly share the answer through the box around one.
class PolygonTester {
 public:
  PolygonTester(GEdgeLoop const& loop, double tol) : m_loop(loop), m_corners(getCorners(loop)), m_tol(tol) {}

  enum Place { OUTSIDE, INSIDE, TOUCHING };
  Place locate(double const* uv) {
    bool const inBox = m_box[0][0] < uv[0] && uv[0] < m_box[1][0] && m_box[0][1] < uv[1] && uv[1] < m_box[1][1];
    if (inBox) return m_place;
    if (pntOnPolygon(uv, m_corners, m_tol)) return TOUCHING;
    for (int c = 0; c < 2; ++c) m_box[0][c] = -UNSET_DOUBLE, m_box[1][c] = UNSET_DOUBLE;
    return m_place = m_loop.pntInsidePolygon(uv, m_box, m_tol) ? INSIDE : OUTSIDE;
  }

 private:
  GEdgeLoop const& m_loop;
  Arr<double[2]> const m_corners;
  double const m_tol;
  double m_box[2][2] = {{0, 0}, {0, 0}};  // empty
  Place m_place = OUTSIDE;
};
}

Err GEdgeLoop::containsLoop(GEdgeLoop const* other, double tol, bool* contains) const {
  if (!other || !contains || m_isOpen || other->m_isOpen) return ERR_BAD_ARGUMENTS;
  if (LoopEdges(*other).empty() || LoopEdges(*this).empty()) return ERR_BAD_ARGUMENTS;

  *contains = false;
  Envelope const *box = getEnvelope(), *otherBox = other->getEnvelope();
  if (box && otherBox && !(box->pntInside((*otherBox)[0], tol) && box->pntInside((*otherBox)[1], tol)))
    return ERR_SUCCESS;

  Arr<double[2]> const corners = getCorners(*other);
  if (corners.empty()) return ERR_BAD_ARGUMENTS;
  PolygonTester tester(*this, tol);
  bool onlyTouches = true;
  for (auto const& uv : corners) {
    PolygonTester::Place const place = tester.locate(uv);
    if (place == PolygonTester::OUTSIDE) return ERR_SUCCESS;
    if (place == PolygonTester::INSIDE) onlyTouches = false;
  }
  // Corners on the boundary tell nothing: the sides between them may run outside.
  for (int i = 0; onlyTouches && i < corners.size(); ++i) {
    double middle[2];
    vecLinCom2d(0.5, corners[i], 0.5, corners[(i + 1) % corners.size()], middle);
    if (tester.locate(middle) == PolygonTester::OUTSIDE) return ERR_SUCCESS;
  }
  *contains = true;
  return ERR_SUCCESS;
}

double GEdgeLoop::signedAreaOfPolygonWRTCoordSys() const {
  Arr<double[2]> const corners = getCorners(*this);
  double area = 0;
  for (int i = 2; i < corners.size(); ++i) {
    double a[2], b[2];
    vecSub2d(corners[i - 1], corners[0], a);
    vecSub2d(corners[i], corners[0], b);
    area += vecCross2d(a, b) / 2;
  }
  double centre[2];
  if (!m_pFace || area == 0) return area;
  Envelope box = m_envelope;
  if (!box.isSet()) box.updateEnvelopeForPnts(corners);
  if (box.getCenter(centre)) return area;
  double d1[2][3], normal[3];
  m_pFace->evaluate(centre, nullptr, d1, nullptr, nullptr);
  vecCross(d1[0], d1[1], normal);
  return area * vecLength(normal);
}
