#include "booleans/solid/AreSolidsDisjoint.h"

#include "basalt/Geometry.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/BooleanController.h"
#include "booleans/solid/BooleanSolids.h"
#include "booleans/solid/ClosedIntersections.h"
#include "booleans/solid/FindOutline.h"
#include "geomops/shells/GeomComponents.h"
#include "geomops/shells/GeomOrientation.h"
#include "geomops/shells/GeometryServices.h"
#include "history/LocalGeomGenerator.h"
#include "topology/copying/GeomCopyData.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "BooleanSolids";

namespace {

// A copy whose faces and edges have tags of their own, as a Boolean needs them.
class TaggedCopy {
 public:
  explicit TaggedCopy(Geometry const& geom)
      : m_geom(geom.copy(&m_generator, /*duplicateTags=*/false, /*onlyActive=*/true, /*extraKey=*/-1)) {}
  Geometry* get() const { return m_geom.get(); }

 private:
  LocalGeomGenerator m_generator;
  Owner<Geometry> m_geom;
};

// Whether the pieces of a query run through each other where no edge of either meets a face: two pipes that cross.
bool piecesMeetAwayFromEdges(BooleanController const& query) {
  TessEpsCntrl const& tols = *query.m_pTessEpsCntrl;
  for (Face const* face0 : query.m_geom0Faces) {
    Outline const* const box0 = findOutline(query.m_faceOutlines, face0);
    if (!box0) continue;
    for (Face const* face1 : query.m_nearbyGeom1Faces) {
      Outline const* const box1 = findOutline(query.m_faceOutlines, face1);
      if (box1 && box0->intersects(*box1, tols.getVertexEps()) &&
          facesMeetAwayFromEdges(face0, *box0, face1, *box1, /*foundEdges=*/{}, tols))
        return true;
    }
  }
  return false;
}

// Empty where the piece can't be measured.
Outline findBox(Geometry const& piece) {
  Outline box;
  if (piece.computeBBoxes(&box)) box.makeEmpty();
  return box;
}

// Whether two pieces have some volume in common.
Err arePiecesIntersecting(Geometry const& first, Geometry const& second, bool handleNonManifoldConditions,
                          bool* areIntersecting) {
  {
    TaggedCopy const copy(first);
    if (!copy.get()) return ERR_FAILURE;
    bool isDecided;
    BooleanController controller(copy.get(), &second, /*geom0Inverted=*/false, /*geom1Inverted=*/false,
                                 handleNonManifoldConditions);
    if (controller.findIntersectionOrContainment(areIntersecting, &isDecided, /*checkTransverse=*/true))
      return ERR_FAILURE;
    if (isDecided) {
      *areIntersecting = *areIntersecting || piecesMeetAwayFromEdges(controller);
      return ERR_SUCCESS;
    }
  }
  TaggedCopy const copy(first);
  BooleanOptionsCopy options;
  options.m_mergeCoincidentFaces = false;
  options.m_handleNonManifoldConditions = handleNonManifoldConditions;
  options.m_copyNearbyFacesOnly = false;
  if (!copy.get() || booleanSolidsCopySecondOperand(copy.get(), &second, BtIntersect, options, /*bGeom0Inverted=*/false,
                                                    /*bGeom1Inverted=*/false))
    return ERR_FAILURE;
  *areIntersecting = !geomIsEmpty(copy.get());
  return ERR_SUCCESS;
}

// Whether a place just below a face of the first piece lies inside both.
bool haveCommonPlace(Geometry const& first, Geometry const& second) {
  Face const* face = nullptr;
  XYZ pnt, normal;
  UV uv;
  if (chooseSampleFaceForComputeGeomOrientation(&first, &face, pnt, uv)) return false;
  face->evaluate(uv, /*pnt=*/nullptr, /*d1=*/nullptr, /*d2=*/nullptr, normal);
  pnt = pnt - first.getTessEpsCntrl().getShortCurveTol() * normal;
  auto const isInside = [&](Geometry const& piece) {
    PntWithinState state = PNT_OUTSIDE;
    return !piece.isGeometryOpen() && !piece.isPntWithin(pnt, &state) && state == PNT_INSIDE;
  };
  return isInside(first) && isInside(second);
}

}

Err areGeomsIntersecting(Geometry const* geom0, Geometry const* geom1, Trf const* trf0, bool& areIntersecting,
                         bool handleNonManifoldConditions) {
  if (!geom0 || !geom1) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Null Geometry pointer passed to areGeomsIntersecting");
  OwnerArr<Geometry> pieces0, pieces1;
  GeomCopyData const copyData(/*generator=*/nullptr);
  if (splitGeometryComponents(geom0, pieces0, copyData) || splitGeometryComponents(geom1, pieces1, copyData))
    return ERR_FAILURE;
  Arr<Outline> boxes1;
  for (int j = 0; j < pieces1.size(); ++j) boxes1.append(findBox(*pieces1[j]));
  areIntersecting = false;
  Err err = ERR_SUCCESS;  // of pairs that can't be decided: another one may still intersect
  for (int i = 0; i < pieces0.size(); ++i) {
    if (trf0 && pieces0[i]->transform(*trf0)) return ERR_FAILURE;
    Outline const box0 = findBox(*pieces0[i]);
    for (int j = 0; j < pieces1.size(); ++j) {
      bool const areMeasured = !box0.isEmpty() && !boxes1[j].isEmpty();
      if (areMeasured && !box0.intersects(boxes1[j], pieces0[i]->getVertexTol())) continue;
      if (arePiecesIntersecting(*pieces0[i], *pieces1[j], handleNonManifoldConditions, &areIntersecting)) {
        // A Boolean may not cope with a body and its own copy in the same place.
        areIntersecting = haveCommonPlace(*pieces0[i], *pieces1[j]);
        if (!areIntersecting) err = ERR_FAILURE;
      }
      if (areIntersecting) return ERR_SUCCESS;
    }
  }
  areIntersecting = false;
  return err;
}

static Owner<Geometry> copyWithTags(Geometry const& geom) {
  Owner<Geometry> copy(geom.copy(/*generator=*/nullptr, /*duplicateTags=*/true, /*onlyActive=*/true, /*extraKey=*/-1));
  if (!copy) A_WARN(5, "Cannot copy Geometry");
  return copy;
}

Err areSolidsDisjoint(Geometry const* geom0, Geometry const* geom1, AreSolidsDisjointOptions const& options,
                      bool* areDisjoint) {
  if (areDisjoint) *areDisjoint = false;
  if (!geom0 || !geom1 || !areDisjoint) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for areSolidsDisjoint.");
  struct {
    Geometry const* geom;
    bool isInverted, isFlipped;
  } first = {geom0, options.m_bGeom0Inverted, options.m_bFlipGeom0},
    second = {geom1, options.m_bGeom1Inverted, options.m_bFlipGeom1};
  if ((first.isFlipped && !first.isInverted) || (second.isFlipped && !second.isInverted))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5,
                  "Invalid input for areSolidsDisjoint; request to invert a non-inverted geometry.");
  if (geomIsEmpty(geom0) || geomIsEmpty(geom1)) {
    *areDisjoint = true;
    return ERR_SUCCESS;
  }
  bool const areExchanged = geom1->isGeometryOpen();
  if (areExchanged) {
    if (geom0->isGeometryOpen()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Both Geometries in areSolidsDisjoint are open.");
    std::swap(first, second);
  }

  Owner<Geometry> const firstCopy = copyWithTags(*first.geom);
  if (!firstCopy) return ERR_FAILURE;
  if (options.m_pTrf0) {
    Trf trf = *options.m_pTrf0;
    if (areExchanged && trf.invert()) return ERR_FAILURE;
    if (firstCopy->transform(trf)) return ERR_FAILURE;
  }
  if (first.isFlipped) {
    firstCopy->flipOrientation();
    first.isInverted = false;
  }
  Owner<Geometry> secondCopy;
  if (second.isFlipped) {
    secondCopy = copyWithTags(*second.geom);
    if (!secondCopy) return ERR_FAILURE;
    secondCopy->flipOrientation();
    second.geom = secondCopy.get();
    second.isInverted = false;
  }

  Err err;
  if (options.m_bUseSlowTest) {
    err = areSolidsDisjointSlow(firstCopy.get(), second.geom, first.isInverted, second.isInverted,
                                options.m_bTouchingIsNotDisjoint, areDisjoint, options.m_bHandleNonManifoldConditions);
  } else {
    BooleanController controller(firstCopy.get(), second.geom, first.isInverted, second.isInverted,
                                 options.m_bHandleNonManifoldConditions);
    err = controller.areGeomsDisjoint(options.m_bTouchingIsNotDisjoint, areDisjoint);
  }
  return err ? ERR_FAILURE : ERR_SUCCESS;
}

Err areSolidsDisjointSlow(Geometry const* geom0, Geometry const* geom1, bool geom0Inverted, bool geom1Inverted,
                          bool touchingIsNotDisjoint, bool* areDisjoint, bool handleNonManifoldConditions) {
  if (areDisjoint) *areDisjoint = true;
  if (!geom0 || !geom1 || !areDisjoint) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for areSolidsDisjointSlow");
  if (geomIsEmpty(geom0) || geomIsEmpty(geom1)) return ERR_SUCCESS;
  if (geom1->isGeometryOpen())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for areSolidsDisjointSlow; second input geometry is open.");

  TaggedCopy const copy(*geom0);
  if (!copy.get()) return A_FAIL(ERR_FAILURE, 5, "Cannot copy Geometry.");
  BooleanOptionsCopy options;
  options.m_handleNonManifoldConditions = handleNonManifoldConditions;
  BooleanController controller(copy.get(), geom1, BtIntersect, geom0Inverted, geom1Inverted, options,
                               /*shrinkBoxTest=*/false);
  if (controller.run(/*absorbedTags=*/nullptr, /*geom0Changed=*/nullptr, /*resultInverted=*/nullptr))
    return ERR_FAILURE;
  *areDisjoint = geomIsEmpty(copy.get()) && !(touchingIsNotDisjoint && controller.m_coincidentFacesMet);
  return ERR_SUCCESS;
}
