/*
 * Performs the steps of a plane cut face by face against one shared context. Cutting a face first
 * cuts its edges, then treats those that lie on the plane, and builds section edges at the end if
 * there is a new face to carry them.
 */
#include "geomops/planeCut/SamplePlaneCut.h"

#include "geomops/planeCut/CrossSectionEdges.h"
#include "geomops/planeCut/CutEdgeWithPlane.h"
#include "geomops/planeCut/EdgesOnCutPlane.h"
#include "topology/loops/EdgeLoopIter.h"

SamplePlaneCut::SamplePlaneCut(Geometry const& body, XYZ const& normal, XYZ const& origin)
    : m_result(new Geometry(body)),
      m_ctx(m_result.get(), &body, Owner<Plane>(new Plane(normal, origin)), /*extraKey=*/-1,
            /*newFaceHistories=*/false) {}

void SamplePlaneCut::cutEdges(Face const* face, Arr<CutPoint>* cutPoints, Arr<Edge*>* newEdges) {
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) {
    bool added = false;
    EdgeRec* const rec = findOrAddEdgeRec(&m_ctx, it.data(), &added);
    // Two faces share an edge, so the second one finds the record filled and reuses its points and
    // new edges instead of cutting again.
    if (added) cutEdgeWithPlane(it.data(), rec, &m_ctx, /*useVertexTol=*/true);
    cutPoints->appendAll(rec->m_cutPoints);
    if (newEdges) rec->collectNewEdges(newEdges);
  }
}

Err SamplePlaneCut::cutFace(Face const* face, Arr<Edge*>* sectionEdges) {
  Arr<CutPoint> cutPoints;
  Arr<Edge*> newEdges;
  cutEdges(face, &cutPoints, &newEdges);
  Face* newFace = findNewFace(&m_ctx, face);
  if (Err const err = handleEdgesOnCutPlane(m_ctx.m_plane.get(), face, &m_ctx, &newEdges, &cutPoints, &newFace)) {
    return err;
  }
  // Without a new face there is nothing to section, which counts as success.
  if (!newFace) return ERR_SUCCESS;
  Arr<UVCutPoint> sectionPoints;
  Arr<double[2]> innerUVs, innerDirs;
  return makeCrossSectionEdgesForFace(newFace, &cutPoints, &m_ctx, &sectionPoints, sectionEdges, &innerUVs, &innerDirs,
                                      &m_options);
}
