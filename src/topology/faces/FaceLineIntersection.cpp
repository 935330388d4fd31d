#include "basalt/diagnostics/Reports.h"
#include "intersection/surfaceCurve/IntersectSurfWithCurve.h"
#include "intersection/surfaceCurve/SurfaceCurveWorkers.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "Face";

namespace {

// Where a line meets a face. The lists are parallel; all but the first may be missing.
struct LineHits {
  Arr<double[2]>* m_uvs;
  Arr<double>* m_lineParams;
  Arr<GEdge*>* m_bndEdges;
  Arr<double>* m_bndParams;

  void clear() const {
    m_uvs->clear();
    if (m_lineParams) m_lineParams->clear();
    if (m_bndEdges) m_bndEdges->clear();
    if (m_bndParams) m_bndParams->clear();
  }

  void remove(int i) const {
    m_uvs->remove(i);
    if (m_lineParams) m_lineParams->remove(i);
  }

  bool areParallel() const {
    return (!m_bndEdges || m_bndEdges->size() == m_uvs->size()) &&
           (!m_bndParams || m_bndParams->size() == m_uvs->size());
  }
};

bool intersectPlane(Surface const* surface, GLine const* line, LineHits const& hits) {
  UV uv;
  double param = 0;
  if (intersectPlaneWithLine(surfaceCast<Plane>(surface), line, /*bounded=*/false, /*normalized=*/false, uv, &param) !=
      CSR_POINTS)
    return false;
  hits.m_uvs->append(uv);
  if (hits.m_lineParams) hits.m_lineParams->append(param);
  return true;
}

bool intersectOtherSurface(Surface const* surface, GLine const* line, LineHits const& hits, bool* isSingular) {
  Err err = ERR_FAILURE;
  CompareSetResult const result = intersectSurfWithCurve(surface, line, /*bounded=*/false, /*normalized=*/false,
                                                         hits.m_uvs, hits.m_lineParams, /*pnts=*/nullptr, &err);
  *isSingular = err == ERR_SINGULAR;
  if (err && !*isSingular) A_WARN(5, "Error calling intersectSurfWithCurve from Face::lineIntersectsFace.");
  return result == CSR_POINTS;
}

void warnOfSingularity() { A_WARN(5, "Non-unique intersection parameters."); }

// Leaves the hits inside the face and on its boundary.
void removeHitsOutside(Face const* face, double tol, bool warnOfEachHit, LineHits const& hits) {
  for (int i = 0; i < hits.m_uvs->size();) {
    PntWithinState state = PNT_OUTSIDE;
    Edge const* bndEdge = nullptr;
    double bndParam = 0;
    if (face->isPntWithinFace((*hits.m_uvs)[i], tol, &state, &bndEdge, &bndParam))
      A_WARN(5, "Face::lineIntersectsFace needs an error return!");
    if (state == PNT_OUTSIDE) {
      hits.remove(i);
      continue;
    }
    if (hits.m_bndEdges) hits.m_bndEdges->append(const_cast<Edge*>(bndEdge));
    if (hits.m_bndParams) hits.m_bndParams->append(bndParam);
    if (warnOfEachHit) warnOfSingularity();
    ++i;
  }
}

}

bool Face::lineIntersectsFace(GLine const* line, Arr<double[2]>* uvs, double tol, bool checkContainment,
                              Arr<GEdge*>* bndEdges, Arr<double>* bndParams, Arr<double>* lineParams,
                              bool* nonUnique) const {
  Arr<double[2]> ownUvs;
  LineHits const hits{uvs ? uvs : &ownUvs, lineParams, bndEdges, bndParams};
  hits.clear();
  if (nonUnique) *nonUnique = false;
  if (!line) return A_FAIL(false, 5, "Invalid input to Face::lineIntersectsFace.");
  Surface const* const surface = getSurface();
  if (!surface) return A_FAIL(false, 8, "Missing surface.");

  bool isSingular = false;
  bool const isHit = surface->surfaceType() == SURF_TYPE_PLANE
                         ? intersectPlane(surface, line, hits)
                         : intersectOtherSurface(surface, line, hits, &isSingular);
  // Callers who can't be told by a flag are warned, of the hits that they get.
  if (isSingular && nonUnique) *nonUnique = true;
  bool const mustWarn = isSingular && !nonUnique;
  if (mustWarn && !checkContainment && uvs) warnOfSingularity();
  if (!isHit) return false;

  if (checkContainment) removeHitsOutside(this, tol, mustWarn, hits);
  if (!hits.areParallel()) return A_FAIL(false, 5, "Inconsistency in Face::lineIntersectsFace.");
  return !hits.m_uvs->empty();
}
