#include "geomops/planeCut/PlaneCutContext.h"

#include "history/FaceHist.h"
#include "history/GeomGenerator.h"
#include "history/GeomTable.h"
#include "history/HistTableIters.h"
#include "history/HistTypes.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

PlaneCutContext::PlaneCutContext(Geometry* newGeom, Geometry const* oldGeom, Owner<Plane> plane, int extraKey,
                                 bool newFaceHistories)
    : m_oldGeom(oldGeom),
      m_newGeom(newGeom),
      m_plane(std::move(plane)),
      m_normal(m_plane->getNorm()),
      m_extraKey(extraKey),
      m_newFaceHistories(newFaceHistories) {
  FaceHist const hist(CutPlaneFace, -1, extraKey);
  bool const hasKey = newFaceHistories && newGeom->getCurGeomGenerator();
  m_cutFace = new Face(hasKey ? &hist : nullptr, m_plane->copy(/*copyEnvelope=*/false).release(), newGeom,
                       /*normalFlipped=*/false);
}

int PlaneCutContext::takeEdgeNumber(int tag) {
  int const runningNumber = m_edgeCounter++;
  GeomGenerator const* const generator = m_newGeom->getCurGeomGenerator();
  return generator && !generator->oldCutWithPlaneHistoryKeys() ? m_numEdgesOfTag[tag]++ : runningNumber;
}

// Copies of faces

// The generator would search all its keys for each tag.
static FaceHist const* findOwnKey(PlaneCutContext& ctx, GeomGenerator const& generator, int tag) {
  if (ctx.m_keysOfFaceTags.empty())
    for (FaceHistTableIter it(generator); !it.isDone(); ++it)
      ctx.m_keysOfFaceTags.try_emplace(it.getId(), it.getHist());
  auto const found = ctx.m_keysOfFaceTags.find(tag);
  return found == ctx.m_keysOfFaceTags.end() ? nullptr : &found->second;
}

// A face that this step has made before keeps its own key, and with it its tag.
static FaceHist getKeyOfCopy(PlaneCutContext& ctx, GeomGenerator const& generator, int oldTag) {
  bool const isOfThisStep = oldTag >= 0 && generator.getGeomTable().getGeomGeneratorId(oldTag) == generator.id();
  FaceHist const* const ownKey = isOfThisStep && !ctx.m_newFaceHistories ? findOwnKey(ctx, generator, oldTag) : nullptr;
  return ownKey ? *ownKey : FaceHist(CopiedFace, oldTag, ctx.m_extraKey);
}

static Face* copyFace(PlaneCutContext& ctx, Face const* oldFace) {
  GeomGenerator const* const generator = ctx.m_newGeom->getCurGeomGenerator();
  FaceHist hist;
  if (generator) hist = getKeyOfCopy(ctx, *generator, oldFace->getTag());
  FaceHist const* const key = generator ? &hist : nullptr;

  // Loose faces without their geometry can't share surfaces there: each gets a copy of its own.
  bool const isOfGeometry = !ctx.m_parentFace;
  Face* const newFace = oldFace->usesSharedSurface() && ctx.m_oldGeom
                            ? ctx.m_oldGeom->copyFaceWithSharedSurface(oldFace, ctx.m_newGeom, ctx.m_sharedSurfIdxMap,
                                                                       key, /*copyEnvelope=*/true, isOfGeometry)
                            : oldFace->copy(key, ctx.m_newGeom, /*copyEnvelope=*/true, isOfGeometry);
  if (!newFace) return nullptr;
  if (ctx.m_parentFace) ctx.m_parentFace->acquireOneFaceRegion(newFace);
  if (!generator) newFace->setTag(oldFace->getTag());
  return newFace;
}

Face* getOrMakeNewFace(PlaneCutContext* ctx, Face const* oldFace) {
  if (!oldFace) return nullptr;
  Face*& newFace = ctx->m_faceMap[oldFace];
  if (!newFace) newFace = copyFace(*ctx, oldFace);
  return newFace;
}

Face* findNewFace(PlaneCutContext const* ctx, Face const* oldFace) {
  auto const found = ctx->m_faceMap.find(oldFace);
  return found == ctx->m_faceMap.end() ? nullptr : found->second;
}

// Dropping a face

static bool isRegionOf(Face const* region, Face const* owner) {
  for (GFaceRegionIter it(owner); !it.isDone(); it.increment())
    if (it.current() == region) return true;
  return false;
}

// The copies of its regions, and of theirs, go with it.
static void forgetFace(PlaneCutContext& ctx, Face const* oldFace) {
  ctx.m_doubtfulFaces.erase(findNewFace(&ctx, oldFace));  // another may get its address
  ctx.m_faceMap.erase(oldFace);
  for (GFaceRegionIter it(oldFace); !it.isDone(); it.increment())
    if (auto const* const region = dynamic_cast<Face const*>(it.current())) forgetFace(ctx, region);
}

void dropFaceFromCut(PlaneCutContext* ctx, Face const* oldFace) {
  Face* const newFace = findNewFace(ctx, oldFace);
  if (!newFace) return;
  forgetFace(*ctx, oldFace);
  Face* const owner = isRegionOf(newFace, ctx->m_parentFace) ? ctx->m_parentFace : nullptr;
  ctx->m_newGeom->removeFace(newFace, /*makeInactive=*/false, /*swappedEdges=*/nullptr, owner);
  for (ConstEdgeLoopIter it(oldFace); !it.isDone(); it.increment())
    if (it.data()->isSingleSided(nullptr)) forgetEdgeRec(ctx, it.data());
}

// Edges

EdgeRec* findOrAddEdgeRec(PlaneCutContext* ctx, Edge const* oldEdge, bool* added) {
  auto const [place, isNew] = ctx->m_edgeRecs.try_emplace(oldEdge);
  if (added) *added = isNew;
  return &place->second;
}

void forgetEdgeRec(PlaneCutContext* ctx, Edge const* oldEdge) { ctx->m_edgeRecs.erase(oldEdge); }

ThreadLocalDataForCutFaceWithPlane& getThreadLocalDataForCutFaceWithPlane() {
  static thread_local ThreadLocalDataForCutFaceWithPlane data;
  return data;
}
