// How faces are moved along their normals is told in docs/how-it-works.md.
#include "geomops/offset/OffsetFaces.h"

#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "geomops/offset/RefineGeometry.h"
#include "geomops/offset/ReplaceFaceByCopy.h"
#include "geomops/offset/SurfacePoles.h"
#include "intersection/edgeEditing/MergeEdges.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"
#include "topology/snapshots/NodeGeometry.h"

static char const A_SOURCE[] = "GeometryUtil";

Err offsetFace(Geometry* pGeom, double offset, Face* pFace, bool bValidate, bool bMergeEquivalentEdges,
               bool bCopyOffsetFaces) {
  if (!pGeom || !pFace) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for offsetFaces.");
  Arr<Face*> faces;
  faces.append(pFace);
  return offsetFaces(pGeom, offset, faces, bValidate, bMergeEquivalentEdges, bCopyOffsetFaces);
}

Err offsetFaces(Geometry* pGeom, double offset, Arr<Face*> const& faces, bool bValidate, bool bMergeEquivalentEdges,
                bool bCopyOffsetFaces) {
  if (!pGeom || faces.empty()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for offsetFaces.");
  if (std::fabs(offset) <= DOUBLE_EPS) return ERR_SUCCESS;
  Arr<double> offsets(faces.size());
  std::fill(offsets.begin(), offsets.end(), offset);
  return offsetFaces(pGeom, offsets, faces, bValidate, bMergeEquivalentEdges, bCopyOffsetFaces);
}

static Err mergeEdgesAround(Geometry* geom, Arr<Face*> const& faces) {
  crs::Set<Face*, CompareGNodesByTags> around;
  for (Face* face : faces) {
    if (!face) return A_FAIL(ERR_FAILURE, 5, "Null face.");
    around.insert(face);
    for (EdgeLoopIter it(face); !it.isDone(); it.increment()) {
      int const side = it.data()->getSide(face);
      if (side < 0) return A_FAIL(ERR_FAILURE, 5, "Invalid face index.");
      if (Face* const neighbour = it.data()->getFace(1 - side)) around.insert(neighbour);
    }
  }
  Arr<Face*> sorted;
  for (Face* face : around) sorted.append(face);
  return mergeTopologicallyEquivalentEdgesOfFaces(geom, sorted) ? ERR_FAILURE : ERR_SUCCESS;
}

// The distance is measured along the normal of the face.
static Err moveFace(Face* face, double distance) {
  Surface const* const surface = face->getSurface();
  if (!surface) return A_FAIL(ERR_FAILURE, 5, "No surface for face.");
  Owner<Surface> moved = surface->offset(face->isNormalFlipped() ? -distance : distance, /*options=*/nullptr);
  if (!moved) return A_FAIL(ERR_FAILURE, 5, "Cannot create offset surface.");
  if (refinePoles(face, moved.get())) return ERR_FAILURE;
  Envelope envelope;
  bool const hasEnvelope = !moved->getEnvelope(&envelope);
  face->notifyWatcherBeforeChange();
  (void)FaceGeometry(std::move(moved), face->isNormalFlipped()).restoreNode(face, /*geom=*/nullptr);
  if (hasEnvelope) face->updateEnvelopeForEnv(envelope, /*force=*/false);
  return ERR_SUCCESS;
}

Err offsetFaces(Geometry* pGeom, Arr<double> const& offsets, Arr<Face*> const& faces, bool bValidate,
                bool bMergeEquivalentEdges, bool bCopyOffsetFaces) {
  if (!pGeom || faces.empty() || offsets.size() != faces.size()) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for offsetFaces.");
  }
  if (bMergeEquivalentEdges && mergeEdgesAround(pGeom, faces)) return ERR_FAILURE;

  Arr<Face*> moved = faces;
  for (int i = 0; i < faces.size(); ++i) {
    if (!faces[i]) return A_FAIL(ERR_FAILURE, 5, "Null face.");
    if (bCopyOffsetFaces && replaceFaceByCopy(pGeom, faces[i], /*pFaceHist=*/nullptr, &moved[i])) return ERR_FAILURE;
    if (std::fabs(offsets[i]) < DOUBLE_EPS) {
      if (!bCopyOffsetFaces) A_WARN(5, "The face offset is almost zero but bCopyOffsetFaces is false.");
      continue;
    }
    if (moveFace(moved[i], offsets[i])) return ERR_FAILURE;
  }
  return refineGeometry(pGeom, /*facesToRefine=*/nullptr, &moved, bValidate);
}
