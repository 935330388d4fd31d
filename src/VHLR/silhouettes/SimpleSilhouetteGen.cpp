#include "VHLR/silhouettes/SimpleSilhouetteGen.h"

#include "basalt/diagnostics/Reports.h"
#include "pictor/draw/SilhouetteViewInfo.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "SilhouetteGenerator";

SimpleSilhouetteGen::SimpleSilhouetteGen(Face const* face, SilhouetteViewInfo const* viewInfo, int dirIdx,
                                         TessEpsCntrl const* tessEps)
    : SilhouetteGenerator(face, viewInfo, tessEps), m_pSimpleFace(face), m_dirIdx(dirIdx) {
  if (viewInfo->projectionMethod == ProjectionUnset) {
    A_WARN(8, "Invalid viewInfo for SimpleSilhouetteGen constructor.");
  } else if (almostEqual(vecLength(viewInfo->viewDir), 1)) {
    m_valid = true;
  } else {
    A_WARN(8, "Invalid view direction vector for SimpleSilhouetteGen constructor.");
  }
}

Err SimpleSilhouetteGen::getViewDirNormalCurvature(double const uv[2], double* k) const {
  *k = 0;
  if (!m_valid) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid SimpleSilhouetteGen.");
  UV dir;
  if (m_pSimpleFace->getSurface()->findSilhouetteDir(m_pViewInfo->viewDir, uv, dir, k)) return ERR_FAILURE;
  if (m_pSimpleFace->isNormalFlipped()) *k = -*k;
  return ERR_SUCCESS;
}

Err SimpleSilhouetteGen::appendToSilhouetteSeg(double const uv[2], Arr<double[2]>* uvs, Arr<XYZ>* points,
                                               int sizeHint) const {
  if (!m_valid) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid SimpleSilhouetteGen.");
  if (!uvs || !points) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to appendToSilhouetteSeg.");
  if (points->empty()) {
    uvs->reserve(sizeHint);
    points->reserve(sizeHint);
  }
  XYZ pnt;
  m_pSimpleFace->evaluate(uv, pnt);
  uvs->append(uv);
  points->append(pnt);
  return ERR_SUCCESS;
}
