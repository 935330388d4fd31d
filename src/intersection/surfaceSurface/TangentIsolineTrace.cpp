// Contacts along isoparametric lines, which marching from crossing to crossing can't follow.
#include <algorithm>
#include <cmath>

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/projection/CurveOnSurface.h"
#include "intersection/projection/UVContinuation.h"
#include "intersection/surfaceSurface/IntersectionPiece.h"
#include "intersection/surfaceSurface/IntersectionSpacing.h"
#include "intersection/surfaceSurface/SurfaceCoincidence.h"
#include "pictor/curves/CurveFunctions.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/ruled/RuledSurf.h"

static char const A_SOURCE[] = "SurfaceUtil";

namespace {

constexpr int NO_PARAM = -1;

// The parameter that stays on the way from the start to the end, exactly or to a hundredth of a degree.
Err findFixedParam(double const* change, int* fixed) {
  constexpr double LARGEST_TILT = 0.0001745329251994328;
  bool const stays[2] = {almostEqual(change[0], 0), almostEqual(change[1], 0)};
  if (stays[0] && stays[1]) return ERR_FAILURE;
  *fixed = NO_PARAM;
  for (int i = 0; i < 2; ++i)
    if (stays[i] || (!stays[1 - i] && std::abs(change[i]) <= LARGEST_TILT * std::abs(change[1 - i]))) *fixed = i;
  return ERR_SUCCESS;
}

class TangentIsolineTracer {
 public:
  TangentIsolineTracer(Surface const& s1, Surface const& s2, IntersectionPiece const& piece, TessEpsCntrl const& tol)
      : m_surfaces{&s1, &s2}, m_piece(piece), m_change(piece.getChange()), m_tol(tol) {}

  // ERR_NOT_APPLICABLE unless the surfaces touch at both ends and an isoparametric line leads from one to the other.
  Err checkCase() {
    for (int i = 0; i < 2; ++i)
      if (findFixedParam(m_change[i], &m_fixed[i])) return ERR_FAILURE;
    if (m_fixed[0] == NO_PARAM && m_fixed[1] == NO_PARAM) return ERR_NOT_APPLICABLE;
    for (int i = 0; i < 2; ++i)
      if (m_piece.hasDir && m_fixed[i] != NO_PARAM && vecDot2d(m_change[i], m_piece.start.m_dir[i]) < -DOUBLE_EPS)
        return ERR_NOT_APPLICABLE;
    return ERR_SUCCESS;
  }

  // Whether the piece is a ruling of a surface with parallel rulings, to which the other surface is parallel.
  bool isCommonRuling() const {
    for (int i = 0; i < 2; ++i) {
      if (m_surfaces[i]->surfaceType() != SURF_TYPE_RULEDSURF) continue;
      auto const* const ruled = surfaceCast<RuledSurf>(m_surfaces[i]);
      if (!ruled) continue;
      bool areParallel = false;
      double dir[3];
      if (ruled->rulingsAreParallel(&areParallel, dir)) {
        A_WARN(5,
               "RuledSurf::rulingsAreParallelFailed; ignoring special branch; linear edge may get too many EdgePnts.");
        continue;
      }
      if (!areParallel || !m_surfaces[1 - i]->isParallelToVec(dir)) continue;
      if (m_fixed[i] == 0) {
        if (!almostEqual(m_change[i][0], 0))
          A_WARN(5, "Inaccurate input data in intersectSurfacesBetweenPointsIso; investigation warranted.");
        return true;
      }
      A_WARN(5, "Inconsistency in intersectSurfacesBetweenPointsIso; investigation needed.");
    }
    return false;
  }

  Err checkContact(EdgePnt const& pnt, bool atAnyAngle) const {
    double P[2][3], N[2][3];
    for (int i = 0; i < 2; ++i) m_surfaces[i]->evaluate(pnt[i], P[i], nullptr, nullptr, N[i]);
    if (vecDist(P[0], P[1]) >= m_tol.getVertexEps())
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Surfaces do not meet at input points.");
    bool const touch = vecIsNull(N[0]) || vecIsNull(N[1]) || vecsAreParallel(N[0], N[1]);
    return touch || atAnyAngle ? ERR_SUCCESS : ERR_NOT_APPLICABLE;
  }

  // Spaces points along the line on one surface and finds them on the other.
  Err trace(Arr<EdgePnt>* pnts) const {
    int count = 0;
    if (chooseCount(&count)) return ERR_FAILURE;
    int const driving = chooseDrivingSide(), other = 1 - driving;
    Arr<EdgePnt> samples(count);
    for (int i = 0; i < count; ++i) {
      double const share = double(i) / (count - 1);
      samples[i] = EdgePnt::linCom(m_piece.start.m_pnt, 1 - share, m_piece.end, share);
      if (driving == 1) samples[i].swapSides();
    }
    if (uniformizeIsolinePnts(m_surfaces[driving], samples, pnts, /*adjustCount=*/true, /*noRefine=*/true))
      return ERR_FAILURE;
    if (driving == 1)
      for (EdgePnt& pnt : *pnts) pnt.swapSides();
    if (areCoincident()) return ERR_SUCCESS;

    int const last = pnts->size() - 1;
    for (int i = 1; i < last; ++i) {
      double P[3], dist = 0;
      m_surfaces[driving]->evaluate((*pnts)[i][driving], P);
      Err const err = projectPntBeside((*pnts)[i - 1][other], *m_surfaces[other], P, m_tol.getVertexEps(),
                                       (*pnts)[i][other], &dist);
      if (err == ERR_SINGULAR) return A_FAIL(ERR_FAILURE, 5, "Singularity encountered at an interior point.");
      if (err) return ERR_FAILURE;
      if (dist > m_tol.getVertexEps()) return ERR_NOT_APPLICABLE;
    }
    // At an apex or a pole the neighbours tell what the given parameters leave open.
    continueUVFrom((*pnts)[1][other], *m_surfaces[other], (*pnts)[0][other]);
    continueUVFrom((*pnts)[last - 1][other], *m_surfaces[other], (*pnts)[last][other]);
    return ERR_SUCCESS;
  }

 private:
  Err chooseCount(int* count) const {
    constexpr int MOST_SAMPLES = 10000;  // splines that all but have a cusp ask for millions
    *count = 3;
    for (int i = 0; i < 2; ++i) {
      if (m_fixed[i] == NO_PARAM) continue;
      double bound = 0;
      int needed = 0;
      if (m_surfaces[i]->getIsoLineDerivBound(m_fixed[i], m_piece.start.m_pnt[i][m_fixed[i]], 2, &bound))
        return A_FAIL(ERR_FAILURE, 5, "getIsoLineDerivBound failed in intersectSurfacesBetweenPointsIso.");
      if (getNumTessPntsFromDeriv2Bnd(m_tol.getTessTol(), bound, vecLength2d(m_change[i]), &needed)) return ERR_FAILURE;
      *count = std::max(*count, std::min(needed, MOST_SAMPLES));
    }
    return ERR_SUCCESS;
  }

  // Points are easier to find on a plane, a cylinder or a cone.
  int chooseDrivingSide() const {
    if (m_fixed[0] == NO_PARAM || m_fixed[1] == NO_PARAM) return m_fixed[0] == NO_PARAM ? 1 : 0;
    auto const isSimple = [](Surface const& surface) {
      SurfaceType const type = surface.surfaceType();
      return type == SURF_TYPE_PLANE || type == SURF_TYPE_CYLSURF || type == SURF_TYPE_CONESURF;
    };
    return isSimple(*m_surfaces[1]) && !isSimple(*m_surfaces[0]) ? 0 : 1;
  }

  // Then both parameter points move in step. Surfaces of two kinds never count as coincident.
  bool areCoincident() const {
    bool foundTransform = false;
    return m_surfaces[0]->surfaceType() == m_surfaces[1]->surfaceType() &&
           surfacesAreCoincident(m_surfaces[0], m_surfaces[1], nullptr, &foundTransform, nullptr, nullptr, &m_tol) &&
           foundTransform;
  }

  Surface const* m_surfaces[2];
  IntersectionPiece const& m_piece;
  EdgePnt m_change;  // end less start
  TessEpsCntrl const& m_tol;
  int m_fixed[2] = {NO_PARAM, NO_PARAM};
};

}

Err traceTangentIsoline(Surface const& s1, Surface const& s2, IntersectionPiece const& piece, TessEpsCntrl const& tol,
                        bool atAnyAngle, Arr<EdgePnt>* pnts, bool* isArc) {
  pnts->clear();
  *isArc = false;
  TangentIsolineTracer tracer(s1, s2, piece, tol);
  if (Err const err = tracer.checkCase()) return err;
  if (tracer.isCommonRuling()) {
    pnts->append(piece.start.m_pnt);
    pnts->append(piece.end);
    return ERR_SUCCESS;
  }
  for (EdgePnt const* end : {&piece.start.m_pnt, &piece.end})
    if (Err const err = tracer.checkContact(*end, atAnyAngle)) return err;
  if (Err const err = tracer.trace(pnts)) {
    pnts->clear();
    return err;
  }
  *isArc = intCrvIs3DArc(&s1, &s2, *pnts);
  return ERR_SUCCESS;
}
