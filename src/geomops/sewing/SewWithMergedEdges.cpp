// A Boolean may leave vertices within the upper edges of a wall. There the border goes on along the top, where a side edge
// should lead away from it, and sewing fails unless the target faces happen to cross the edge. Then the pieces are merged
// first. Both are tried on copies, as sewing may fail when it has changed the body, and merging may not help.
#include "geomops/sewing/SewWithMergedEdges.h"

#include <algorithm>

#include "basalt/diagnostics/DbgReportHold.h"
#include "history/LocalGeomGenerator.h"
#include "intersection/edgeCrossings/EdgeOverlaps.h"
#include "intersection/edgeEditing/MergeEdges.h"
#include "topology/copying/GeomCopyData.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/validation/IsSound.h"

// Whether a face has a vertex with the same face beside it before and after.
static bool hasDividedEdges(crs::Set<Face*> const& faces, TessEpsCntrl const& tols) {
  return std::any_of(faces.begin(), faces.end(), [&](Face const* face) {
    Arr<std::pair<Edge const*, Edge const*>> chains;
    return !findCoincidentEdgeChains(face, tols, /*test=*/nullptr, &chains) && !chains.empty();
  });
}

static Err mergeDividedEdges(Geometry* geom, crs::Set<Face*> const& faces) {
  Arr<Face*> inOrder;  // as the new edges get their tags in this order
  for (Face* face : faces) inOrder.append(face);
  std::sort(inOrder.begin(), inOrder.end(), CompareGNodesByTags());
  return mergeTopologicallyEquivalentEdgesOfFaces(geom, inOrder);
}

// Leaves no trace in the generator or in the reports.
static bool succeedsOnCopy(Geometry const& geom, crs::Set<Face*> const& facesToReplace, SewFunction const& sew,
                           bool mustBeSound) {
  LocalGeomGenerator generator;
  GeomCopyData::FaceMap copies;
  Owner<Geometry> const copy(geom.copy(GeomCopyData(&generator).setSrc2CopyMaps(&copies, /*edges=*/nullptr)));
  if (!copy) return false;
  copy->setCurGeomGenerator(&generator);
  crs::Set<Face*> copiedFaces;
  for (Face* face : facesToReplace) {
    if (!copies[face]) return false;  // of another body
    copiedFaces.insert(copies[face]);
  }
  DbgReportHold reports;
  Err const err = sew(copy.get(), copiedFaces, /*newFaces=*/nullptr);
  reports.drop();
  if (err || (*copiedFaces.begin())->isActive()) return false;  // SewShell_2_0 may succeed and leave the body alone
  return !mustBeSound || (geom.isGeometryOpen() ? isSoundShell(*copy) : isSoundSolid(*copy));
}

Err sewWithMergedEdgesIfNeeded(Geometry* geom, crs::Set<Face*> const& facesToReplace, Arr<Face*>* newFaces,
                               SewFunction const& sew) {
  SewFunction const mergeAndSew = [&](Geometry* body, crs::Set<Face*> const& faces, Arr<Face*>* newFacesOfBody) {
    return mergeDividedEdges(body, faces) ? ERR_FAILURE : sew(body, faces, newFacesOfBody);
  };
  bool const needsMerging = geom->getCurGeomGenerator() && hasDividedEdges(facesToReplace, geom->getTessEpsCntrl()) &&
                            !succeedsOnCopy(*geom, facesToReplace, sew, /*mustBeSound=*/false) &&
                            succeedsOnCopy(*geom, facesToReplace, mergeAndSew, /*mustBeSound=*/true);
  return (needsMerging ? mergeAndSew : sew)(geom, facesToReplace, newFaces);
}
