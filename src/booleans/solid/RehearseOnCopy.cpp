// Once a try has taken the loops off the operands' faces, nothing brings them back. So one that may still fail then is made on a
// copy first.
#include <algorithm>

#include "basalt/diagnostics/DbgReportHold.h"
#include "booleans/solid/BooleanController.h"
#include "history/LocalGeomGenerator.h"
#include "topology/copying/GeomCopyData.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

int BooleanController::rehearseOnCopy(Err (BooleanController::*build)()) const {
  LocalGeomGenerator generator;  // the operand's own one would remember what a refused Boolean has made
  GeomCopyData::FaceMap faces;
  GeomCopyData::EdgeMap edges;
  GeomCopyData request(/*generator=*/nullptr);
  Owner<Geometry> const copy(m_pGeom0->copy(request.unsetOnlyActive().setSrc2CopyMaps(&faces, &edges)));
  if (!copy) return -1;
  int maxTag, maxLoopTag;
  copy->getMaxTag(maxTag, maxLoopTag);
  generator.getGeomTableForWrite()->reserveId(std::max(maxTag, 0) + 1, /*skipUsageCheck=*/true);
  copy->setCurGeomGenerator(&generator);

  BooleanController rehearsal(*this);
  rehearsal.moveToCopy(copy.get(), faces, edges);
  DbgReportHold reports;
  bool isPlausible = false;
  bool const succeeds = !(rehearsal.*build)() && !rehearsal.finishResult(/*absorbedTags=*/nullptr) &&
                        !rehearsal.validateResult(&isPlausible) && isPlausible;
  reports.drop();
  if (!succeeds) return -1;
  auto const isLeft = [](Arr<Face*> const& operand) {
    return std::any_of(operand.begin(), operand.end(), [](Face const* face) { return face->isActive(); });
  };
  return isLeft(rehearsal.m_geom0Faces) + isLeft(rehearsal.m_geom1Faces);
}

// With what is known when the vertices have been found. The later stages find out the rest anew.
void BooleanController::moveToCopy(Geometry* copy, crs::Map<Face const*, Face*>& faces,
                                   crs::Map<GEdgeBase const*, GEdgeBase*>& edges) {
  m_pGeom0 = copy;
  for (auto* list : {&m_geom0Faces, &m_geom1Faces, &m_geom0FacesNearGeom1, &m_geom1FacesNearGeom0})
    for (Face*& face : *list) face = faces[face];
  for (VertexInfo& vertex : m_vertices)
    for (int operand : {0, 1}) {
      for (PntOnEdge& pnt : vertex.m_pntsOnEdges[operand]) pnt.m_pEdge = static_cast<Edge*>(edges[pnt.m_pEdge]);
      Face const*& interiorFace = vertex.m_interiorFaces[operand].m_pFace;
      if (interiorFace) interiorFace = faces[interiorFace];
    }
  m_edgeClass.clear();
  m_edgeOutlines.clear();

  crs::Map<Face const*, Outline> faceOutlines;
  for (auto const& [face, outline] : m_faceOutlines) faceOutlines[faces[face]] = outline;
  m_faceOutlines.swap(faceOutlines);
  std::unordered_set<EdgeLoop const*> farLoops;
  for (EdgeLoop const* loop : m_farLoops) farLoops.insert(static_cast<EdgeLoop*>(edges[loop]));
  m_farLoops.swap(farLoops);
}
