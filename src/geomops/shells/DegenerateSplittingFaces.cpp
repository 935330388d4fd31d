#include "geomops/shells/DegenerateSplittingFaces.h"

#include "basalt/diagnostics/Reports.h"
#include "faceops/regions/SplitDisjointContours.h"
#include "geomops/shells/GeomFaceSplitter.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "intersection/faceSplitting/HistForSplittingEdgeGenerator.h"
#include "intersection/faceSplitting/SplitFaceWithXSegs.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "GeomSplitter";

// Appends the pieces of the face to the list.
static Err splitFace(GeomFaceSplitter& splitter, Geometry* geom, Face* face, Surface const& surface,
                     Arr<Face*>* nextFaces, Arr<Face*>* degenFaces) {
  FaceHist const hists[2] = {{SplitWithSurfaceFace, face->getTag(), 0}, {SplitWithSurfaceFace, face->getTag(), 1}};
  FaceHist const* const histPtrs[2] = {&hists[0], &hists[1]};
  Owner<HistForSplittingEdgeGenerator> generator;
  if (splitter.getHistForSplittingEdgeGenerator(face->getTag(), &generator)) return ERR_FAILURE;
  Face* pieces[2] = {nullptr, nullptr};
  if (splitFaceWithSurface(geom, face, surface, /*keepInputFace=*/false, pieces, histPtrs, /*edgeHistId=*/-1,
                           generator.get(), /*splitEdgeHistGen=*/nullptr, /*addToGeometry=*/true,
                           /*flipSurfaceNormal=*/false, /*copyTagOnEdgeSplit=*/false,
                           /*splitDisjointComponents=*/false) ||
      addDegenerateSplittingFaces(geom, pieces, &surface, degenFaces, /*designatedPiece=*/-1)) {
    return ERR_FAILURE;
  }
  (void)separateComponentsAfterSplit(face, pieces, nextFaces, geom);  // pieces in several parts are pieces all the same
  return ERR_SUCCESS;
}

// Replaces the faces by their pieces.
static Err splitFaces(GeomFaceSplitter& splitter, Geometry* geom, Arr<Face*>* faces, Arr<Face*>* degenFaces) {
  Owner<Surface> surface;
  bool skip = false;
  if (splitter.getSplittingSurface(&surface) || splitter.shouldSkipSplit(surface.get(), &skip)) return ERR_FAILURE;
  if (skip) return ERR_SUCCESS;
  if (!surface) return ERR_FAILURE;
  Arr<Face*> nextFaces;
  for (Face* const face : *faces) {
    if (splitFace(splitter, geom, face, *surface, &nextFaces, degenFaces)) return ERR_FAILURE;
  }
  faces->swap(nextFaces);
  return ERR_SUCCESS;
}

Err splitGeomAndAddDegenFaces(GeomFaceSplitter& splitter, Geometry* geom, Arr<Face*> const& faces,
                              Arr<Face*>* resultingFaces, Arr<Face*>* degenFaces) {
  auto const callerInfo = GNodeElementContextImplBase::setCallerInfo("splitGeomAndAddDegenFaces");
  if (!geom) return ERR_BAD_ARGUMENTS;
  Arr<Face*> current = faces;  // before the lists are emptied, which may be the same
  if (resultingFaces) resultingFaces->clear();
  if (degenFaces) degenFaces->clear();
  while (!splitter.allSplitsDone()) {
    if (splitFaces(splitter, geom, &current, degenFaces) || splitter.advanceToNextSplit()) return ERR_FAILURE;
  }
  if (current.empty()) return A_FAIL(ERR_FAILURE, 5, "No faces left in splitGeomAndAddDegenFaces.");
  if (resultingFaces) resultingFaces->swap(current);
  return ERR_SUCCESS;
}

Err addDegenerateSplittingFaces(Geometry* geom, Face* const* pieces, Surface const* surface, Arr<Face*>* degenFaces,
                                int designatedPiece) {
  if (!geom || !pieces || !pieces[0]) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to addDegenerateSplittingFaces.");
  }
  if (!pieces[1]) return ERR_SUCCESS;
  Arr<Edge*> splitEdges;
  pieces[0]->findCommonEdges(pieces[1], &splitEdges);
  for (Edge* const edge : splitEdges) {
    int designatedSide = -1;
    if (designatedPiece != -1) designatedSide = edge->getFace(0) == pieces[designatedPiece] ? 0 : 1;
    Face* degenFace = nullptr;
    if (addDegenerateSplittingFace(geom, edge, surface, /*side=*/0, &degenFace, designatedSide)) return ERR_FAILURE;
    if (degenFaces) degenFaces->append(degenFace);
  }
  return ERR_SUCCESS;
}

Err separateComponentsAfterSplit(Face* splitFace, Face* const* pieces, Arr<Face*>* faces, Geometry* geom) {
  for (int i : {0, 1}) {
    if (!pieces[i]) continue;
    faces->append(pieces[i]);
    if (!pieces[1]) continue;
    bool isSplit = false;
    Arr<Face*> newFaces;
    if (splitDisjointContoursIntoSeparateFaces(pieces[i], geom, /*keepFirstOnFace=*/true, /*addToGeometry=*/true,
                                               &isSplit, &newFaces) ||
        (isSplit && newFaces.empty())) {
      return ERR_FAILURE;
    }
    if (isSplit) faces->appendAll(newFaces);
  }
  if (!pieces[1]) return ERR_SUCCESS;
  if (int const place = faces->find(splitFace); place >= 0) faces->remove(place);
  return ERR_SUCCESS;
}
