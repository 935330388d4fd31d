#include "VHLR/quadtree/faces/FaceFaceVHLR.h"

#include "VHLR/quadtree/faces/FaceFillings.h"
#include "basalt/diagnostics/Reports.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

static bool areAllLoopsOpen(Face const* face) {
  for (GEdgeLoop const* loop = face->getFirstGLoop(); loop; loop = loop->m_pNextLoop)
    if (!loop->m_isOpen) return false;
  return true;
}

FaceFaceVHLR::FaceFaceVHLR(GInstanceVHLR* instance, GInstanceVHLR const* context, int index, Face* face, Geometry* geom)
    : FaceVHLR(instance, index), m_face(face), m_geom(geom) {
  A_REQUIRE(face && geom);
  AuxDataVHLR const* const view = getViewRecord();
  if (!view) return;
  bool isExcluded = false, isSolid = false;
  setFlag(FILLED, hasVisibleFilling(face, *view, context, &isExcluded, &isSolid));
  setFlag(NO_FILLING, isExcluded);
  if (!hasFlag(FILLED)) return;
  if (isSolid) setFlag(FLAGGED, false);
  if (areAllLoopsOpen(face)) {
    setFlag(FILLED, false);
    setFlag(NO_FILLING);
  }
}

FaceFaceVHLR::FaceFaceVHLR(FaceFaceVHLR const& o)
    : FaceVHLR(o), m_face(o.m_face), m_baseFace(o.m_baseFace), m_geom(o.m_geom), m_extraIndex(o.m_extraIndex) {
  A_REQUIRE(m_face && m_geom);
}

FaceFaceVHLR::~FaceFaceVHLR() = default;

Owner<FaceVHLR> FaceFaceVHLR::clone() const { return Owner<FaceVHLR>(new FaceFaceVHLR(*this)); }

void FaceFaceVHLR::setNodes(GNode* face, GNode* geom) {
  A_REQUIRE(face && face->isKindOf(Face::s_GetARunTimeClass()));
  A_REQUIRE(geom && geom->isKindOf(Geometry::s_GetARunTimeClass()));
  m_face = static_cast<Face*>(face);
  m_geom = static_cast<Geometry*>(geom);
}

void FaceFaceVHLR::clearHatching() {
  if (m_face->getFilling()) m_face->clearHatching();
}
