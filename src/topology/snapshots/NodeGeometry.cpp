/*
 * Keeps the shape of a single edge or face so that it can be compared with a node or put back into
 * one. The constructors read the shape from a live node, restoreNode writes it into a given or new
 * node, and equalsNode tells whether a node still has it. Links to neighbouring nodes are not
 * stored, so whoever restores a node has to connect it.
 */
#include "topology/snapshots/NodeGeometry.h"

#include "basalt/Planar.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/surfaceSurface/SurfaceCoincidence.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "SnapshotData";

A_CLASS(NodeGeometry, ADDTable{8, 0, {}})
A_CLASS(EdgeGeometry, ADDTable{8,
                               1,
                               {A_FIELD(EdgeGeometry, m_interiorEdgePnts),
                                A_FIELD(EdgeGeometry, m_firstAndLastEdgePnts), A_FIELD(EdgeGeometry, m_flags)}})
A_CLASS(FaceGeometry, ADDTable{8, 1, {A_FIELD(FaceGeometry, m_flipOrient), A_FIELD(FaceGeometry, m_pSurf)}})

// Edges

EdgeGeometry::EdgeGeometry(Edge const& edge)
    : m_interiorEdgePnts(edge.m_pnts), m_firstAndLastEdgePnts{edge.m_first, edge.m_last}, m_flags(edge.m_edgeFlags) {}

GNode* EdgeGeometry::restoreNode(GNode* node, Geometry* geom) const {
  auto* const edge =
      node ? dynamic_cast<Edge*>(node) : new Edge(geom, /*hist=*/nullptr, nullptr, nullptr, false, false);
  // Null arises only from a given node that isn't an Edge; new doesn't return null.
  if (!edge) return nullptr;
  edge->m_edgeFlags = m_flags;
  edge->m_pnts = m_interiorEdgePnts;
  edge->m_first = m_firstAndLastEdgePnts[0];
  edge->m_last = m_firstAndLastEdgePnts[1];
  return edge;
}

// Both 2D points of an EdgePnt must agree within the tolerance of vecAlmostEqual2d.
static bool areEqual(EdgePnt const& a, EdgePnt const& b) {
  return vecAlmostEqual2d(a[0], b[0]) && vecAlmostEqual2d(a[1], b[1]);
}

bool EdgeGeometry::equalsNode(GNode const* node) const {
  if (!node) return false;
  auto const* const edge = dynamic_cast<Edge const*>(node);
  // A node of another kind is reported and answered with true, unlike null, which gives false.
  if (!edge) return A_FAIL(true, 8, "downcast failed");
  // Flags must match exactly and points within tolerance. std::equal gets both ends, so lists of
  // different length are unequal and neither is read past its end.
  return m_flags == edge->m_edgeFlags && areEqual(m_firstAndLastEdgePnts[0], edge->m_first) &&
         areEqual(m_firstAndLastEdgePnts[1], edge->m_last) &&
         std::equal(m_interiorEdgePnts.begin(), m_interiorEdgePnts.end(), edge->m_pnts.begin(), edge->m_pnts.end(),
                    areEqual);
}

// Faces

// A shared surface is backed up as a copy of its master: the backup must not depend on the geometry.
FaceGeometry::FaceGeometry(Face const& face) : m_flipOrient(face.isNormalFlipped()) {
  Surface const* const surface = face.getSurface();
  if (!surface) return;
  m_pSurf = surface->copy(/*copyEnvelope=*/false);
  // The copy was made without an envelope. It gets the one of the face's own surface, which may
  // differ from that of a shared master. If there is none to be had, the copy stays as it is.
  Envelope envelope;
  if (m_pSurf && face.getOwnSurface()->getEnvelope(&envelope) == ERR_SUCCESS) m_pSurf->updateEnvelopeForEnv(envelope);
}

FaceGeometry::FaceGeometry(Owner<Surface> surface, bool flipOrient)
    : m_flipOrient(flipOrient), m_pSurf(std::move(surface)) {}

FaceGeometry::FaceGeometry(FaceGeometry const& other) : NodeGeometry(other), m_flipOrient(other.m_flipOrient) {
  if (other.m_pSurf) m_pSurf = other.m_pSurf->copy(/*copyEnvelope=*/true);
}

// The argument is taken by value, so the surface has been copied or moved before anything here
// changes, and assigning an object to itself works.
FaceGeometry& FaceGeometry::operator=(FaceGeometry other) {
  m_flipOrient = other.m_flipOrient;
  m_pSurf = std::move(other.m_pSurf);
  return *this;
}

GNode* FaceGeometry::restoreNode(GNode* node, Geometry* geom) const {
  auto* const face = node ? dynamic_cast<Face*>(node) : new Face;
  if (!face) return nullptr;
  // Only a new face is handed to the geometry; a given one keeps its owner.
  if (!node) geom->acquireFace(face);
  // The face gets a copy of its own, so this backup stays intact and can be restored again. A
  // backup without a surface clears the face's surface.
  face->m_pSurf = m_pSurf ? m_pSurf->copy(/*copyEnvelope=*/false) : nullptr;
  face->setNormalFlipped(m_flipOrient);
  return face;
}

bool FaceGeometry::equalsNode(GNode const* node) const {
  if (!node) return false;
  auto const* const face = dynamic_cast<Face const*>(node);
  if (!face) return A_FAIL(true, 8, "downcast failed");
  return face->isNormalFlipped() == m_flipOrient && surfacesAreEquivalent(face->getSurface(), m_pSurf.get());
}
