// Which lines belong to a face.
#include "VHLR/quadtree/faces/FaceFaceVHLR.h"
#include "VHLR/quadtree/lines/EdgeVHLR.h"
#include "VHLR/quadtree/lines/GCurveVHLR.h"
#include "VHLR/quadtree/lines/GPolyLineVHLR.h"
#include "intersection/surfaceSurface/SurfaceCoincidence.h"
#include "topology/faces/Face.h"

// All instances of a symbol have its edges and faces, each at a place of its own.
bool EdgeVHLR::isSameHostEdge(LineVHLR const& other) const {
  return other.getTypeCode() == TYPE_EDGE && other.m_instance == m_instance &&
         static_cast<EdgeVHLR const&>(other).m_edge == m_edge;
}

bool EdgeVHLR::liesOnFace(FaceVHLR const& face) const {
  if (face.getTypeCode() != FaceVHLR::TYPE_FACE || face.m_instance != m_instance) return false;
  Face const* const own = static_cast<FaceFaceVHLR const&>(face).m_face;
  return m_edge->getFace(0) == own || m_edge->getFace(1) == own;
}

bool GCurveVHLR::liesOnFace(FaceVHLR const& face) const { return hasFlag(HAS_OWNER_FACE) && m_ownerFace == &face; }

// A polyline on one part of a surface also lies on the other parts.
static bool isOnSameSurface(FaceFaceVHLR const& owner, FaceFaceVHLR const& face) {
  if (owner.m_face == face.m_face) return true;
  return owner.m_geom == face.m_geom && surfacesAreCoincident(owner.m_face->getSurface(), face.m_face->getSurface());
}

bool GPolyLineVHLR::liesOnFace(FaceVHLR const& face) const {
  if (hasFlag(HAS_OWNER_FACE) && m_ownerFace == &face) return true;
  if (!m_ownerFace || m_ownerFace->m_instance != face.m_instance) return false;
  if (m_ownerFace->getTypeCode() != FaceVHLR::TYPE_FACE || face.getTypeCode() != FaceVHLR::TYPE_FACE) return false;
  return isOnSameSurface(static_cast<FaceFaceVHLR const&>(*m_ownerFace), static_cast<FaceFaceVHLR const&>(face));
}
