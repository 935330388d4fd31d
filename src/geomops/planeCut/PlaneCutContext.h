// The working state of one plane cut.
#pragma once

#include "basalt/Containers.h"
#include "geomops/planeCut/EdgeRec.h"
#include "history/FaceHist.h"
#include "pictor/nodes/GNode.h"
#include "surfaces/analytic/Plane.h"

class Edge;
class Face;
class Geometry;

// By tag, so that results don't depend on addresses; these only part nodes of one tag.
struct InTagOrder {
  bool operator()(GNode const* a, GNode const* b) const {
    return a->getTag() != b->getTag() ? a->getTag() < b->getTag() : std::less<>()(a, b);
  }
};

// Faces and edges belong to the new geometry, not to this. What lies against the plane's normal is kept.
//
// A section edge has the cut face on side 0 and the face that was cut on side 1. It isn't flipped and runs along N x n, for
// the plane's normal N and the face's n, so that the loop of the face runs against it.
struct PlaneCutContext {
  // Makes the cut face in the new geometry, which must have its generator by then. oldGeom may be null for loose faces.
  PlaneCutContext(Geometry* newGeom, Geometry const* oldGeom, Owner<Plane> plane, int extraKey, bool newFaceHistories);
  PlaneCutContext(PlaneCutContext const&) = delete;

  // Numbers the new edges that come from one face or edge of the old geometry, for their history keys.
  int takeEdgeNumber(int tag);
  // Signed height above the plane; negative is kept.
  double height(XYZ const& pnt) const { return vecDot(pnt - m_plane->getOrigin(), m_normal); }

  Geometry const* m_oldGeom;
  Geometry* m_newGeom;
  Face* m_parentFace = nullptr;  // takes the copies of regions; their cuts leave it as it was
  Owner<Plane> m_plane;
  XYZ m_normal;
  Face* m_cutFace;
  crs::Map<Face const*, Face*> m_faceMap;  // old to new
  crs::Map<Edge const*, EdgeRec> m_edgeRecs;
  int m_edgeCounter = 0;
  int m_extraKey;
  bool m_newFaceHistories;
  crs::Set<Edge const*, InTagOrder> m_edgesInCutPlane;  // old edges
  bool m_isDoubtful = false;                            // faces have to be validated, which takes as long as the cut
  crs::Set<Face const*> m_doubtfulFaces;                // these, old or new, and after a repair all
  bool m_isAmbiguous = false;                           // places don't tell how the edges of some of them are linked
  bool m_keepsNeedles = false;                          // loops that enclose nothing stay, for the caller to repair
  crs::Map<int, int> m_sharedSurfIdxMap;                // old to new
  crs::Map<int, int> m_numEdgesOfTag;
  crs::Map<int, FaceHist> m_keysOfFaceTags;  // of the generator, filled when first needed
};

// The copy of an old face, without loops, in the new geometry or as a region of the parent face. Made on first use.
Face* getOrMakeNewFace(PlaneCutContext* ctx, Face const* oldFace);
Face* findNewFace(PlaneCutContext const* ctx, Face const* oldFace);  // null: none was made

// Takes back a face whose cut has failed: its copy with the copies of its regions. Edges that it shares stay behind.
void dropFaceFromCut(PlaneCutContext* ctx, Face const* oldFace);

// The record stays valid until it is forgotten. *added: it is new and empty.
EdgeRec* findOrAddEdgeRec(PlaneCutContext* ctx, Edge const* oldEdge, bool* added);
void forgetEdgeRec(PlaneCutContext* ctx, Edge const* oldEdge);

// Kept from face to face.
struct ThreadLocalDataForCutFaceWithPlane {
  Arr<double[2]> m_innerVertexUVs, m_innerVertexDirs;
};
ThreadLocalDataForCutFaceWithPlane& getThreadLocalDataForCutFaceWithPlane();  // this thread's
