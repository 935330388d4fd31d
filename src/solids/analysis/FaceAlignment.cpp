#include "basalt/Vectors.h"
#include "solids/analysis/ExtrusionAnalysis.h"
#include "surfaces/SurfaceCast.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

void ExtrusionAnalysis::findFacesProjectingToShadowEdge(Edge const* shadowEdge, crs::Set<Face const*>* faces) const {
  auto const addWall = [&](Edge const* edge) {
    auto const found = m_generatingFaces.find(edge);
    if (found != m_generatingFaces.end() && isWall(found->second)) faces->insert(found->second);
  };
  addWall(shadowEdge);
  auto const repeated = m_coincidentEdges.find(shadowEdge);
  if (repeated == m_coincidentEdges.end()) return;
  for (Edge const* edge : repeated->second) addWall(edge);
}

// Caps are parallel to the base, also where the extrusion is oblique.
bool ExtrusionAnalysis::isCap(Face const* face) const {
  Plane const* const plane = surfaceCast<Plane>(face->getSurface());
  XYZ const normal = m_plane.getNorm();
  if (!plane || !vecsAreParallel(plane->getNorm(), normal)) return false;
  double const height = vecDot(plane->getOrigin() - m_plane.getOrigin(), normal);
  double const rise = vecDot(normal, m_direction);
  double const tol = m_pGeometry->getVertexTol();
  return std::fabs(height - m_startParameter * rise) < tol || std::fabs(height - m_endParameter * rise) < tol;
}

crs::Map<GFace const*, ExtrusionAnalyzerFaceAlignment::Enum> ExtrusionAnalysis::calculateFaceAlignment() const {
  crs::Set<Edge const*> outline;
  crs::Set<Face const*> wallsOnOutline, wallsInside;
  for (ConstEdgeLoopIter it(m_pShadowFace); !it.isDone(); it.increment()) {
    outline.insert(it.data());
    auto const repeated = m_coincidentEdges.find(it.data());
    if (repeated != m_coincidentEdges.end()) outline.insert(repeated->second.begin(), repeated->second.end());
    findFacesProjectingToShadowEdge(it.data(), &wallsOnOutline);
  }
  Arr<Edge const*> shadowEdges;
  std::as_const(*m_oShadowGeometry).getEdges(shadowEdges, /*activeOnly=*/false);
  for (Edge const* edge : shadowEdges)
    if (!outline.count(edge)) findFacesProjectingToShadowEdge(edge, &wallsInside);

  crs::Map<GFace const*, ExtrusionAnalyzerFaceAlignment::Enum> alignments;
  for (GFaceIter it(m_pGeometry, /*activeOnly=*/true); !it.isDone(); it.increment()) {
    Face const* const face = asFace(it.current());
    auto& alignment = alignments[face] = ExtrusionAnalyzerFaceAlignment::Unaligned;
    if (isCap(face))
      alignment = ExtrusionAnalyzerFaceAlignment::FullyAligned;
    else if (wallsOnOutline.count(face))
      alignment = wallsInside.count(face) ? ExtrusionAnalyzerFaceAlignment::PartiallyAligned
                                          : ExtrusionAnalyzerFaceAlignment::FullyAligned;
  }
  return alignments;
}
