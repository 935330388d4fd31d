// The march along a silhouette: predict a step, pull its end back onto the silhouette, look for an end point or a cusp.
#include "VHLR/shared/FacingViewer.h"
#include "VHLR/silhouettes/GenericSilhouetteGenerator.h"
#include "VHLR/silhouettes/HLRFindSplit.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/DifferentialGeometry.h"
#include "intersection/SurfaceRefinement.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/draw/SilhouetteViewInfo.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "SilhouetteGenerator";

namespace {

constexpr int MAX_STEPS = 1000;
constexpr int MAX_ATTEMPTS = 10;
constexpr int MAX_TURN_HALVINGS = 10;
constexpr int MAX_ITS = 15;
constexpr double MAX_TURN = 0.39269908169872375;      // of the tangent within a step: an eighth of PI
constexpr double MAX_STRETCH = 1.01;                  // of a corrected step
constexpr double MAX_INVISIBLE_STRETCH = 1.15;        // where it can't be seen on the display
constexpr double VISIBLE_SHARE = 0.3;                 // of the smallest display distance
constexpr double CAPTURE_ANGLE = 0.7853981633974475;  // between a step and the way out at an end point
constexpr double MAX_FLAT_STEP = 2;                   // where the surface bends only across it, in steps along the bend
constexpr double MAX_GROWTH = 2;                      // from step to step, without a look at what lies between
constexpr double PLACE_BETWEEN = 0.4;                 // halfway an even wave may be as straight as at its ends
constexpr double MAX_EXCESS = 1.2;                    // of a step over what the surface asks for there
constexpr int EXPECTED_POINTS = 100;

// The share of a step after which it leaves the envelope, grown by tol.
Err restrictStepToFaceEnv(Envelope const& env, UV const& uv, UV const& duv, double tol, double* factor) {
  if (tol <= DOUBLE_EPS) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to restrictStepToFaceEnv.");
  *factor = 1;
  double share = 1;
  for (int i = 0; i < 2; ++i) {
    double const toLow = env[0][i] - tol - uv[i], toHigh = env[1][i] + tol - uv[i];
    bool const leavesLow = duv[i] < -DOUBLE_EPS && toLow > duv[i];
    bool const leavesHigh = duv[i] > DOUBLE_EPS && toHigh < duv[i];
    if (!leavesLow && !leavesHigh) continue;
    double const toBound = leavesLow ? toLow : toHigh;
    share = std::min(share, std::abs((std::abs(toBound) <= tol ? tol : toBound) / duv[i]));
  }
  if (share < DOUBLE_EPS) return ERR_FAILURE;
  *factor = share;
  return ERR_SUCCESS;
}

class CurveTracer {
 public:
  CurveTracer(GenericSilhouetteGenerator* generator, SilStartPoint const& start, Arr<SilStartPoint> const& ends,
              Arr<Arr<XYZ>>* points, Arr<Arr<double[2]>>* uvs)
      : m_generator(generator),
        m_view(*generator->getViewInfo()),
        m_surface(generator->getFace()->getSurface()),
        m_vertexEps(generator->getTols().getVertexEps()),
        m_tessTol(generator->getStepTol()),
        m_start(start),
        m_ends(ends),
        m_points(points),
        m_uvs(uvs),
        m_uv(start.uv),
        m_dirUV(start.dirUV),
        m_xyz(start.xyz),
        m_curvature(start.curvature),
        m_lastLength(m_tessTol),
        m_isNearStartOnExtraEdge(start.onExtraEdge) {
    (void)generator->getFace()->getEnvelope(&m_env);
    openLists();
  }

  Err trace(int* endIdx) {
    append(m_uv, m_xyz);
    m_isSeen = !m_view.viewDependentDetail ||
               std::any_of(m_ends.begin(), m_ends.end(), [&](SilStartPoint const& end) { return isSeenFar(end.xyz); });
    Err const err = follow(endIdx);
    if (m_isSeen) return err;
    // All of it stays next to the start.
    m_points->clear();
    m_uvs->clear();
    openLists();
    append(m_start.uv, m_start.xyz);
    return ERR_SUCCESS;
  }

 private:
  Err follow(int* endIdx) {
    // Shorter steps lead as far.
    int const maxSteps = int(std::lround(MAX_STEPS * std::sqrt(m_generator->getTols().getTessTol() / m_tessTol)));
    for (m_numSteps = 0; m_numSteps < maxSteps; ++m_numSteps) {
      bool isDone = false;
      if (makeStep(endIdx, &isDone)) return ERR_FAILURE;
      if (isDone) return ERR_SUCCESS;
    }
    return A_FAIL(ERR_FAILURE, 5, "GenericSilhouetteGenerator::traceSilhouetteCurve: Failed to converge to endpoint.");
  }

  struct Step {
    UV duv;  // as predicted, and shortened until it could be corrected
    XYZ dxyz;
    XYZ unitDir;
    UV uv;  // where it ends
    XYZ xyz;
    UV dirUV;  // of the silhouette there
    double curvature = 0;

    void halve() {
      duv = duv * 0.5;
      dxyz = dxyz * 0.5;
    }
  };

  bool isSeenFar(XYZ const& xyz) const {
    return m_view.getDisplayDistance(m_start.xyz, xyz) >= m_view.minDisplayDistance;
  }

  Err makeStep(int* endIdx, bool* isDone) {
    Step step;
    if (predict(&step) || correct(&step)) return ERR_FAILURE;
    if (m_isNearStartOnExtraEdge && m_numSteps > 0 &&
        vecDistSqr(m_xyz, m_start.xyz) > m_vertexEps + vecDistSqr(m_xyz, step.xyz)) {
      m_isNearStartOnExtraEdge = false;
    }
    if (captureEnd(&step, endIdx)) return ERR_FAILURE;
    bool const isAtEnd = *endIdx >= 0;
    if (!isAtEnd) {
      if (!m_env.pntInside(step.uv, DOUBLE_EPS) && !bringIntoEnvelope(&step)) {
        return A_FAIL(ERR_FAILURE, 5, "Silhouette moved outside face envelope.");
      }
      *isDone = m_start.bothWays && !isInFace(step.uv);
      if (*isDone) return ERR_SUCCESS;
      if (m_generator->getSilhouetteDirAndCurvature(step.uv, step.dirUV, &step.curvature)) {
        return A_FAIL(ERR_FAILURE, 5, "Cannot determine silhouette's starting direction.");
      }
    }
    m_isSeen = m_isSeen || isSeenFar(step.xyz);
    if (addToLists(step, isAtEnd)) return ERR_FAILURE;
    *isDone = isAtEnd;
    return isAtEnd ? ERR_SUCCESS : advance(step);
  }

  // Beyond a pole the surface repeats itself upside down, with other parameters. Beside a seam a silhouette may leave the face by
  // less than the tolerance, and come back. One that leads straight out of the face would stand still at its border.
  bool bringIntoEnvelope(Step* step) const {
    UV uv;
    XYZ xyz;
    if (m_surface->projectPntToSurf(step->xyz, uv)) return false;
    putUvIntoSurfacePeriod(m_generator->getFace(), uv);
    for (int const i : {0, 1}) uv[i] = std::clamp(uv[i], m_env[0][i], m_env[1][i]);
    m_surface->evaluate(uv, xyz);
    double const aside = vecDist(xyz, step->xyz);
    if (aside > m_generator->getTols().getTessTol() || (aside > DOUBLE_EPS && aside > vecDist(xyz, m_xyz)))
      return false;
    step->uv = uv;
    step->xyz = xyz;
    return true;
  }

  // In shorter steps, because a silhouette was lost.
  bool isTracedAgain() const { return m_tessTol < m_generator->getTols().getTessTol(); }

  Err predict(Step* step) {
    if (m_generator->getStep(m_uv, m_dirUV, m_tessTol, step->duv, step->dxyz, /*scale=*/nullptr)) return ERR_FAILURE;
    if (isTracedAgain() && m_surface->surfaceType() == SURF_TYPE_SURFREV) limitByBendAcross(step);
    double factor;
    if (!restrictStepToFaceEnv(m_env, m_uv, step->duv, m_tessTol, &factor)) {
      step->duv = step->duv * factor;
      step->dxyz = step->dxyz * factor;
    }
    step->unitDir = step->dxyz;
    if (!step->unitDir.unit()) return ERR_SUCCESS;
    return A_FAIL(ERR_FAILURE, 5, "GenericSilhouetteGenerator::traceSilhouetteCurve: Step vector has zero length.");
  }

  // Along a circle on which a surface of revolution is flat, as at the top of a torus, steps are long, and other silhouettes
  // may turn off close by. Much shorter ones wouldn't lead around a long circle.
  void limitByBendAcross(Step* step) const {
    double curvatures[2];
    if (computePrincipalCurvatures(m_surface, m_uv, curvatures)) return;
    double const bend = std::max(std::abs(curvatures[0]), std::abs(curvatures[1])), length = step->dxyz.length();
    double const longest = MAX_FLAT_STEP * std::sqrt(4 * m_tessTol / bend);
    if (!(length > longest)) return;
    step->duv = step->duv * (longest / length);
    step->dxyz = step->dxyz * (longest / length);
  }

  // Halves the step until its end can be pulled onto the silhouette without going much further.
  Err correct(Step* step) const {
    SilSolver& solver = m_generator->getSolver();
    int numTurnHalvings = 0;
    for (int numAttempts = 0; numAttempts < MAX_ATTEMPTS;) {
      step->uv = m_uv + step->duv;
      if (numTurnHalvings < MAX_TURN_HALVINGS) {
        XYZ tangent;
        if (m_surface->evaluateVec(step->uv, step->duv, tangent)) return ERR_FAILURE;
        if (vecAngle(tangent, step->dxyz) > MAX_TURN) {
          step->halve();
          ++numTurnHalvings;
          continue;
        }
      }
      bool const isCorrected = !solver.set(m_generator, m_xyz + step->dxyz, step->dxyz, m_generator->getScaleU(),
                                           m_generator->getScaleV(), MAX_ITS) &&
                               !solver.solveForUV(step->uv, step->uv);
      m_surface->evaluate(step->uv, step->xyz);
      if (isCorrected && isAcceptable(*step) && !cutsBend(*step)) return ERR_SUCCESS;
      step->halve();
      ++numAttempts;
    }
    return ERR_FAILURE;
  }

  bool isAcceptable(Step const& step) const {
    double const predicted = vecDot(step.dxyz, step.dxyz), real = vecDistSqr(m_xyz, step.xyz);
    if (real <= predicted * MAX_STRETCH * MAX_STRETCH) return true;
    return m_view.viewDependentDetail && predicted > DOUBLE_EPS * DOUBLE_EPS &&
           real < predicted * MAX_INVISIBLE_STRETCH * MAX_INVISIBLE_STRETCH &&
           m_view.getDisplayDistance(m_xyz, step.xyz) * (std::sqrt(real / predicted) - 1) <=
               VISIBLE_SHARE * m_view.minDisplayDistance;
  }

  // Where the surface turns from one bend to the other, its curvature asks for no short step. What it asks for between the
  // points tells.
  bool cutsBend(Step const& step) const {
    double const length = vecDist(m_xyz, step.xyz);
    if (length <= MAX_GROWTH * m_lastLength) return false;
    UV const way = step.uv - m_uv;
    double longest, unused;
    return !m_generator->getStepLen3d(m_uv + way * PLACE_BETWEEN, way, m_tessTol, &longest, &unused) &&
           length > MAX_EXCESS * longest;
  }

  // --- End points

  // The first one that the step reaches from inside; -1: none.
  int findEndPoint(Step const& step) const {
    double const stepSqr = vecDistSqr(m_xyz, step.xyz);
    for (int i = 0; i < m_ends.size(); ++i) {
      SilStartPoint const& end = m_ends[i];
      bool const isPassed =
          vecDistSqr(m_xyz, end.xyz) <= stepSqr && isAhead(end, step) && !(m_isNearStartOnExtraEdge && end.onExtraEdge);
      bool const isReached = isPassed || vecDistSqr(step.xyz, end.xyz) < m_vertexEps * m_vertexEps;
      if (!isReached) continue;
      if (end.singular) return pickAtPole(i, step);
      if (getTurn(step, end) <= DOUBLE_EPS) return i;
    }
    return -1;
  }

  // The cosine between a step and the way into the face at an end point.
  static double getTurn(Step const& step, SilStartPoint const& end) {
    XYZ inward = end.dir3;
    (void)inward.unit();
    return vecDot(step.unitDir, inward);
  }

  // Within the capture angle, where the direction is known.
  static bool arrivesAgainst(Step const& step, SilStartPoint const& end) {
    XYZ inward = end.dir3;
    return inward.unit() || vecDot(step.unitDir, inward) <= -std::cos(CAPTURE_ANGLE);
  }

  // Several silhouettes may end at one pole: the first that the step arrives against.
  int pickAtPole(int first, Step const& step) const {
    for (int i = first; i < m_ends.size(); ++i) {
      bool const isSamePole = m_ends[i].singular && almostEqual(m_ends[i].xyz, m_ends[first].xyz);
      if (isSamePole && arrivesAgainst(step, m_ends[i])) return i;
    }
    return first;
  }

  // Not so the end point on the other side of a seam, or of a gap where the face nearly closes around an axis, and the start's
  // own twin.
  bool isAhead(SilStartPoint const& end, Step const& step) const {
    XYZ const toEnd = end.xyz - m_xyz;
    return !vecIsNull(toEnd, m_vertexEps) && vecDot(toEnd, step.unitDir) > 0;
  }

  // An end point where the step arrives against its direction becomes the end of the step.
  Err captureEnd(Step* step, int* endIdx) const {
    int const found = findEndPoint(*step);
    if (found < 0 || sameSingularPoint(m_surface, m_uv, m_ends[found].uv, m_vertexEps)) return ERR_SUCCESS;
    SilStartPoint const& end = m_ends[found];
    XYZ stepDir = step->dxyz, inward = end.dir3;
    if (stepDir.unit()) {
      return A_FAIL(ERR_FAILURE, 5, "Zero step direction vector in GenericSilhouetteGenerator.");
    }
    bool const hasDir = !inward.unit();
    if (!hasDir && !end.singular) {
      return A_FAIL(ERR_FAILURE, 5, "Zero end direction vector at a non-singular ponit in GenericSilhouetteGenerator.");
    }
    if (hasDir && vecDot(stepDir, inward) > -std::cos(CAPTURE_ANGLE)) return ERR_SUCCESS;
    *endIdx = found;
    step->uv = end.uv;
    step->xyz = end.xyz;
    step->curvature = end.curvature;
    step->duv = step->uv - m_uv;
    step->dxyz = step->xyz - m_xyz;
    return ERR_SUCCESS;
  }

  // Only asked for silhouettes that may follow the boundary. The last answer holds for a whole rectangle.
  bool isInFace(UV const& uv) {
    if (m_containedRect.isSet() && m_containedRect.pntInside(uv, -DOUBLE_EPS)) return true;
    m_containedRect.unset();
    PntWithinState state;
    double box[2][2];
    Envelope::unsetCorners(box);
    if (m_generator->getFace()->isPntWithinFace(uv, DOUBLE_EPS, &state, /*pBndEdge=*/nullptr, /*bndParam=*/nullptr,
                                                /*outerLoopsOnly=*/false, box) ||
        state == PNT_OUTSIDE) {
      return false;
    }
    bool const isBox = box[0][0] + DOUBLE_EPS < box[1][0] && box[0][1] + DOUBLE_EPS < box[1][1];
    if (state == PNT_INSIDE && isBox) m_containedRect.set(box);
    return true;
  }

  // --- Points

  void openLists() {
    m_points->extend().reserve(EXPECTED_POINTS);
    m_uvs->extend().reserve(EXPECTED_POINTS);
  }

  void append(UV const& uv, XYZ const& xyz) {
    m_points->back().append(xyz);
    m_uvs->back().append(uv);
  }

  // Where the face bends towards the viewer instead of away, or the other way round, new lists begin.
  Err addToLists(Step const& step, bool isAtEnd) {
    bool isConcave = step.curvature >= DOUBLE_EPS;
    bool const isCusp = std::abs(m_curvature) > DOUBLE_EPS && (m_curvature > 0) != (step.curvature > 0);
    if (isCusp) {
      UV splitUV = step.uv;
      XYZ splitXYZ = step.xyz;
      // The first and the last step may also lead beside the silhouette. Where two of them cross, no cusp is found either: then a
      // short step says closely enough where the curve ends.
      bool const mayStayWhole = m_numSteps == 0 || isAtEnd || isTracedAgain();
      if (std::abs(step.curvature) > DOUBLE_EPS && findSplit(step, mayStayWhole, &splitUV, &splitXYZ) && !mayStayWhole)
        return ERR_FAILURE;
      if (!m_view.convexOnly || m_curvature < -DOUBLE_EPS) append(splitUV, splitXYZ);
      openLists();
      append(splitUV, splitXYZ);
    } else {
      isConcave = isConcave || m_curvature >= DOUBLE_EPS;
    }
    if (!m_view.convexOnly || !isConcave) append(step.uv, step.xyz);
    return ERR_SUCCESS;
  }

  Err findSplit(Step const& step, bool mayStayWhole, UV* uv, XYZ* xyz) const {
    HLRFindSplit finder(m_generator, m_uv, m_xyz, step.duv, step.dxyz);
    double root;
    Err const err = finder.solve(0, 1, &root);
    if (err && err != ERR_NONE_FOUND) return ERR_FAILURE;
    UV found;
    finder.pointAt(root, found);
    // Between two silhouettes there is no cusp, and the search may end anywhere.
    if (!m_env.pntInside(found, m_tessTol)) return ERR_FAILURE;
    Step toCusp;
    toCusp.dxyz = step.dxyz * root;
    m_surface->evaluate(found, toCusp.xyz);
    if (mayStayWhole && !isAcceptable(toCusp)) return ERR_FAILURE;
    *uv = found;
    *xyz = toCusp.xyz;
    return ERR_SUCCESS;
  }

  // Goes on from the end of the step, in the sense in which it came.
  Err advance(Step const& step) {
    UV dirUV = step.dirUV;
    XYZ tangent;
    if (m_surface->evaluateVec(step.uv, dirUV, tangent)) return ERR_FAILURE;
    if (tangent.unit()) {
      dirUV = m_dirUV;
      if (m_surface->evaluateVec(step.uv, dirUV, tangent)) return ERR_FAILURE;
    }
    double const sense = vecDot(tangent, step.unitDir);
    if (std::abs(sense) <= DOUBLE_EPS) {
      return A_FAIL(ERR_FAILURE, 5,
                    "GenericSilhouetteGenerator::traceSilhouetteCurve: Abrupt turn, can not determine direction.");
    }
    m_lastLength = vecDist(m_xyz, step.xyz);
    m_uv = step.uv;
    m_dirUV = sense < 0 ? dirUV * -1 : dirUV;
    m_xyz = step.xyz;
    m_curvature = step.curvature;
    return ERR_SUCCESS;
  }

  GenericSilhouetteGenerator* m_generator;
  SilhouetteViewInfo const& m_view;
  Surface const* m_surface;
  double m_vertexEps;
  double m_tessTol;
  Envelope m_env;
  SilStartPoint const& m_start;
  Arr<SilStartPoint> const& m_ends;
  Arr<Arr<XYZ>>* m_points;
  Arr<Arr<double[2]>>* m_uvs;

  // Where the march stands.
  UV m_uv;
  UV m_dirUV;
  XYZ m_xyz;
  double m_curvature;
  double m_lastLength;  // of the step that led there
  int m_numSteps = 0;
  bool m_isNearStartOnExtraEdge;
  bool m_isSeen = true;  // farther from the start than what may be left out; its ends may meet on the page
  Envelope m_containedRect;
};

}

Err GenericSilhouetteGenerator::traceSilhouetteCurve(SilStartPoint const& start, Arr<SilStartPoint> const& starts,
                                                     Arr<Arr<XYZ>>* points, Arr<Arr<double[2]>>* uvs, int* endIdx) {
  if (!points || !uvs) return ERR_BAD_ARGUMENTS;
  points->clear();
  uvs->clear();
  *endIdx = -1;
  if (starts.empty()) return ERR_SUCCESS;
  if (!m_pFace->getSurface()) return A_FAIL(ERR_SUCCESS, 5, "Missing surface.");
  return CurveTracer(this, start, starts, points, uvs).trace(endIdx);
}
