#include "faceops/offsets/TrimOffsetPlanarFaceCurveLoop.h"

#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "curves/CurvePredicates.h"
#include "curves/loops/CurveLoop.h"
#include "curves/loops/TrimCurvesOptions.h"
#include "faceops/construction/EnvelopeFace.h"
#include "faceops/regions/FaceRegionsCreationHelper.h"
#include "history/HistTypes.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/Plane.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "FaceRegionUtil";

namespace {

// Divides the bounding face by the curves, and makes loops of curves instead of faces.
class CurveLoopFaceRegionHelper : public FaceRegionsCreationHelper {
 public:
  CurveLoopFaceRegionHelper(Arr<GCurve const*> const& curves, Face const* boundingFace, GeomGenerator* generator,
                            bool registerCurves)
      : FaceRegionsCreationHelper(&curves, /*geometry=*/nullptr, /*face=*/nullptr, boundingFace),
        m_generator(generator),
        m_registerCurves(registerCurves) {
    m_isValid = generator != nullptr;
  }

  Err createCurveLoopsFromRegions(OwnerArr<CurveLoop>& result);

 private:
  Err createCurveLoopFromRegionLoop(Arr<FaceRegionNode*> const& loopNodes, Owner<CurveLoop>* out);
  Err createCurvePieceForSection(Arr<FaceRegionNode*> const& loopNodes, FaceRegionSection const& section,
                                 Owner<GCurve>* out);
  Err projectNode(FaceRegionNode const& node, GCurve const& curve, double* param) const;

  GeomGenerator* m_generator;
  bool m_registerCurves;
};

}

Err trimOffsetPlanarFaceCurveLoop(CurveLoop* loop, TrimCurvesOptions const& options, GeomGenerator* generator,
                                  OwnerArr<CurveLoop>& result, Face const* pBoundingFace, Plane const* pPlane,
                                  bool registerCurves) {
  if (!loop) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input to trimOffsetPlanarFaceCurveLoop");
  if (!pBoundingFace == !pPlane)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5,
                  "Invalid input to trimOffsetPlanarFaceCurveLoop one and only one of pBoundingFace and pPlane should "
                  "be non-null.");
  result.clear();
  Err const err = loop->trimCurvesToNbrs(options, /*removed=*/nullptr, /*cleanUp=*/false);
  if (err == ERR_SINGULAR || err == ERR_ALL_REMOVED) return ERR_SUCCESS;
  return err ? err : arrangePlanarCurves(loop, generator, result, pBoundingFace, pPlane, registerCurves);
}

Err arrangePlanarCurves(CurveLoop* loop, GeomGenerator* generator, OwnerArr<CurveLoop>& result,
                        Face const* pBoundingFace, Plane const* pPlane, bool registerCurves) {
  LocalGeomGenerator tempGenerator;
  GeometryOwner const tempGeometry(new Geometry(TessEpsCntrl()), &tempGenerator);
  if (pPlane) {
    pBoundingFace = computeBoundingFaceOfPlanarCurveLoop(loop, pPlane, tempGeometry);
    if (!pBoundingFace) return A_FAIL(ERR_FAILURE, 5, "Invalid bounding face");
  } else if (pBoundingFace->surfaceType() != SURF_TYPE_PLANE) {
    return A_FAIL(ERR_FAILURE, 5, "Invalid surface type in trimOffsetPlanarFaceCurveLoop");
  }
  OwnerArr<GCurve> curves;
  loop->relinquishCurves(curves);
  Arr<GCurve const*> borrowed;
  for (int i = 0; i < curves.size(); ++i) borrowed.append(curves[i]);
  CurveLoopFaceRegionHelper helper(borrowed, pBoundingFace, generator, registerCurves);
  return helper.isValid() && !helper.createCurveLoopsFromRegions(result) ? ERR_SUCCESS : ERR_FAILURE;
}

Owner<Plane> getPlaneAlongLoop(Face const& face, bool isLoopCCW) {
  auto const* const facePlane = surfaceCast<Plane>(face.getSurface());
  if (!facePlane) return nullptr;
  Owner<Plane> plane = facePlane->copy(/*copyEnvelope=*/false);
  if (isFaceAgainstParameters(&face) != isLoopCCW) return plane;
  XYZ x, y, normal, origin;
  facePlane->getVecs(x, y, normal, origin);
  plane->setVecs(x, y * -1, normal * -1, origin);
  return plane;
}

Face* computeBoundingFaceOfPlanarCurveLoop(CurveLoop const* loop, Plane const* plane, Geometry* geometry) {
  if (!loop || !plane || !geometry) return A_FAIL(nullptr, 8, "Invalid input to computeBoundingFaceOfPlanarCurveLoop");
  double below[2], above[2];
  if (computeCurveLoopExtents(loop, plane->getOrigin(), plane->getXDir(), TessEpsCntrl(), &below[0], &above[0],
                              plane->getYDir(), &below[1], &above[1]))
    return nullptr;
  Envelope envelope(UV(-below[0], -below[1]), UV(above[0], above[1]));
  if (envelope.inflate(1.5, -1)) return nullptr;
  Owner<Surface> surface = plane->copy(/*copyEnvelope=*/false);
  return makeFaceForEnvelope(surface, geometry, &envelope);
}

Err CurveLoopFaceRegionHelper::createCurveLoopsFromRegions(OwnerArr<CurveLoop>& result) {
  result.clear();
  if (Err const err = prepareEdges()) return err;
  if (Err const err = intersectRegionEdges()) return err;
  if (Err const err = identifyFaceRegions(/*segmentRegionsOnly=*/true)) return err;
  for (FaceRegionFace const& region : getRegions()) {
    for (Arr<FaceRegionNode*> const& loopNodes : region.m_loops) {
      Owner<CurveLoop> loop;
      if (createCurveLoopFromRegionLoop(loopNodes, &loop)) return ERR_FAILURE;
      result.append(std::move(loop));
    }
  }
  return ERR_SUCCESS;
}

Err CurveLoopFaceRegionHelper::createCurveLoopFromRegionLoop(Arr<FaceRegionNode*> const& loopNodes,
                                                             Owner<CurveLoop>* out) {
  Arr<FaceRegionSection> sections;
  if (Err const err = findSections(loopNodes, &sections)) return err;
  Owner<CurveLoop> loop(new CurveLoop(/*open=*/false));
  for (FaceRegionSection const& section : sections) {
    Owner<GCurve> piece;
    if (Err const err = createCurvePieceForSection(loopNodes, section, &piece)) return err;
    loop->appendOwned(std::move(piece));
  }
  *out = std::move(loop);
  return ERR_SUCCESS;
}

Err CurveLoopFaceRegionHelper::createCurvePieceForSection(Arr<FaceRegionNode*> const& loopNodes,
                                                          FaceRegionSection const& section, Owner<GCurve>* out) {
  if (section.m_start == section.m_end) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid Input");
  FaceRegionNode const &start = *loopNodes[section.m_start], &end = *loopNodes[section.m_end];
  bool isBoundary = false;
  int curveTag = -1, sectionId = -1;
  if (Err const err = computeEdgeHistIds(section.m_sourceEdge, &start, &end, &isBoundary, &curveTag, &sectionId))
    return err;
  if (isBoundary) return A_FAIL(ERR_FAILURE, 8, "Unexpected error: curve is over boundary edge");
  auto const source = std::find_if(m_curves->begin(), m_curves->end(),
                                   [&](GCurve const* curve) { return curve->getTag() == curveTag; });
  if (source == m_curves->end()) return ERR_FAILURE;

  Owner<GCurve> piece = (*source)->copy();
  double range[2];
  if (Err const err = projectNode(start, *piece, &range[0])) return err;
  if (Err const err = projectNode(end, *piece, &range[1])) return err;
  if (range[1] - range[0] <= DOUBLE_EPS)
    return A_FAIL(ERR_FAILURE, 8, "Unexpected error: Inverted or zerolength curve segment");
  piece->boundCurve(range);
  if (sectionId != 0) {
    piece->setTag(m_generator->updateForCurve(m_registerCurves ? piece.get() : nullptr,
                                              CurveHist(SplitCurve, curveTag, sectionId, -1, -1)));
  }
  *out = std::move(piece);
  return ERR_SUCCESS;
}

Err CurveLoopFaceRegionHelper::projectNode(FaceRegionNode const& node, GCurve const& curve, double* param) const {
  XYZ pnt;
  m_faceCopy->evaluate(node.m_uv, pnt);
  return curve.projectPoint(pnt, /*foot=*/nullptr, param);
}
