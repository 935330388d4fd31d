#include "intersection/surfaceSurface/IntersectSurfacesNumeric.h"

#include <algorithm>
#include <cmath>

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/DifferentialGeometry.h"
#include "intersection/SurfaceQueries.h"
#include "intersection/SurfaceRefinement.h"
#include "intersection/projection/CurveOnSurface.h"
#include "intersection/projection/UVContinuation.h"
#include "intersection/surfaceSurface/IntersectionSpacing.h"
#include "intersection/surfaceSurface/TangencyPoint.h"
#include "pictor/curves/AngleTol.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/nodes/brep/EdgePnt.h"
#include "surfaces/Surface.h"

static char const A_SOURCE[] = "IntersectSurfacesNumeric";

namespace {

constexpr int MAX_STEPS = 10000;
constexpr double LONGEST_STEP = 0.25;
constexpr double LARGEST_TURN = 0.25;  // in radians, over one step
constexpr double CLOSE = 0.1;          // in steps
constexpr double LEAST_COSINE = 0.7;   // of the angle between the direction and the chord of a step
constexpr double SIN_5_DEGREES = 0.08715574274765817;
constexpr double DEGREES_10 = 0.1745, DEGREES_15 = 0.26179938779914913;

bool arePlanes(Surface const* surf1, Surface const* surf2) {
  return surf1->surfaceType() == SURF_TYPE_PLANE && surf2->surfaceType() == SURF_TYPE_PLANE;
}

// One of the surfaces, at the place that the march has reached.
struct MarchSide {
  Surface const* surface;
  bool hasEnvelope = false;  // the march must stay within it
  Envelope envelope;

  double uv[2];
  double P[3], D1[2][3], D2[2][2][3], N[3];
  double firstForm[2][2], secondForm[2][2];
  double uvDir[2];   // of the march, at unit speed in space
  double curvature;  // along it

  void moveTo(double const* place) {
    std::copy_n(place, 2, uv);
    surface->evaluate(uv, P, D1, D2, N);
  }

  // A profile leaves an end at which it rests ever faster, and its speed there says nothing about the way ahead.
  void findPlaceAhead(double step, double* place) const {
    constexpr double LARGEST_GAIN = 100;  // of speed over the step
    for (int i = 0; i < 2; ++i) {
      double const speedSqr = vecDot(D1[i], D1[i]), gain = step * uvDir[i] * vecDot(D1[i], D2[i][i]);
      double const share = gain > LARGEST_GAIN * speedSqr ? 2 / (1 + std::sqrt(1 + 2 * gain / speedSqr)) : 1;
      place[i] = uv[i] + share * step * uvDir[i];
    }
  }

  // The parameters turn over beyond an apex or a pole, while the normal stays. 0: the march stands there.
  double getParamSense() const {
    double const sense = vecVolume(D1[0], D1[1], N);
    return std::abs(sense) <= DOUBLE_EPS ? 0 : sense;
  }
};

// An end that is asked for. It may lie at the start, as on a closed curve, or behind it: then it counts only once the curve
// has turned back towards it.
struct MarchEnd {
  bool counts;
  bool isBehindStart = false;
  double P[3], dir[3];
  double tangent[3];  // of the curve there, in any sense; zero where it isn't clear
};

void findTangentLine(double const* N1, double const* N2, double* tangent) {
  if (vecCrossUnit(N1, N2, tangent)) vecZero(tangent);
}

class Marcher {
 public:
  Marcher(Surface const* surf1, Surface const* surf2, EdgePntVec const& start, Arr<EdgePntVec> const& ends,
          bool ignoreEndDirs, bool findTangency, TessEpsCntrl const& tol)
      : m_start(start),
        m_endPnts(ends),
        m_ignoreEndDirs(ignoreEndDirs),
        m_findTangency(findTangency),
        m_stopsAnywhere(findTangency),
        m_arePlanes(arePlanes(surf1, surf2)),
        m_tol(tol),
        m_vertexTol(tol.getVertexEps()),
        m_chordTol(tol.getTessTol()) {
    m_sides[0].surface = surf1;
    m_sides[1].surface = surf2;
  }

  Err start(bool const (&checkEnvelopes)[2], Arr<bool> const* activeEnds) {
    for (int i = 0; i < 2; ++i)
      if (checkEnvelopes[i])
        if (Err const err = enterEnvelope(&m_sides[i], m_start.m_pnt[i])) return err;
    double dirs[2][3];
    for (int i = 0; i < 2; ++i) {
      m_sides[i].moveTo(m_start.m_pnt[i]);
      vecLinCom(m_start.m_dir[i][0], m_sides[i].D1[0], m_start.m_dir[i][1], m_sides[i].D1[1], dirs[i]);
    }
    std::copy_n(m_sides[0].P, 3, m_startPnt);
    m_startGap = vecDist(m_sides[0].P, m_sides[1].P);
    if (m_startGap > m_vertexTol)
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Inaccurate initial data in intersectSurfacesNumericOLD.");
    if (vecDot(dirs[0], dirs[1]) < -DOUBLE_EPS) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Inconsistent start directions.");
    if (vecUnit(dirs[0], m_tangent, &m_startSpeed)) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Degenerate start direction.");
    m_trace.append(m_start.m_pnt);
    for (int i = 0; i < m_endPnts.size(); ++i) readEnd(m_endPnts[i], !activeEnds || (*activeEnds)[i]);
    return ERR_SUCCESS;
  }

  Err march() {
    for (int i = 0; i < MAX_STEPS || isOnItsWay(i); ++i) {
      if (Err const err = findTangent()) return err;
      if (Err const err = findCurvature()) return err;
      findStep();
      int end = -1;
      if (Err const err = findEnd(&end)) return err;
      if (end >= 0) return finishAtEnd(end);
      bool stop = false;
      if (m_findTangency)
        if (Err const err = findTangencyStop(&stop)) return err;
      if (stop) {
        finishAt(m_tangency.pnt, m_tangency.P);
        return ERR_SUCCESS;
      }
      XYZ const place(m_sides[0].P);
      if (Err const err = advance()) return err;
      m_length += vecDist(place, m_sides[0].P);
      m_trace.append(EdgePnt(m_sides[0].uv, m_sides[1].uv));
    }
    return A_FAIL(ERR_FAILURE, 5, "intersectSurfacesNumericOLD failed to reach an end point.");
  }

  Arr<EdgePnt>& getTrace() { return m_trace; }
  int getEndReached() const { return m_endReached; }
  bool isStoppedAtTangency() const { return m_tangency.isEnd; }
  EdgePnt const& getTangency() const { return m_tangency.pnt; }
  double const* getTangencyPnt() const { return m_tangency.P; }

 private:
  Err enterEnvelope(MarchSide* side, double const* uv) const {
    if (side->surface->getEnvelope(&side->envelope)) return ERR_SUCCESS;
    if (side->envelope.inflate(1.01)) return A_FAIL(ERR_FAILURE, 5, "Cannot inflate surface envelope.");
    if (!pntIsInSurfEnvelope(uv, side->surface, side->envelope, m_vertexTol))
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Start point is not within the surface envelopes.");
    side->hasEnvelope = true;
    return ERR_SUCCESS;
  }

  void readEnd(EdgePntVec const& pnt, bool isActive) {
    MarchEnd& end = m_ends.extend();
    double D1[2][3], N[2][3];
    m_sides[0].surface->evaluate(pnt.m_pnt[0], end.P, D1, nullptr, N[0]);
    m_sides[1].surface->evaluate(pnt.m_pnt[1], nullptr, nullptr, nullptr, N[1]);
    vecLinCom(pnt.m_dir[0][0], D1[0], pnt.m_dir[0][1], D1[1], end.dir);
    findTangentLine(N[0], N[1], end.tangent);
    for (int i = 0; i < 2; ++i)
      if (m_sides[i].surface->isSingularPoint(pnt.m_pnt[i])) vecZero(end.tangent);
    end.counts = isActive && vecDist(end.P, m_startPnt) > m_vertexTol;
  }

  // A march that would never end creeps, leaves the surfaces, comes back to its start or has passed all ends on a line.
  bool isOnItsWay(int numSteps) const {
    constexpr int MOST_STEPS = 100 * MAX_STEPS;
    constexpr double LEAST_HEADWAY = 0.01;  // of a step, on average
    if (numSteps >= MOST_STEPS || m_length < LEAST_HEADWAY * numSteps) return false;
    if (vecDist(m_sides[0].P, m_startPnt) < m_step || isLeavingAllEnds()) return false;
    return std::all_of(m_sides, m_sides + 2, [&](MarchSide const& side) {
      UV uv;
      bool isInside = true;  // as on an unbounded surface
      side.surface->adjustUVForPeriodicities(side.uv, uv);
      (void)side.surface->isPntWithinEnvelope(uv, m_vertexTol, &isInside);
      return isInside;
    });
  }

  // Along a curve that has been dead straight so far: one that bends, as a long ellipse, may turn back to an end.
  bool isLeavingAllEnds() const {
    constexpr double STRAIGHT = 1 - 1e-12;
    return !m_findTangency && vecDist(m_sides[0].P, m_startPnt) > STRAIGHT * m_length &&
           std::none_of(m_ends.begin(), m_ends.end(), [&](MarchEnd const& end) {
             double towards[3];
             vecSub(end.P, m_sides[0].P, towards);
             return end.counts && vecDot(towards, m_tangent) > 0;
           });
  }

  bool isAtStart() const { return m_trace.size() == 1; }

  // The curve runs across both normals. Where they are parallel it goes on as before.
  Err findTangent() {
    double tangent[3];
    vecCross(m_sides[0].N, m_sides[1].N, tangent);
    m_sine = vecLength(tangent);
    if (vecUnit(tangent)) {
      if (isAtStart())
        std::copy_n(m_tangent, 3, tangent);
      else
        vecDecompose(m_tangent, m_sides[0].N, nullptr, tangent);
      if (vecUnit(tangent)) return failAtSingularPoint();
    }
    double const cosine = vecDot(tangent, m_tangent);
    if (std::abs(cosine) <= DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 5, "Sharp turn in intersectSurfacesNumeric.");
    m_sense = cosine < 0 ? -1 : 1;
    vecScale(tangent, m_sense, m_tangent);

    for (int i = 0; i < 2; ++i) {
      MarchSide& side = m_sides[i];
      if (!findVecComponents2(m_tangent, side.D1[0], side.D1[1], side.uvDir)) continue;
      // At an apex or a pole only the start tells how the parameters leave it.
      if (!isAtStart()) return failAtSingularPoint();
      for (int k = 0; k < 2; ++k) side.uvDir[k] = m_start.m_dir[i][k] / m_startSpeed;
    }
    return ERR_SUCCESS;
  }

  static Err failAtSingularPoint() {
    return A_FAIL(ERR_SINGULAR, 5, "intersectSurfacesNumericOLD hit a singular point.");
  }

  // How sharply the curve may bend, judged by the curvatures of both surfaces along it.
  Err findCurvature() {
    for (MarchSide& side : m_sides)
      if (computeFundamentalForms(side.D1, side.D2, side.N, side.firstForm, side.secondForm) ||
          computeNormalCurvature(side.uvDir, side.firstForm, side.secondForm, &side.curvature))
        return ERR_FAILURE;
    double const k0 = m_sides[0].curvature, k1 = m_sides[1].curvature;
    double vector[3];
    m_isNearlyTangent = m_sine <= DOUBLE_EPS;
    if (m_isNearlyTangent) {
      m_sine = 0.9 * SIN_5_DEGREES;
      EdgePntVec pntVec;
      pntVec.set(EdgePnt(m_sides[0].uv, m_sides[1].uv), m_sides[0].uvDir, m_sides[1].uvDir);
      if (computeCurvatureOfSurfInt(m_sides[0].surface, m_sides[1].surface, pntVec, TessEpsCntrl(), vector))
        A_WARN(5, "computeCurvatureOfSurfInt failed; proceeding anyway.");
    } else {
      vecLinCom(k0 / m_sine, m_sides[1].N, -k1 / m_sine, m_sides[0].N, vector);
    }
    m_curvature = std::max({std::abs(k0) / m_sine, std::abs(k1) / m_sine, vecLength(vector)});
    return ERR_SUCCESS;
  }

  // Keeps chords four times nearer to the curve than asked, and what the curve turns over a step small.
  void findStep() {
    m_step = 32 * m_chordTol > m_curvature ? LONGEST_STEP : std::sqrt(2 * m_chordTol / m_curvature);
    if (m_step * m_curvature <= LARGEST_TURN) return;
    double curvatures[2][2], dirs[2][2][3];
    for (int i = 0; i < 2; ++i) {
      MarchSide const& side = m_sides[i];
      if (!computePrincipalCurvatures(side.surface, side.D1, side.firstForm, side.secondForm, curvatures[i], nullptr,
                                      dirs[i]))
        continue;
      warnOnce("Cannot compute reduced step size for surface intersection; proceeding anyway.", &m_warnedOfCurvatures);
      return;
    }
    double largest = 0;
    for (int i = 0; i < 2; ++i)
      for (int k = 0; k < 2; ++k) {
        double const curvature = std::abs(curvatures[i][k]);
        largest = std::max(largest, curvature);
        if (curvature <= DOUBLE_EPS) continue;
        double const share = std::abs(vecDot(m_tangent, dirs[i][k])), limit = LARGEST_TURN / curvature;
        if (share * m_step <= limit + DOUBLE_EPS) continue;
        m_step = limit / share;
        if (m_step >= 2 * m_vertexTol) continue;
        m_step = 2 * m_vertexTol;
        warnOnce("A very small step size seems to be needed for this surface intersection.", &m_warnedOfStep);
      }
    if (largest * m_step * 1.1 > m_sine) m_isNearlyTangent = true;
  }

  static void warnOnce(char const* message, bool* warned) {
    if (!*warned) A_WARN(5, "%s", message);
    *warned = true;
  }

  // The nearest end within a step that the curve runs into.
  Err findEnd(int* found) {
    m_endIsNear = m_endIsBehind = false;
    bool anyLeft = m_stopsAnywhere;
    double shorterStep = m_step, nearest = UNSET_DOUBLE;
    for (int i = 0; i < m_ends.size(); ++i) {
      MarchEnd& end = m_ends[i];
      if (!end.counts) continue;
      anyLeft = true;
      double towards[3];
      vecSub(end.P, m_sides[0].P, towards);
      double const dist = vecLength(towards), ahead = vecDot(towards, m_tangent);
      double const cosine = std::cos(std::min(DEGREES_10, 0.5 * m_step * m_curvature) + DEGREES_15);
      if (isAtStart())
        end.isBehindStart = ahead < -cosine * dist;
      else if (ahead >= 0)
        end.isBehindStart = false;
      if (end.isBehindStart) continue;
      if (dist > m_step) {
        m_endIsNear = m_endIsNear || dist < m_step + m_vertexTol;
        continue;
      }
      if (m_ignoreEndDirs) {
        // The end may lie on another stretch of the curve, or beyond a bend that shorter steps can follow.
        double const aside = std::sqrt(std::max(0.0, dist * dist - ahead * ahead));
        if ((dist > std::max(CLOSE * m_step, 2 * m_vertexTol) || aside > 2 * m_vertexTol) &&
            !isArcTo(end.P, end.tangent)) {
          shorterStep = std::min(shorterStep, dist / 2);
          continue;
        }
      } else {
        double dir[3];
        if (vecUnit(end.dir, dir)) return A_FAIL(ERR_FAILURE, 5, "Singular end point.");
        double const agreement = vecDot(dir, m_tangent);
        if (agreement > -cosine) {
          m_endIsBehind = m_endIsBehind || agreement < -DOUBLE_EPS;
          continue;
        }
      }
      if (isAtStart() && m_ends.size() > 1 && ahead < cosine * dist) continue;
      if (dist >= nearest) continue;
      nearest = dist;
      *found = i;
    }
    if (*found < 0) m_step = shorterStep;
    return anyLeft ? ERR_SUCCESS : A_FAIL(ERR_FAILURE, 5, "There are not any non-coincident end points.");
  }

  Err finishAtEnd(int i) {
    EdgePnt const& pnt = m_endPnts[i].m_pnt;
    double other[3];
    m_sides[1].surface->evaluate(pnt[1], other);
    double const gap = vecDist(m_ends[i].P, other);
    if (gap > m_vertexTol) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "End point is not on intersection curve.");
    if (staysBesideLine() || (m_arePlanes && std::min(m_startGap, gap) <= DOUBLE_EPS)) m_trace.resize(1);
    finishAt(pnt, m_ends[i].P);
    m_endReached = i;
    return ERR_SUCCESS;
  }

  // The last point gives way to an end that is hardly ahead of it.
  void finishAt(EdgePnt const& pnt, double const* P) {
    double towards[3];
    vecSub(P, m_sides[0].P, towards);
    if (m_trace.size() > 1 && (vecLength(towards) < CLOSE * m_step || vecDot(towards, m_tangent) < DOUBLE_EPS))
      m_trace.remove(m_trace.size() - 1);
    EdgePnt end = pnt;
    for (int i = 0; i < 2; ++i) continueUVFrom(m_sides[i].uv, *m_sides[i].surface, end[i]);
    m_trace.append(end);
  }

  // Where the surfaces touch within the step, the march ends, unless they do so all along.
  Err findTangencyStop(bool* stop) {
    bool const wasOnTangency = m_tangency.isHere;
    if (m_sine > SIN_5_DEGREES) {
      m_hasCrossed = true;
      if (!m_isNearlyTangent) return ERR_SUCCESS;
    }
    bool isFound = false, isOnTangency = false;
    double dist = UNSET_DOUBLE, gap = UNSET_DOUBLE;
    if (locateNearbyTangencyPoint(m_sides[0].surface, m_sides[1].surface, m_sides[0].uv, m_sides[1].uv, m_tol, &isFound,
                                  &isOnTangency, &m_tangency.pnt, m_tangency.P, &dist, &gap))
      return ERR_FAILURE;
    if (!m_hasCrossed) m_hasCrossed = !(isFound && isOnTangency);
    m_tangency.isHere = isFound && isOnTangency && dist < m_vertexTol;
    if (wasOnTangency && m_tangency.isHere && !m_hasCrossed) {
      m_findTangency = false;
      return ERR_SUCCESS;
    }
    if (!isFound || dist > m_step) return ERR_SUCCESS;
    if (m_endIsNear && dist > m_step - m_vertexTol && dist > m_vertexTol) {
      m_step = dist - 0.25 * m_vertexTol;
      return ERR_SUCCESS;
    }
    double const fromStart = vecDist(m_startPnt, m_tangency.P);
    if (fromStart <= m_vertexTol) return ERR_SUCCESS;
    if (dist + m_vertexTol > fromStart) {
      constexpr double LEAST_AHEAD = 0.5017453292519943;  // cosine of about 60 degrees
      double towards[3];
      vecSub(m_tangency.P, m_sides[0].P, towards);
      if (!vecUnit(towards) && vecDot(towards, m_tangent) < LEAST_AHEAD) return ERR_SUCCESS;
    }
    if (m_endIsBehind && gap > 0.1 * m_vertexTol) return ERR_SUCCESS;
    *stop = m_tangency.isEnd = true;
    return ERR_SUCCESS;
  }

  Err advance() {
    constexpr int MAX_ATTEMPTS = 5;
    for (MarchSide const& side : m_sides)
      if (side.hasEnvelope && !side.envelope.pntInside(side.uv, DOUBLE_EPS))
        return A_FAIL(ERR_FAILURE, 5, "Intersection curve wandered outside envelope.");
    if (staysBesideLine()) {
      for (MarchSide& side : m_sides) {
        double uv[2];
        vecLinCom2d(1, side.uv, m_step, side.uvDir, uv);
        side.moveTo(uv);
      }
      return ERR_SUCCESS;
    }
    double step = m_step;
    // Beside a pole a step in the parameters means little until it is shorter than the way to the pole.
    for (int attempt = 1; attempt <= MAX_ATTEMPTS || step > m_vertexTol; ++attempt, step /= 2) {
      EdgePnt uvs;
      for (int i = 0; i < 2; ++i) m_sides[i].findPlaceAhead(step, uvs[i]);
      if (refineSurfIntPoint(m_sides[0].surface, m_sides[1].surface, uvs[0], uvs[1], uvs[0], uvs[1], nullptr,
                             m_tangent))
        continue;
      MarchSide next[2] = {m_sides[0], m_sides[1]};
      for (int i = 0; i < 2; ++i) next[i].moveTo(uvs[i]);
      if (!isBranchKept(next, step, attempt >= MAX_ATTEMPTS)) continue;
      if (hasPassedSingularPoint(next)) {
        // The curve may run past it, or turn just before it.
        if (step <= m_vertexTol) return failAtSingularPoint();
        --attempt;
        continue;
      }
      // Beside a pole a step may lead round it many times.
      for (int i = 0; i < 2; ++i) continueUVFrom(m_sides[i].uv, *m_sides[i].surface, next[i].uv);
      if (step > m_vertexTol && (goesFarRound(0, next[0].uv) || goesFarRound(1, next[1].uv))) {
        --attempt;
        continue;
      }
      turnAlongChord(next[0].P);
      std::copy_n(next, 2, m_sides);
      return ERR_SUCCESS;
    }
    return A_FAIL(ERR_FAILURE, 5, "Too many iterations trying to refine intersection point.");
  }

  // Planes that meet at a flat angle are within tolerance of each other far from their line, which may lie outside the faces.
  // The trace leaves its ends for the line only where neither lies on it and the angle is too small to show at an edge: there
  // the chord may run along one.
  bool staysBesideLine() const {
    double cross[3];
    vecCross(m_sides[0].N, m_sides[1].N, cross);
    return m_arePlanes && vecLength(cross) > getAngleTol(m_tol);
  }

  // After a step round a tight bend the old direction may point against the new one. The chord halves the turn.
  void turnAlongChord(double const* P) {
    constexpr double STRAIGHT = 0.9;
    double chord[3];
    vecSub(P, m_sides[0].P, chord);
    if (vecUnit(chord)) return;
    double const cosine = vecDot(chord, m_tangent);
    if (cosine >= LEAST_COSINE && cosine < STRAIGHT) vecLinCom(2 * cosine, chord, -1, m_tangent, m_tangent);
  }

  // By a quarter turn or more, after which the other way round would be as likely.
  bool goesFarRound(int side, double const* uv) const {
    for (int i = 0; i < 2; ++i) {
      double period = 0;
      if (m_sides[side].surface->isParamCyclic(i, &period) && std::abs(uv[i] - m_sides[side].uv[i]) > period / 4) {
        return true;
      }
    }
    return false;
  }

  bool hasPassedSingularPoint(MarchSide const (&next)[2]) const {
    return m_sides[0].getParamSense() * next[0].getParamSense() < 0 ||
           m_sides[1].getParamSense() * next[1].getParamSense() < 0;
  }

  // The refinement may have jumped to another branch, or over a hairpin bend.
  bool isBranchKept(MarchSide const (&next)[2], double step, bool isLastAttempt) const {
    double towards[3], tangent[3];
    vecSub(next[0].P, m_sides[0].P, towards);
    if (vecDot(towards, m_tangent) <= 0 || vecLength(towards) > 1.5 * step) return false;
    findTangentLine(next[0].N, next[1].N, tangent);
    return isLastAttempt || (isArcTo(next[0].P, tangent) && (!hasTurnedOver(next, towards) || isCrossingNear(step)));
  }

  // Along a branch the normals keep their order about its direction. They change it where branches cross.
  bool hasTurnedOver(MarchSide const (&next)[2], double const* towards) const {
    constexpr double LEAST_SINE = 1e-3;  // below it the order is left to chance
    double cross[3];
    vecCross(next[0].N, next[1].N, cross);
    return std::min(m_sine, vecLength(cross)) > LEAST_SINE && vecDot(cross, towards) * m_sense < 0;
  }

  bool isCrossingNear(double step) const {
    bool isFound = false;
    double dist = UNSET_DOUBLE;
    return !locateNearbyTangencyPoint(m_sides[0].surface, m_sides[1].surface, m_sides[0].uv, m_sides[1].uv, m_tol,
                                      &isFound, nullptr, nullptr, nullptr, &dist, nullptr) &&
           isFound && dist <= 1.5 * step;
  }

  // Whether a flat arc leads from here to a point with a given tangent: its chord halves the turn.
  bool isArcTo(double const* P, double const* tangent) const {
    constexpr double LEAST_AGREEMENT = 0.9;
    double chord[3], expected[3], length = 0;
    vecSub(P, m_sides[0].P, chord);
    if (vecUnit(chord, chord, &length)) return true;
    double const cosine = vecDot(chord, m_tangent), sine = std::sqrt(std::max(0.0, 1 - cosine * cosine));
    if (cosine < LEAST_COSINE || length * sine / (1 + cosine) > m_chordTol) return false;
    vecLinCom(2 * cosine, chord, -1, m_tangent, expected);
    return vecIsNull(tangent) || std::abs(vecDot(expected, tangent)) > LEAST_AGREEMENT;
  }

  MarchSide m_sides[2];
  EdgePntVec const& m_start;
  Arr<EdgePntVec> const& m_endPnts;
  Arr<MarchEnd> m_ends;
  bool m_ignoreEndDirs;
  bool m_findTangency;         // until the surfaces turn out to touch all along
  bool const m_stopsAnywhere;  // needs no end
  bool const m_arePlanes;
  TessEpsCntrl const& m_tol;
  double m_vertexTol, m_chordTol;

  Arr<EdgePnt> m_trace;
  double m_startPnt[3];
  double m_startGap = 0;    // between the surfaces
  double m_startSpeed = 1;  // of the given direction
  double m_length = 0;      // of the way so far
  double m_tangent[3];
  int m_sense = 1;  // of the tangent against the product of the normals

  // Of the current step.
  double m_sine = 0;  // of the angle between the normals
  double m_curvature = 0, m_step = 0;
  bool m_isNearlyTangent = false;
  bool m_endIsNear = false;    // just beyond the step
  bool m_endIsBehind = false;  // within the step, but rather passed by than run into

  bool m_hasCrossed = false;  // the surfaces don't touch all along
  struct {
    EdgePnt pnt;
    double P[3] = {0, 0, 0};
    bool isHere = false, isEnd = false;
  } m_tangency;
  int m_endReached = -1;
  bool m_warnedOfCurvatures = false, m_warnedOfStep = false;
};

// A curve reached in one step may still bend.
Err addThirdPointIfNecessary(Surface const* surf1, Surface const* surf2, Arr<EdgePnt>* pnts, bool isArc) {
  if (pnts->size() > 2 || arePlanes(surf1, surf2)) return ERR_SUCCESS;
  EdgePnt const between = EdgePnt::linCom((*pnts)[0], 0.5, (*pnts)[1], 0.5);
  EdgePnt middle = between;
  bool isStraight = false;
  if (refineSurfIntPoint(surf1, surf2, middle[0], middle[1], middle[0], middle[1], &isStraight) && !isArc)
    return ERR_FAILURE;
  // Beside a pole the refinement may go round it many times.
  continueUVFrom(between[0], *surf1, middle[0]);
  continueUVFrom(between[1], *surf2, middle[1]);
  if (!isStraight || isArc) pnts->insert(1, middle);
  return ERR_SUCCESS;
}

}

Err intersectSurfacesNumeric(Surface const* surf1, Surface const* surf2, EdgePntVec const& startPnt,
                             Arr<EdgePntVec> const& endPnts, Arr<bool> const* activeEndPnts, bool ignoreEndDirs,
                             bool checkEnvelope1, bool checkEnvelope2, TessEpsCntrl const& tol, Arr<EdgePnt>* pPnts,
                             int* pEndPntIndex, bool* pIsArc, bool* pStoppedAtATangencyPoint, EdgePnt* pTangencyEP,
                             double* pTangencyPnt) {
  if (pPnts) pPnts->clear();
  if (pEndPntIndex) *pEndPntIndex = -1;
  if (pIsArc) *pIsArc = false;
  if (pStoppedAtATangencyPoint) *pStoppedAtATangencyPoint = false;
  if (pTangencyEP) *pTangencyEP = EdgePnt();
  if (pTangencyPnt) vecZero(pTangencyPnt);
  bool const needsEnd = !pStoppedAtATangencyPoint;
  if (!surf1 || !surf2 || !pPnts) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to intersectSurfacesNumeric.");
  if (needsEnd && (pTangencyEP || pTangencyPnt))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input: pStoppedAtATangencyPoint is null but pTangencyEP is not null.");
  if (needsEnd && endPnts.empty())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "No candidate end points for intersectSurfacesNumericOLD.");
  if (needsEnd && activeEndPnts && activeEndPnts->find(true) < 0)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "No active candidate end points for intersectSurfacesNumericOLD.");
  if (activeEndPnts && activeEndPnts->size() != endPnts.size())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for intersectSurfacesNumericOLD.");
  if (!(tol.getTessTol() > DOUBLE_EPS) || !(tol.getVertexEps() > DOUBLE_EPS))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid tolerances.");

  Marcher marcher(surf1, surf2, startPnt, endPnts, ignoreEndDirs, !needsEnd, tol);
  if (Err const err = marcher.start({checkEnvelope1, checkEnvelope2}, activeEndPnts)) return err;
  if (Err const err = marcher.march()) return err;
  if (pEndPntIndex) *pEndPntIndex = marcher.getEndReached();
  if (marcher.isStoppedAtTangency()) {
    *pStoppedAtATangencyPoint = true;
    if (pTangencyEP) *pTangencyEP = marcher.getTangency();
    if (pTangencyPnt) std::copy_n(marcher.getTangencyPnt(), 3, pTangencyPnt);
  }

  Arr<EdgePnt>& trace = marcher.getTrace();
  bool const isArc = intCrvIs3DArc(surf1, surf2, trace);
  if (addThirdPointIfNecessary(surf1, surf2, &trace, isArc) ||
      uniformizeSurfIntPnts(surf1, surf2, trace, pPnts, /*adjustCount=*/true, /*noRefine=*/false))
    return ERR_FAILURE;
  if (pIsArc) *pIsArc = isArc;
  return ERR_SUCCESS;
}

Err intersectSurfacesNumeric(Surface const& surf1, Surface const& surf2, EdgePntVec const& start, EdgePnt const& end,
                             TessEpsCntrl const& tol, Arr<EdgePnt>* pnts, bool* isArc) {
  Arr<EdgePntVec> ends(1);
  ends[0].m_pnt = end;
  return intersectSurfacesNumeric(&surf1, &surf2, start, ends, nullptr, /*ignoreEndDirs=*/true,
                                  /*checkEnvelope1=*/false, /*checkEnvelope2=*/false, tol, pnts, nullptr, isArc);
}
