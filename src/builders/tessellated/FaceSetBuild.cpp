/*
 * Takes one face set through its stages in a fixed order: loops are cleaned and oriented, points
 * numbered, edges paired, faces gathered into components, and then a body or a mesh is made. Each
 * stage works on the face records that the earlier ones filled. A shared status, which most stages
 * may change, decides whether the next geometry stage runs, whether the build ends with nothing,
 * or whether it falls through to the mesh.
 */
#include "builders/tessellated/FaceSetBuild.h"

#include "basalt/diagnostics/Reports.h"
#include "builders/tessellated/FacePreparation.h"
#include "builders/tessellated/ShellConstruction.h"
#include "builders/tessellated/TessDebugModes.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "TessShapeUtils";

// Entry i gets type i, so the number of an issue type is also its index.
static void startCounters(Arr<TessellatedBuildIssue>& counters) {
  counters = Arr<TessellatedBuildIssue>(TessellatedBuildIssueType::NumberOfIssueTypes);
  for (int i = 0; i < counters.size(); ++i) counters[i].setType_(static_cast<TessellatedBuildIssueType::Enum>(i));
}

Err buildFaceSet(TessShapeFactory::Mode mode, Arr<TessFaceDesc>& faceSet, int faceSetIndex, GeometryOwner& owner,
                 Owner<PolymeshData>& mesh, MaterialCounts& materialCounts, bool& hasInvalidData, bool& isSolid,
                 int& builtFaceCount, Arr<TessellatedBuildIssue>* counters, ShellBuildLog* log) {
  if (counters) startCounters(*counters);
  // These results are set before the arguments are checked, so they are defined on failure too.
  // The log is cleared only after the check.
  mesh.reset();
  isSolid = true;
  hasInvalidData = false;
  builtFaceCount = 0;
  if (!owner.ptr() || !owner->getCurGeomGenerator()) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  if (log) {
    *log = ShellBuildLog();
    log->NumberOfFaces = faceSet.size();
  }

  FaceSetStatus status = FSS_NOTHING;
  bool hasLoopData = false;
  // Ending with nothing is still a success; the data counts as invalid only if prepareFaceLoops
  // reported loop data.
  auto const finishWithNothing = [&] {
    hasInvalidData = hasLoopData;
    return ERR_SUCCESS;
  };

  Arr<TessFaceData> faceData;
  if (Err const err = prepareFaceLoops(mode, faceSet, faceData, status, hasLoopData, counters, log)) return err;
  if (status == FSS_NOTHING) return finishWithNothing();
  if (Err const err = orientFaceLoops(mode, faceSet, faceData, status, counters, log)) return err;
  if (status == FSS_NOTHING) return finishWithNothing();

  Arr<XYZ> partitionPoints, unsharedPoints;
  bool isSomeFaceMeshUnusable = false;
  if (Err const err = partitionFacePoints(mode, faceSet, faceData, partitionPoints, isSomeFaceMeshUnusable,
                                          unsharedPoints, counters, log))
    return err;

  // Asked again before each geometry stage, because the status is captured by reference and may
  // have changed. If pairing the edges leaves FSS_MESH_ONLY, for example, GEOMETRY_OR_MESH skips
  // the later geometry stages, while SOLIDS_ONLY goes on.
  auto const isGoodForGeometry = [&] {
    return mode == TessShapeFactory::SOLIDS_ONLY ||
           (mode == TessShapeFactory::GEOMETRY_OR_MESH && status == FSS_GEOMETRY && !isSomeFaceMeshUnusable);
  };
  TessEdgeMap edges;
  if (isGoodForGeometry()) {
    int openEdgeCount;
    if (Err const err = pairFaceEdges(mode, faceSet, faceData, partitionPoints, unsharedPoints, edges, status,
                                      openEdgeCount, counters, log))
      return err;
    if (status == FSS_NOTHING) return finishWithNothing();
    // A solid needs a closed shell, so a single open edge ends this mode.
    if (mode == TessShapeFactory::SOLIDS_ONLY && openEdgeCount > 0) return ERR_CANCELLED;
  }
  Arr<TessComponent> components;
  if (isGoodForGeometry()) {
    if (Err const err = orientFaceComponents(mode, faceSet, faceData, edges, components, status, counters, log))
      return err;
    if (status == FSS_NOTHING) return finishWithNothing();
  }

  if (isGoodForGeometry() && !TessDebugModes::forcePolymeshes.isSet()) {
    if (Err const err =
            buildGeometryFromFaces(mode, faceSet, faceData, partitionPoints, edges, components, faceSetIndex, owner,
                                   status, hasInvalidData, isSolid, builtFaceCount, counters, log))
      return err;
    // The geometry stage can succeed and yet ask for a mesh; only then does control go on below.
    if (status != FSS_MESH_ONLY) return ERR_SUCCESS;
  }

  // Replaces whatever the geometry attempt may have answered, since a mesh is no solid here.
  isSolid = false;
  return buildPolymeshData(faceSet, faceData, partitionPoints, unsharedPoints.size(), mesh, materialCounts,
                           hasInvalidData, builtFaceCount, counters, log);
}
