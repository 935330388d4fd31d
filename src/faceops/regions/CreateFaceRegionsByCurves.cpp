#include "faceops/regions/CreateFaceRegionsByCurves.h"

#include "basalt/diagnostics/Reports.h"
#include "faceops/regions/FaceRegionsCreationHelper.h"
#include "history/HistTableIters.h"
#include "history/HistTypes.h"
#include "pictor/curves/GCurve.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "FaceRegionUtil";

static Err checkCurves(Arr<GCurve const*> const& curves) {
  for (GCurve const* curve : curves) {
    if (!curve) {
      A_WARN(8, "Null curve in input list for createFaceRegionsbyCurves.");
      continue;
    }
    bool isClosed = false;
    if (curve->computeCurveClosure(TessEpsCntrl(), &isClosed) || isClosed) {
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for createFaceRegionsbyCurves: no closed curves allowed.");
    }
  }
  return ERR_SUCCESS;
}

Err createFaceRegionsbyCurves(Arr<GCurve const*> const& curves, Geometry* geometry, Face* face, Arr<Face*>* newFaces,
                              bool asFaceRegions, crs::Map<Edge const*, std::pair<int, int>>* edgeToCurveIds,
                              Arr<int> const* curveIds, bool useCurveIndexAsId, AutoCreasingVersion const* version) {
  if (newFaces) newFaces->clear();
  if (edgeToCurveIds) edgeToCurveIds->clear();
  if (curves.empty() || !geometry || !face)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for createFaceRegionsbyCurves.");
  if (Err const err = checkCurves(curves)) return err;

  Arr<Face*> ownNewFaces;
  if (!newFaces) newFaces = &ownNewFaces;
  FaceRegionsCreationHelper helper(curves, geometry, face, asFaceRegions, newFaces, curveIds, useCurveIndexAsId,
                                   version);
  if (!helper.isValid()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid Input");
  if (Err const err = helper.prepareEdges()) return err;
  if (Err const err = helper.intersectRegionEdges()) return err;
  if (Err const err = helper.identifyFaceRegions(/*segmentRegionsOnly=*/false)) return err;
  for (FaceRegionFace const& region : helper.getRegions())
    if (Err const err = helper.createRegionFace(region)) return err;
  return edgeToCurveIds ? computeFaceRegionToCurveTagsMap(geometry, face, newFaces, edgeToCurveIds) : ERR_SUCCESS;
}

Err createFaceRegionsbyCurves(OwnerArr<GCurve> const& curves, Geometry* geometry, Face* face, Arr<Face*>* newFaces,
                              bool asFaceRegions, crs::Map<Edge const*, std::pair<int, int>>* edgeToCurveIds,
                              Arr<int> const* curveIds, bool useCurveIndexAsId, AutoCreasingVersion const* version) {
  Arr<GCurve const*> borrowed;
  for (int i = 0; i < curves.size(); ++i) borrowed.append(curves[i]);
  return createFaceRegionsbyCurves(borrowed, geometry, face, newFaces, asFaceRegions, edgeToCurveIds, curveIds,
                                   useCurveIndexAsId, version);
}

Err computeFaceRegionToCurveTagsMap(Geometry* geometry, Face* face, Arr<Face*>* newFaces,
                                    crs::Map<Edge const*, std::pair<int, int>>* map) {
  if (!geometry || !face || !newFaces || !map)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input to computeFaceRegionToCurveTagsMap");
  map->clear();
  GeomGenerator const* const generator = geometry->getCurGeomGenerator();
  if (!generator) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid GeomGen in computeFaceRegionToCurveTagsMap");
  EdgeHist const pattern(FRC_SplitEdge, face->getTag(), -1, -1);
  for (MatchingActiveEdgeTableIter it(*generator, pattern, /*exact=*/false); !it.isDone(); ++it) {
    int const* const keys = it.getEdgeHist().getKeys();
    (*map)[&it.getEdge()] = {keys[2], keys[3]};
  }
  return ERR_SUCCESS;
}
