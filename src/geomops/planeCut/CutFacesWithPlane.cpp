// The plane cut of faces that need not form a body.
#include "geomops/planeCut/CutFaceLoops.h"
#include "geomops/planeCut/CutFaceWithPlane.h"
#include "geomops/planeCut/CutWithPlaneOptions.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

// Edges bring copies of the faces behind them along, whether these are to be cut or not.
static void dropNeighbours(PlaneCutContext& ctx) {
  Arr<Face const*> neighbours;
  for (auto const& [oldFace, newFace] : ctx.m_faceMap)
    if (newFace && !newFace->getFirstLoop() && oldFace->getFirstLoop()) neighbours.append(oldFace);
  for (Face const* oldFace : neighbours) dropFaceFromCut(&ctx, oldFace);
}

// ERR_FAILURE: the result is of no use.
static Err cutFaces(Arr<Face const*> const& faces, PlaneCutContext& ctx) {
  CutWithPlaneOptions options;
  options.setCutPlaneEdgesForTwoSidedFace(true);
  Arr<Edge*> cutEdges;
  bool hasCut = false, keepsSome = false;
  for (Face const* face : faces) {
    bool faceCut = false;
    Err const err = cutFaceWithPlane(face, &cutEdges, &ctx, &faceCut, options);
    if (err && err != ERR_SINGULAR) return ERR_FAILURE;
    keepsSome |= findNewFace(&ctx, face) != nullptr;
    hasCut |= faceCut;
  }
  dropNeighbours(ctx);
  if (hasCut && !cutEdges.empty() &&
      buildLoopsFromCutEdges(ctx.m_cutFace, &cutEdges, ctx.m_newGeom->getTessEpsCntrl(), /*useSideFlag=*/true,
                             /*rebuildFlag=*/false, /*ambiguous=*/nullptr)) {
    return ERR_FAILURE;
  }
  return hasCut && !keepsSome ? ERR_FAILURE : ERR_SUCCESS;
}

Geometry* faceXPlaneToCutFace(Arr<Face const*>& faces, Plane const& plane, Face** cutFace, Geometry* geom) {
  if (cutFace) *cutFace = nullptr;
  GeometryOwner result(new Geometry(TessEpsCntrl()), geom ? geom->getCurGeomGenerator() : nullptr);
  XYZ x, y, normal, origin;
  plane.getVecs(x, y, normal, origin);
  PlaneCutContext ctx(result, geom, Owner<Plane>(new Plane(x, -y, origin)), /*extraKey=*/-1,
                      /*newFaceHistories=*/false);
  if (cutFaces(faces, ctx)) return nullptr;
  EdgeLoop const* const loop = ctx.m_cutFace->getFirstLoop();
  if (!loop || !loop->first() || loop->first() == loop->last()) ctx.m_cutFace->setInactive();
  if (cutFace) *cutFace = ctx.m_cutFace;
  return result.relinquish();
}
