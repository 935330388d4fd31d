#include "topology/faces/InteriorExtrema.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/projection/CurveProjection.h"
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
    if (projectCurveOnLine(m_surface->getProfile(), &line, nullptr, nullptr, &v[0], &v[1])) return ERR_FAILURE;

    double const start = m_surface->getProfileEndParam(0), end = m_surface->getProfileEndParam(1);
    Arr<UV>* const lists[] = {minPnts, maxPnts};
    for (int i = 0; i < 2; ++i) {
      if (v[i] < start + DOUBLE_EPS || v[i] > end - DOUBLE_EPS) continue;
      PntWithinState state = PNT_OUTSIDE;
      if (m_face->isPntWithinFace(UV(u, v[i]), m_tol, &state))
        return A_FAIL(ERR_FAILURE, 5, "isPntWithinFace failed in findInteriorExtremaInDirectionForSurfRev.");
      if (state == PNT_INSIDE && lists[i]) lists[i]->append(UV(u, v[i]));
    }
    return ERR_SUCCESS;
  }

  Face const* const m_face;
  SurfRev const* const m_surface;
  double const m_tol = TessEpsCntrl().getVertexEps();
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
