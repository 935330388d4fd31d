#include "faceops/construction/FaceByCurveLoop.h"

#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "history/GeomGenerator.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "FaceUtil";

Err createFaceByCurveLoop(CurveLoop* loop, Geometry* geom, Surface const* surf, double* projectionDir,
                          bool bAttachFaceToGeom, bool twoSided, bool useCurveIdsAsTags, Owner<Face>* ownerOut,
                          FaceHist const* hist, int edgeKey2, int edgeKey3, Face** faceOut, bool* loopWasFlipped) {
  if (faceOut) *faceOut = nullptr;
  if (loopWasFlipped) *loopWasFlipped = false;
  bool const outputsFit = bAttachFaceToGeom ? !ownerOut : ownerOut && !faceOut;
  if (!loop || !geom || (projectionDir && !surf) || !outputsFit)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for createFaceByCurveLoop.");
  if (!geom->getCurGeomGenerator()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid geom generator.");

  Owner<Surface> ownSurf;
  if (!surf) {
    if (loop->makeSurface(&ownSurf, /*tols=*/nullptr, /*useStrata=*/false) || !ownSurf)
      return A_FAIL(ERR_FAILURE, 5, "Failure in making a surface for the curve loop");
    surf = ownSurf.get();
  }

  Face* const face =
      geom->addFace(loop, *surf, hist, edgeKey2, edgeKey3, twoSided, /*edgeCurves=*/nullptr, projectionDir,
                    /*edgesById=*/nullptr, /*normalFlipped=*/false, useCurveIdsAsTags, bAttachFaceToGeom);
  if (!face) return A_FAIL(ERR_FAILURE, 5, "Could not create face");
  EdgeLoop* const edgeLoop = face->getFirstLoop();
  if (!edgeLoop || !edgeLoop->first()) {
    if (bAttachFaceToGeom) {
      geom->removeFace(face, /*makeInactive=*/false);
    } else {
      geom->getCurGeomGenerator()->clearGeomTableEntry(face->getTag());
      delete face;
    }
    return A_FAIL(ERR_FAILURE, 5, "Invalid edge loop");
  }
  if (!edgeLoop->isCCW()) {
    edgeLoop->flipDir(/*pairwise=*/true);
    if (loopWasFlipped) *loopWasFlipped = true;
  }
  if (faceOut) *faceOut = face;
  if (ownerOut) ownerOut->reset(face);
  return ERR_SUCCESS;
}
