#include "VHLR/clipping/GNodeClipper.h"
#include "basalt/diagnostics/Reports.h"
#include "geomops/planeCut/CutWithPlaneOptions.h"
#include "pictor/nodes/GPolyMesh.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "GNodeClipper";

namespace {

// The new body is null when all or nothing is inside. The faces, which belong to the old one, give way to what is left of
// them in the new one.
//
// The new one gets no generator. With one it would take the old one's place in the table of tags, though it may go first.
NodeClipStatus cutAtPlane(Geometry const& geom, double const* planePnt, double const* planeNormal, Owner<Geometry>& cut,
                          Face*& cutFace, Arr<Face*>& faces) {
  CutWithPlaneOptions options;
  options.setNoGeomGenerator(true).setReturnInactiveCutFace(true);
  options.setHandleEdgeInCutPlane(false).setFixDefectForOutputIsFullyInside(false);
  bool isInside = false;
  crs::Map<Face const*, Face const*> newToOld;
  cut.reset(geom.cutWithPlane(Plane(planeNormal, planePnt), options, &isInside, &cutFace, &newToOld));
  A_REQUIRE(!isInside || !cut, NodeClipInside);
  if (!cut) return isInside ? NodeClipInside : NodeClipOutside;

  Arr<Face*> left;
  for (Face const* face : faces)
    for (auto const& [newFace, oldFace] : newToOld)
      if (oldFace == face) left.append(const_cast<Face*>(newFace));  // the new body is ours
  faces.swap(left);
  return NodeClipClipped;
}

}

NodeClipStatus GNodeClipper::clipGeometry(Geometry const* geom, Arr<GNode*>* out, Arr<Face*>* sections) {
  Owner<Geometry> kept;
  Arr<Face*> cutFaces;
  NodeClipStatus const result = clipByActivePlanes([&](auto const& pnt, auto const& normal) {
    Owner<Geometry> cut;
    Face* cutFace = nullptr;
    NodeClipStatus const status = cutAtPlane(kept ? *kept : *geom, pnt, normal, cut, cutFace, cutFaces);
    if (status != NodeClipClipped) return status;
    kept.swap(cut);
    if (cutFace && sections) cutFaces.append(cutFace);
    if (cutFace && !sections)
      for (EdgeLoopIter it(cutFace); !it.isDone(); it.increment()) it.data()->setVisibleType(VT_HIDDEN);
    return status;
  });
  if (result != NodeClipClipped) return result;
  if (sections) sections->appendAll(cutFaces);
  out->append(kept.release());
  return result;
}

NodeClipStatus GNodeClipper::clipPolyMesh(FacetedTopology& mesh) const {
  Outline box;
  if (!mesh.getOutline(&box)) return NodeClipOutside;
  NodeClipStatus const result = clipByActivePlanes([&](auto const& pnt, auto const& normal) {
    return clipPolyMesh(&mesh, pnt, normal, /*sectionNodes=*/nullptr, /*sectionFaces=*/nullptr, /*cap=*/false,
                        /*hideCutEdges=*/false);
  });
  return mesh.numFacets() == 0 ? NodeClipOutside : result;
}

NodeClipStatus GNodeClipper::clipPolyMesh(FacetedTopology const* mesh, Owner<FacetedTopology>& out) {
  out.reset();
  Outline box;
  if (!mesh->getOutline(&box)) return NodeClipOutside;
  NodeClipStatus const position = checkNodeBox(box);
  if (position != NodeClipClipped) return position;
  Owner<FacetedTopology> kept(new FacetedTopology(*mesh));
  NodeClipStatus const result = clipPolyMesh(*kept);
  if (result == NodeClipClipped) out = std::move(kept);
  return result;
}

NodeClipStatus GNodeClipper::clipGPolyMesh(GPolyMesh const* mesh, Arr<GNode*>* out, Arr<Face*>* sections) {
  Owner<GPolyMesh> kept = mesh->copy();
  kept->assignGInfo(*mesh);
  FacetedTopology const* const old = mesh->getTopology();
  bool const isLarge = old && old->numPoints() > old->getMaxNumPoints() / 2;
  FacetedTopology* const topology =
      kept->getFacetedTopologyForWrite(FacetedTopology::FT_EDGE_FLAGS | (isLarge ? FacetedTopology::FT_WIDE : 0));
  NodeClipStatus const result = clipPolyMesh(*topology);
  if (result == NodeClipInside) return result;
  int const numOld = out->size();
  if (sections && old) addSections(*old, *out, *sections);  // within a body they are all that is left
  if (result == NodeClipClipped) out->append(kept.release());
  return out->size() > numOld ? NodeClipClipped : NodeClipOutside;
}

// A cut leaves the mesh open, and then it has no section at the next plane. So each plane gets the mesh as the others cut and
// close it.
void GNodeClipper::addSections(FacetedTopology const& mesh, Arr<GNode*>& nodes, Arr<Face*>& faces) const {
  for (int i = m_clipStatus.size() - 1; i >= 0; --i) {
    if (!m_clipStatus[i]) continue;
    FacetedTopology rest(mesh);
    for (int k = m_clipStatus.size() - 1; k >= 0; --k)
      if (k != i && m_clipStatus[k])
        (void)clipPolyMesh(&rest, m_clipPlanes[2 * k], m_clipPlanes[2 * k + 1], /*sectionNodes=*/nullptr,
                           /*sectionFaces=*/nullptr, /*cap=*/true, /*hideCutEdges=*/false);
    (void)clipPolyMesh(&rest, m_clipPlanes[2 * i], m_clipPlanes[2 * i + 1], &nodes, &faces, /*cap=*/false,
                       /*hideCutEdges=*/false);
    if (rest.numFacets() == 0) return;  // the body isn't there at all
  }
}
