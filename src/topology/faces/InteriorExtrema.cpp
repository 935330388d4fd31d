#include "topology/faces/InteriorExtrema.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/CurveKind.h"
#include "curves/projection/CurveProjection.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/revolved/SurfRev.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "Face";

namespace {

// The points lie on the meridians in whose planes the direction lies, where the profile is lowest or highest along it.
class SurfRevExtrema {
 public:
  SurfRevExtrema(Face const* face, SurfRev const* surface) : m_face(face), m_surface(surface) {
    surface->getVecs(m_xVec, m_yVec, nullptr, nullptr);
    m_hasEnvelope = !face->getOwnSurface()->getEnvelope(&m_env);
  }

  Err find(double const* dir, Arr<UV>* minPnts, Arr<UV>* maxPnts) const {
    XYZ axis;
    vecCross(m_xVec, m_yVec, axis);
    if (vecsAreParallel(dir, axis)) return ERR_SUCCESS;
    Trf toCanonical;
    if (m_surface->getTrfToCanonical(&toCanonical)) return ERR_FAILURE;
    XYZ canonicalDir;
    toCanonical.transformVector(dir, canonicalDir);
    for (double const u : {getAngle(dir), getAngle(dir) + PI, getAngle(dir) - PI}) {
      if (m_hasEnvelope && (u < m_env[0][0] + DOUBLE_EPS || u > m_env[1][0] - DOUBLE_EPS)) continue;
      if (!m_surface->getProfile()) {
        A_WARN(5, "Null profile curve.");
        continue;
      }
      if (findOnMeridian(u, canonicalDir, minPnts, maxPnts)) return ERR_FAILURE;
    }
    return ERR_SUCCESS;
  }

 private:
  double getAngle(double const* dir) const {
    double const angle = std::atan2(vecDot(m_yVec, dir), vecDot(m_xVec, dir));
    return m_hasEnvelope ? putInRange(angle, (m_env[0][0] + m_env[1][0]) / 2, TWO_PI) : angle;
  }

  Err findOnMeridian(double u, XYZ dir, Arr<UV>* minPnts, Arr<UV>* maxPnts) const {
    Trf toProfile;
    // In coordinates of the frame, u runs from x to y even if the frame is left-handed.
    if (toProfile.setToRotation(-u, vecGetBasis(2))) return ERR_FAILURE;
    toProfile.transformVector(dir);
    GLine const line(/*bounded=*/false, XYZ(), dir);
    double v[2];
    GCurve const* const profile = m_surface->getProfile();
    if (projectCurveOnLine(profile, &line, nullptr, nullptr, &v[0], &v[1])) return ERR_FAILURE;

    double const ends[2] = {m_surface->getProfileEndParam(0), m_surface->getProfileEndParam(1)};
    Arr<UV>* const lists[] = {minPnts, maxPnts};
    for (int i = 0; i < 2; ++i) {
      bool isInside;
      if (addIfInside(UV(u, v[i]), ends, lists[i], &isInside)) return ERR_FAILURE;
      if (isInside || !lists[i] || getCurveKind(*profile) != CurveKind::general) continue;
      // The farthest point of a wavy profile is not on the face, but a lesser wave may be.
      if (addTurns(u, line, ends, /*highest=*/i == 1, lists[i])) return ERR_FAILURE;
    }
    return ERR_SUCCESS;
  }

  Err addIfInside(UV const& uv, double const* range, Arr<UV>* pnts, bool* isInside) const {
    *isInside = false;
    if (uv.v < range[0] + DOUBLE_EPS || uv.v > range[1] - DOUBLE_EPS) return ERR_SUCCESS;
    PntWithinState state = PNT_OUTSIDE;
    if (m_face->isPntWithinFace(uv, m_tols.getVertexEps(), &state))
      return A_FAIL(ERR_FAILURE, 5, "isPntWithinFace failed in findInteriorExtremaInDirectionForSurfRev.");
    *isInside = state == PNT_INSIDE;
    if (*isInside && pnts) pnts->append(uv);
    return ERR_SUCCESS;
  }

  // Adds the points at which the profile turns back on its way along the line.
  Err addTurns(double u, GLine const& line, double const* profileRange, bool highest, Arr<UV>* pnts) const {
    GCurve const* const profile = m_surface->getProfile();
    Arr<double> params;
    Arr<double[3]> samples;
    if (tessellateCurve(profile, TessellationTols(m_tols), &params, &samples, profileRange)) return ERR_FAILURE;
    double const sign = highest ? 1 : -1;
    for (int i = 1; i + 1 < samples.size(); ++i) {
      double const height = sign * vecDot(samples[i], line.getVec());
      if (height < sign * vecDot(samples[i - 1], line.getVec()) ||
          height <= sign * vecDot(samples[i + 1], line.getVec()))
        continue;
      double const range[2] = {params[i - 1], params[i + 1]};
      double v[2];
      if (projectGenericCurveOrEdgeOnLine(profile, range, /*edge=*/nullptr, &line, m_tols, nullptr, nullptr, &v[0],
                                          &v[1]))
        return ERR_FAILURE;
      bool isInside;
      if (addIfInside(UV(u, v[highest]), range, pnts, &isInside)) return ERR_FAILURE;
    }
    return ERR_SUCCESS;
  }

  Face const* const m_face;
  SurfRev const* const m_surface;
  TessEpsCntrl const m_tols;
  XYZ m_xVec, m_yVec;
  Envelope m_env;
  bool m_hasEnvelope;
};

}

Err findInteriorExtremaInDirectionForSurfRev(Face const* face, Arr<double[3]> const* dirs, Arr<Arr<UV>>* minPnts,
                                             Arr<Arr<UV>>* maxPnts) {
  if (!face || face->surfaceType() != SURF_TYPE_SURFREV || !dirs || (!minPnts && !maxPnts))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for findInteriorExtremaInDirectionForSurfRev.");
  if (dirs->empty()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "No input directions!");
  if ((minPnts && minPnts->size() != dirs->size()) || (maxPnts && maxPnts->size() != dirs->size()))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid size for input array(s).");
  auto const* const surface = surfaceCast<SurfRev>(face->getSurface());
  if (!surface) return A_FAIL(ERR_FAILURE, 5, "Inconsistency between surfaceType() and downcast().");
  bool mayBulge = false;
  if (surface->mayHaveConvexities(&mayBulge)) return ERR_FAILURE;
  if (!mayBulge) return ERR_SUCCESS;

  SurfRevExtrema const extrema(face, surface);
  for (int k = 0; k < dirs->size(); ++k)
    if (extrema.find((*dirs)[k], minPnts ? &(*minPnts)[k] : nullptr, maxPnts ? &(*maxPnts)[k] : nullptr))
      return ERR_FAILURE;
  return ERR_SUCCESS;
}
