/*
 * Walks the faces of a body and finds a point on it. The iterator's place is a face index with a
 * region index; step() moves by one place and skipUnwanted() goes on to an active one. Both
 * rebind() and increment() end with skipUnwanted(), so current() may be used whenever isDone() is
 * false.
 */
#include "pictor/nodes/brep/GBRep.h"

#include "pictor/nodes/brep/GFace.h"
#include "pictor/nodes/brep/LoopEdges.h"

A_CLASS(GBRep, ADDTable{8, 0, {A_FIELD(GBRep, m_faces)}})

GFaceIter::GFaceIter(GBRep const* brep, bool activeOnly, bool withRegions)
    : m_activeOnly(activeOnly), m_withRegions(withRegions) {
  rebind(brep, 0);
}

void GFaceIter::rebind(GBRep const* brep, int first) {
  m_pBRep = brep;
  m_idx = first;
  m_region = -1;
  skipUnwanted();
}

bool GFaceIter::isDone() const { return !m_pBRep || m_idx >= m_pBRep->m_faces.size(); }

GFace* GFaceIter::current() const {
  GFace* const face = m_pBRep->m_faces[m_idx];
  return m_region < 0 ? face : face->m_regions[m_region];
}

void GFaceIter::increment() {
  step();
  skipUnwanted();
}

void GFaceIter::step() {
  GFace const* const face = m_pBRep->m_faces[m_idx];
  // A face with two regions gives region indices -1, 0 and 1 before the next face. With
  // activeOnly, the regions of an inactive face are left out without being looked at.
  bool const hasRegions = m_withRegions && face && (face->isActive() || !m_activeOnly);
  if (hasRegions && m_region + 1 < face->numFaceRegions()) {
    ++m_region;
  } else {
    ++m_idx;
    m_region = -1;
  }
}

void GFaceIter::skipUnwanted() {
  while (m_activeOnly && !isDone() && !(current() && current()->isActive())) step();
}

bool GFaceIter::operator==(GFaceIter const& o) const {
  // Settled first, because a finished iterator may have no body or an index past the end.
  if (isDone() || o.isDone()) return isDone() == o.isDone();
  return m_pBRep == o.m_pBRep && m_idx == o.m_idx && m_region == o.m_region;
}

GBRep::GBRep() = default;
GBRep::GBRep(GBRep const& o) : GNode(o) {}
GBRep::~GBRep() = default;

GNodeType GBRep::getGNodeType() const { return GNT_BREP; }
int GBRep::numSubNodes() const { return m_faces.size(); }
GNode* GBRep::getSubNode(int i) { return m_faces[i]; }
GNode const* GBRep::getSubNode(int i) const { return m_faces[i]; }

void GBRep::initIter(GFaceIter* iter, int first, bool) const { iter->rebind(this, first); }

static GEdge const* findActiveEdge(GFace const& face) {
  for (GEdgeLoop const* loop = face.getFirstGLoop(); loop; loop = loop->m_pNextLoop)
    for (GEdge const* edge : LoopEdges(*loop))
      if (edge->isActive() && edge->numPnts() > 0) return edge;
  return nullptr;
}

Err GBRep::getPntNearGeom(XYZ* out) const {
  for (GFaceIter iter(this, true); !iter.isDone(); iter.increment()) {
    GFace const& face = *iter.current();
    if (GEdge const* edge = findActiveEdge(face)) {
      EdgePnt middle;
      // An edge that can't be evaluated ends the search with its error; the faces below are tried
      // only when no active edge with points was found.
      if (Err const err = edge->evalUV(0.5, &middle)) return err;
      // The middle holds (u, v) for both sides, and this face understands only those of its own.
      face.evaluate(middle[edge->getSide(&face)], *out, nullptr, nullptr, nullptr);
      return ERR_SUCCESS;
    }
  }
  for (GFaceIter iter(this, true); !iter.isDone(); iter.increment())
    if (!iter.current()->evaluateAtCenterOfEnvelope(*out, nullptr, nullptr, nullptr, nullptr)) return ERR_SUCCESS;
  return ERR_FAILURE;
}
