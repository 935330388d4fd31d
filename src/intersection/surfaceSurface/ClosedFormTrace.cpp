// The intersections that have a closed form, as points from one end to the other.
#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/surfaceSurface/IntersectSurfacesNumeric.h"
#include "intersection/surfaceSurface/IntersectionPiece.h"
#include "pictor/curves/CurveFunctions.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/revolved/SurfRev.h"

static char const A_SOURCE[] = "SurfaceUtil";

namespace {

// The height of a plane's section of a cylinder over the cylinder's angle: a sine.
class CylinderSection {
 public:
  CylinderSection(CylSurf const& cyl, Plane const& plane) : m_radius(cyl.getRadius()) {
    XYZ x, y, z, centre;
    cyl.getVecs(x, y, z, centre);
    XYZ const normal = plane.getNorm();
    double const steepness = vecDot(normal, z);
    m_middle = vecDot(plane.getOrigin() - centre, normal) / steepness;
    m_cos = -m_radius * vecDot(normal, x) / steepness;
    m_sin = -m_radius * vecDot(normal, y) / steepness;
  }

  double getHeight(double u) const { return m_middle + m_cos * std::cos(u) + m_sin * std::sin(u); }

  // The length of the section's second derivative by the angle, at most, between two angles.
  double getDeriv2Bound(double lo, double hi) const {
    double const amplitude = std::hypot(m_cos, m_sin), phase = std::atan2(m_cos, m_sin);
    double const firstPeak = HALF_PI + PI * std::ceil((lo + phase - HALF_PI) / PI) - phase;
    double const share = firstPeak <= hi ? 1 : std::max(std::abs(std::sin(lo + phase)), std::abs(std::sin(hi + phase)));
    return std::hypot(amplitude * share, m_radius);
  }

 private:
  double m_radius, m_middle, m_cos, m_sin;
};

class ClosedFormTracer {
 public:
  ClosedFormTracer(Surface const& s1, Surface const& s2, IntersectionPiece const& piece, TessEpsCntrl const& tol,
                   Arr<EdgePnt>* pnts, bool* isArc)
      : m_s1(s1),
        m_s2(s2),
        m_piece(piece),
        m_start(piece.start.m_pnt),
        m_change(piece.getChange()),
        m_tol(tol),
        m_vertexTol(tol.getVertexEps()),
        m_pnts(pnts),
        m_isArc(isArc) {}

  Err checkInput(bool warn) const {
    bool const needsTessTol = m_s1.surfaceType() != SURF_TYPE_PLANE;
    if (!(m_vertexTol > DOUBLE_EPS) || (needsTessTol && !(m_tol.getTessTol() > DOUBLE_EPS))) {
      if (warn) A_WARN(5, "Invalid tolerance.");
      return ERR_BAD_ARGUMENTS;
    }
    for (EdgePnt const* end : {&m_start, &m_piece.end}) {
      if (getGap(*end) <= m_vertexTol) continue;
      if (warn) A_WARN(5, end == &m_start ? "Start points do not coincide." : "End points do not coincide.");
      return ERR_BAD_ARGUMENTS;
    }
    return ERR_SUCCESS;
  }

  // All that two planes need.
  Err traceChord() {
    m_pnts->append(m_start);
    m_pnts->append(m_piece.end);
    return ERR_SUCCESS;
  }

  Err traceCylinderPlane(CylSurf const& cyl, Plane const& plane) {
    double const steepness = std::abs(vecDot(plane.getNorm(), cyl.getAxis()));
    if (steepness <= TENTH_DEGREE && chordLiesOnFirst()) return traceChord();
    // The plane is parallel to the axis, and the ends lie on two different rulings.
    if (steepness <= DIRECTION_TOL)
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for intersectCylSurfPlaneBetweenPoints.");
    *m_isArc = vecsAreParallel(plane.getNorm(), cyl.getAxis()) != 0;
    if (endsCoincide(cyl.getRadius())) return traceChord();

    double endAngle = 0;
    if (Err const err = findEndAngle(&endAngle)) return err;
    CylinderSection const section(cyl, plane);
    auto const [lo, hi] = std::minmax(m_start[0][0], endAngle);
    return traceRound(endAngle, section.getDeriv2Bound(lo, hi), [&](double, EdgePnt* pnt) {
      (*pnt)[0][1] = section.getHeight((*pnt)[0][0]);
      return projectOnSecond(pnt);
    });
  }

  Err traceConePlane(ConeSurf const& cone, Plane const& plane) {
    if (!m_piece.hasDir) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for intersectConeSurfPlaneBetweenPoints.");
    XYZ const normal = plane.getNorm(), axis = cone.getAxis();
    if (vecsAreOrthogonal(normal, axis))
      return planePntDist(cone.getCenter(), plane.getOrigin(), normal) <= m_vertexTol && chordLiesOnFirst()
                 ? traceChord()
                 : ERR_NOT_APPLICABLE;
    if (!vecsAreParallel(normal, axis)) return ERR_NOT_APPLICABLE;
    *m_isArc = true;
    double const radius = cone.getRadius(m_start[0][1]);
    if (radius <= m_vertexTol) return A_FAIL(ERR_SINGULAR, 5, "Degenerate intersection curve.");
    if (endsCoincide(radius)) return traceChord();
    double const halfTurn = m_piece.start.m_dir[0][0] >= 0 ? PI : -PI;
    return traceCircle(putInRange(m_piece.end[0][0], m_start[0][0] + halfTurn, TWO_PI), radius);
  }

  Err traceSurfRevPlane(SurfRev const& surf, Plane const& plane) {
    double const radius = surf.evaluateRadius(m_start[0][1]);
    if (endsCoincide(radius)) return traceChord();
    if (!vecsAreParallel(plane.getNorm(), surf.getAxis())) return ERR_NOT_APPLICABLE;
    *m_isArc = true;
    double endAngle = 0;
    if (Err const err = findEndAngle(&endAngle)) return err;
    return traceCircle(endAngle, radius);
  }

  // Closed only for a common parallel circle.
  Err traceSurfRevs(SurfRev const& surf1, SurfRev const& surf2) {
    bool const isCoaxial = vecsAreParallel(surf1.getAxis(), surf2.getAxis()) &&
                           linePntDist(surf2.getCenter(), surf1.getCenter(), surf1.getAxis()) <= m_vertexTol;
    if (!isCoaxial || !almostEqual(m_change[0][1], 0) || !almostEqual(m_change[1][1], 0)) return ERR_NOT_APPLICABLE;
    double const radius = surf1.evaluateRadius(m_start[0][1]);
    if (endsCoincide(radius)) return traceChord();
    double endAngle = 0;
    if (Err const err = findEndAngle(&endAngle)) return err;
    double const turn = turnsAlike(surf1, surf2) ? endAngle - m_start[0][0] : m_start[0][0] - endAngle;
    if (traceRound(endAngle, radius, [&](double share, EdgePnt* pnt) {
          for (int side = 0; side < 2; ++side) (*pnt)[side][1] = m_start[side][1];
          (*pnt)[1][0] = m_start[1][0] + share * turn;
          return ERR_SUCCESS;
        }))
      return ERR_FAILURE;
    double& lastAngle = m_pnts->back()[1][0];
    lastAngle = putInRange(lastAngle, m_start[1][0] + turn, TWO_PI);
    return ERR_SUCCESS;
  }

  Err traceCylinders(CylSurf const& cyl1, CylSurf const& cyl2) {
    if (vecsAreParallel(cyl1.getAxis(), cyl2.getAxis()))
      return staysOnRuling(0, cyl1.getRadius()) && staysOnRuling(1, cyl2.getRadius()) ? traceChord()
                                                                                      : ERR_BAD_ARGUMENTS;
    EdgePntVec start = m_piece.start;
    if (!m_piece.hasDir && findStartDir(&start.m_dir)) return ERR_FAILURE;
    return intersectSurfacesNumeric(m_s1, m_s2, start, m_piece.end, m_tol, m_pnts) ? ERR_FAILURE : ERR_SUCCESS;
  }

 private:
  double getGap(EdgePnt const& pnt) const {
    double P1[3], P2[3];
    m_s1.evaluate(pnt[0], P1);
    m_s2.evaluate(pnt[1], P2);
    return vecDist(P1, P2);
  }

  bool chordLiesOnFirst() const {
    double ends[2][3], middle[3], uv[2], dist = UNSET_DOUBLE;
    m_s1.evaluate(m_start[0], ends[0]);
    m_s1.evaluate(m_piece.end[0], ends[1]);
    vecLinCom(0.5, ends[0], 0.5, ends[1], middle);
    Err const err = m_s1.projectPntToSurf(middle, uv, &dist);
    return (!err || err == ERR_SINGULAR) && dist <= m_vertexTol;
  }

  // Ends a whole turn apart don't coincide.
  bool endsCoincide(double radius) const {
    return std::abs(m_change[0][0]) * radius + std::abs(m_change[0][1]) <= m_vertexTol;
  }

  bool staysOnRuling(int side, double radius) const {
    return std::abs(putInRange(m_change[side][0], 0, TWO_PI)) * radius <= m_vertexTol;
  }

  // Where a trace round the first surface ends: at the end's angle, or a turn from it if the asked sense leads there. Without
  // a sense it is the end's angle.
  Err findEndAngle(double* angle) const {
    double const u0 = m_start[0][0], u1 = m_piece.end[0][0], sense = m_piece.hasDir ? m_piece.start.m_dir[0][0] : 0;
    if (m_piece.hasDir && std::abs(sense) <= DOUBLE_EPS) A_WARN(5, "Start u-derivative is unexpectedly small");
    *angle = sense < 0 && u0 <= u1 ? u1 - TWO_PI : sense > 0 && u0 > u1 ? u1 + TWO_PI : u1;
    double const turn = std::abs(*angle - u0);
    if (!(turn > 0)) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid range.");
    if (turn > TWO_PI + DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 5, "Parameter range is too large.");
    return ERR_SUCCESS;
  }

  // Whether growing angles turn the same way.
  static bool turnsAlike(AxialSurface const& surf1, AxialSurface const& surf2) {
    return (vecDot(surf1.getAxis(), surf2.getAxis()) > 0) == (surf1.isRightHanded() == surf2.isRightHanded());
  }

  // A parallel circle of the first surface.
  Err traceCircle(double endAngle, double radius) {
    return traceRound(endAngle, radius, [&](double share, EdgePnt* pnt) {
      (*pnt)[0][1] = std::lerp(m_start[0][1], m_piece.end[0][1], share);
      return projectOnSecond(pnt);
    });
  }

  Err projectOnSecond(EdgePnt* pnt) const {
    double P[3];
    m_s1.evaluate((*pnt)[0], P);
    return m_s2.projectPntToSurf(P, (*pnt)[1]);
  }

  // Goes round the first surface in equal steps. `complete` takes the share of the way and a point that has its angle.
  template <class Complete>
  Err traceRound(double endAngle, double deriv2Bound, Complete const& complete) {
    double const u0 = m_start[0][0];
    int count = 0;
    if (getNumTessPntsFromDeriv2Bnd(m_tol.getTessTol(), deriv2Bound, endAngle - u0, &count)) return ERR_FAILURE;
    count = std::max(count, 3);
    m_pnts->reserve(count);
    m_pnts->append(m_start);
    for (int i = 1; i + 1 < count; ++i) {
      double const share = double(i) / (count - 1);
      EdgePnt pnt;
      pnt[0][0] = std::lerp(u0, endAngle, share);
      if (complete(share, &pnt)) return ERR_FAILURE;
      m_pnts->append(pnt);
    }
    m_pnts->append(m_piece.end);
    m_pnts->back()[0][0] = endAngle;
    return ERR_SUCCESS;
  }

  // Across both normals, into the envelopes where the start lies at the edge of one, else towards the end.
  Err findStartDir(EdgePnt* dir) const {
    double normals[2][3], D1[2][3], along[3], chord[3];
    m_s1.evaluate(m_start[0], nullptr, D1, nullptr, normals[0]);
    m_s2.evaluate(m_start[1], nullptr, nullptr, nullptr, normals[1]);
    *dir = m_change;
    if (vecCrossUnit(normals[0], normals[1], along)) return ERR_SUCCESS;
    vecLinCom(m_change[0][0], D1[0], m_change[0][1], D1[1], chord);
    EdgePnt found;
    if (m_s1.projectVec(m_start[0], along, found[0]) || m_s2.projectVec(m_start[1], along, found[1]))
      return ERR_FAILURE;
    int inwards = getSenseIntoEnvelope(m_s1, m_start[0]), side = 0;
    if (inwards == 0) inwards = getSenseIntoEnvelope(m_s2, m_start[side = 1]);
    double const sense = inwards != 0 ? inwards * found[side][0] : vecDot(along, chord);
    *dir = EdgePnt::linCom(found, sense < 0 ? -1 : 1, found, 0);
    return ERR_SUCCESS;
  }

  // 1 at the envelope's low u, -1 at the high one, else 0.
  static int getSenseIntoEnvelope(Surface const& surface, double const* uv) {
    Envelope envelope;
    if (surface.getEnvelope(&envelope)) return 0;
    return almostEqual(uv[0], envelope[0][0]) ? 1 : almostEqual(uv[0], envelope[1][0]) ? -1 : 0;
  }

  Surface const &m_s1, &m_s2;
  IntersectionPiece const& m_piece;
  EdgePnt const& m_start;
  EdgePnt m_change;  // end less start
  TessEpsCntrl const& m_tol;
  double m_vertexTol;
  Arr<EdgePnt>* m_pnts;
  bool* m_isArc;
};

}

Err traceClosedForm(Surface const& s1, Surface const& s2, IntersectionPiece const& piece, TessEpsCntrl const& tol,
                    Arr<EdgePnt>* pnts, bool* isArc) {
  pnts->clear();
  *isArc = false;
  auto const* const plane1 = surfaceCast<Plane>(&s1);
  auto const* const plane2 = surfaceCast<Plane>(&s2);
  if (plane1 && !plane2) {
    IntersectionPiece swapped = piece;
    swapped.swapSides();
    Err const err = traceClosedForm(s2, s1, swapped, tol, pnts, isArc);
    for (EdgePnt& pnt : *pnts) pnt.swapSides();
    return err;
  }

  ClosedFormTracer tracer(s1, s2, piece, tol, pnts, isArc);
  auto const* const cyl = surfaceCast<CylSurf>(&s1);
  auto const* const cone = surfaceCast<ConeSurf>(&s1);
  auto const* const surfRev = surfaceCast<SurfRev>(&s1);
  auto const* const cyl2 = surfaceCast<CylSurf>(&s2);
  auto const* const surfRev2 = surfaceCast<SurfRev>(&s2);
  bool const hasForm = plane2 ? plane1 || cyl || cone || surfRev : (cyl && cyl2) || (surfRev && surfRev2);
  if (!hasForm) return ERR_NOT_APPLICABLE;
  if (Err const err = tracer.checkInput(plane2 && (cyl || cone))) return err;
  if (plane1) return tracer.traceChord();
  if (cyl) return plane2 ? tracer.traceCylinderPlane(*cyl, *plane2) : tracer.traceCylinders(*cyl, *cyl2);
  if (cone) return tracer.traceConePlane(*cone, *plane2);
  return plane2 ? tracer.traceSurfRevPlane(*surfRev, *plane2) : tracer.traceSurfRevs(*surfRev, *surfRev2);
}
