// Which silhouettes a face has in a view, and what finds them.
#include "VHLR/silhouettes/ClosedSilhouettes.h"
#include "VHLR/silhouettes/ComputeSilhouettes.h"
#include "VHLR/silhouettes/FinishSilhouettes.h"
#include "VHLR/silhouettes/RevolvedFaceSilhouettes.h"
#include "VHLR/silhouettes/RevolvedInflectionEdges.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/Periods.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/draw/SilhouetteViewInfo.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/revolved/SurfRev.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "FaceSilhouettes";

Err Face::faceHasStraightSilhouettes(bool* straight) const {
  if (!straight) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Face::faceHasStraightSilhouettes.");
  *straight = false;
  switch (surfaceType()) {
    case SURF_TYPE_CYLSURF:
    case SURF_TYPE_CONESURF:
      *straight = true;
      return ERR_SUCCESS;
    case SURF_TYPE_SURFREV: {
      auto const* const surfRev = surfaceCast<SurfRev>(getSurface());
      if (!surfRev) return A_FAIL(ERR_FAILURE, 5, "surfaceType() may be mistaken.");
      SurfRev::SurfRevGeomType const type = surfRev->getGeomType();
      *straight = type == SurfRev::SurfRevCylinder || type == SurfRev::SurfRevCone;
      return ERR_SUCCESS;
    }
    case SURF_TYPE_RULEDSURF: {
      auto const* const ruled = surfaceCast<RuledSurf>(getSurface());
      if (!ruled) return A_FAIL(ERR_FAILURE, 5, "surfaceType() may be mistaken.");
      RuledSurf::RuledSurfGeomType const type = ruled->getGeomType();
      bool isParallel = false;
      *straight = type == RuledSurf::RuledSurfPlane || type == RuledSurf::RuledSurfCylinder ||
                  type == RuledSurf::RuledSurfCone ||
                  (type == RuledSurf::RuledSurfOther && !ruled->rulingsAreParallel(&isParallel) && isParallel);
      return ERR_SUCCESS;
    }
    default:
      return ERR_SUCCESS;
  }
}

namespace {

// --- Faces that can't have any

// Whether both silhouette lines of a cylinder lie beside the part that is used.
Err cylinderEnvelopePrecludesSilhouettes(Surface const* surface, XYZ const& viewDir, bool* precludes) {
  auto const* const cylinder = surfaceCast<CylSurf>(surface);
  if (!cylinder) return A_FAIL(ERR_FAILURE, 8, "Inconsistency between surfaceType() and downcast().");
  XYZ xVec, yVec;
  cylinder->getVecs(xVec, yVec, /*zVec=*/nullptr, /*center=*/nullptr);
  double const x = vecDot(viewDir, xVec), y = vecDot(viewDir, yVec);
  if (std::abs(x) <= DOUBLE_EPS && std::abs(y) <= DOUBLE_EPS) return ERR_SUCCESS;  // along the axis
  Envelope env;
  if (cylinder->getEnvelope(&env)) return A_FAIL(ERR_FAILURE, 8, "Surface's envelope is not set.");
  double period;
  if (!cylinder->isParamCyclic(0, &period)) {
    return A_FAIL(ERR_FAILURE, 5, "Expected surface coordinate to be periodic.");
  }
  if (period != TWO_PI) return A_FAIL(ERR_FAILURE, 8, "Expected periodicty of 2PI.");
  double const middle = (env[0][0] + env[1][0]) / 2, first = std::atan2(y, x) + HALF_PI;
  for (double u : {first, first + PI}) {
    u = putInRange(u, middle, period);
    if (u > env[0][0] - TENTH_DEGREE && u < env[1][0] + TENTH_DEGREE) return ERR_SUCCESS;
  }
  *precludes = true;
  return ERR_SUCCESS;
}

Err faceEnvelopePrecludesSilhouettes(Face const* face, SilhouetteViewInfo const& view, bool* precludes) {
  if (!face || !precludes) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for faceEnvelopePrecludesSilhouettes.");
  }
  *precludes = false;
  if (view.projectionMethod != ProjectionParallel) return ERR_SUCCESS;
  if (!face->isEnvelopeCurrent()) {
    return A_FAIL(ERR_SUCCESS, 5, "Expected face's envelope to be up to date; investigation needed.");
  }
  Surface const* const surface = face->getSurface();
  if (!surface) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Null surface.");
  switch (surface->surfaceType()) {
    case SURF_TYPE_PLANE:
      *precludes = true;
      return ERR_SUCCESS;
    case SURF_TYPE_CYLSURF:
      return cylinderEnvelopePrecludesSilhouettes(surface, view.viewDir, precludes);
    default:
      return ERR_SUCCESS;
  }
}

// --- Others

struct FaceSilhouettes {
  Face const* face;
  SilhouetteViewInfo const& view;
  OwnerArr<GPolyLine>* polylines;
  Arr<GEdge*>* edges;
  Arr<double>* params;
  Arr<Arr<double[2]>>* uvLoops;

  // False: there is nothing to finish.
  bool compute(bool isStraight) const {
    if (view.projectionMethod == ProjectionPerspective) {
      if (!isStraight) return trace() && (!polylines->empty() || traceAroundEye());
      computePerspectiveLineSilhouettes(face, view, view.convexOnly, polylines, edges, params, uvLoops);
      return true;
    }
    if (view.projectionMethod != ProjectionParallel) {
      return A_FAIL(false, 8, "Inconsistency in computeSilhouetteEdges.");
    }
    if (isStraight) return joinLines();
    if (face->surfaceType() != SURF_TYPE_SURFREV) return trace();
    return computeRevolvedFaceSilhouettes(face, view, polylines, edges, params, uvLoops);
  }

 private:
  bool trace() const {
    Arr<Arr<double[2]>> unasked;
    Arr<Arr<double[2]>>& uvs = uvLoops ? *uvLoops : unasked;
    (void)computeSilhouettes(face, view, polylines, edges, params, &uvs, /*extraEdges=*/nullptr);
    addClosedSilhouettes(face, view, *polylines, uvs);
    return true;
  }

  bool traceAroundEye() const {
    auto const* const surfRev = surfaceCast<SurfRev>(face->getSurface());
    Arr<Edge*> circles;
    if (surfRev) collectRevolvedEdgeNextToEye(circles, face, surfRev, view.eyePoint);
    if (!circles.empty()) (void)computeSilhouettes(face, view, polylines, edges, params, uvLoops, &circles);
    for (Edge* circle : circles) delete circle;
    return true;
  }

  bool joinLines() const {
    computeOrthoLineSilhouettes(face, view, view.convexOnly, polylines, edges, params, uvLoops);
    return true;
  }
};

}

void Face::computeSilhouetteEdges(SilhouetteViewInfo const& view, OwnerArr<GPolyLine>* polylines, Arr<GEdge*>* edges,
                                  Arr<double>* params, Arr<Arr<double[2]>>* uvLoops,
                                  OwnerArr<GPolyLine>* pushed) const {
  if (!polylines) {
    return A_WARN(8, "Invalid input for Face::computeSilhouetteEdges; function needs error return.");
  }
  polylines->clear();
  if (edges) edges->clear();
  if (params) params->clear();
  if (uvLoops) uvLoops->clear();
  if (pushed) pushed->clear();
  if (isPlanar() || (m_faceFlags & FF_NO_SILHOUETTES)) return;
  bool isPrecluded = false, isStraight = false;
  if (!faceEnvelopePrecludesSilhouettes(this, view, &isPrecluded) && isPrecluded) return;
  if (faceHasStraightSilhouettes(&isStraight)) {
    return A_WARN(5, "faceHasStraightSilhouettes failed; no silhouettes will be computed.");
  }
  if (!FaceSilhouettes{this, view, polylines, edges, params, uvLoops}.compute(isStraight)) return;
  removeDegenerateSilhouettes(*polylines, uvLoops);
  addPushedSilhouettes(view, this, *polylines, uvLoops, pushed);
}
