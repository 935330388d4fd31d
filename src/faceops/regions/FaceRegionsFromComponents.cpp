// Regions for the pieces of a face.
#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/FaceComponents.h"
#include "faceops/regions/SplitDisjointContours.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "FaceRegions";

// The work is done on a stand-alone copy, so the loops of this face stay whole. A face that is a
// region itself or already has regions is refused, and one with fewer than two components succeeds
// without getting any.
Err Face::makeFaceRegionsFromComponents(Geometry* geom) {
  if (!geom || geom->isAFaceRegionThisIsASlowFunction(this) || numFaceRegions() > 0) return ERR_BAD_ARGUMENTS;
  int const numComponents = FaceComponents(this).numComponents();
  if (numComponents < 2) return ERR_SUCCESS;

  Face* const copy = standAloneCopy(geom, /*hist=*/nullptr, /*oldToNew=*/nullptr, /*edgesWithoutHistory=*/false,
                                    /*markEdgesByNeighbor=*/false, /*hideEdges=*/false, /*clearHatch=*/false,
                                    /*edgeKeyValue=*/-1, /*edgeKeyLastValue=*/-1, /*faceKeyLastValue=*/-1);
  if (!copy) return ERR_FAILURE;
  // The copy becomes a region before the split and shrinks to the first piece in place, as
  // keepFirstOnFace is set. With three components newFaces then brings two more, 1 + 2 = 3.
  acquireOneFaceRegion(copy);
  bool wasSplit = false;
  Arr<Face*> newFaces;
  Err const err = splitDisjointContoursIntoSeparateFaces(copy, geom, /*keepFirstOnFace=*/true, /*addToGeometry=*/false,
                                                         &wasSplit, &newFaces);
  // This comes before the check of err: the geometry does not own these pieces, so those made
  // before a failure need the face as their owner.
  for (Face* face : newFaces) acquireOneFaceRegion(face);
  if (err) return ERR_FAILURE;
  if (!wasSplit) {
    A_WARN(5, "Face has several components but was not split.");
    if (!newFaces.empty()) A_WARN(5, "splitDisjointContoursIntoSeparateFaces returned false but set newFaces.");
    return ERR_FAILURE;
  }
  return numFaceRegions() == numComponents ? ERR_SUCCESS
                                           : A_FAIL(ERR_FAILURE, 5, "numFaceRegions() != numFaceComponents");
}

void Face::moveRegionsToInactiveGeom(Geometry* geom) {
  OwnerArr<GFace> regions;
  relinquishFaceRegions(&regions);
  for (int i = 0; i < regions.size(); ++i) {
    if (!regions[i]) continue;
    regions[i]->setInactive();
    // Releasing the entry hands ownership to the geometry, so the local array no longer holds the
    // region when it goes out of scope.
    geom->acquireFace(asFace(regions.release(i)));
  }
}
