// Divides the parameter plane of a face by further edges, and makes a face of each region.
#pragma once

#include <deque>
#include <unordered_map>

#include "Triangulation/creasing/AutoCreasingVersion.h"
#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "faceops/regions/FaceRegionArrangement.h"
#include "history/LocalGeomGenerator.h"
#include "intersection/PntOnEdge.h"
#include "pictor/curves/Tolerances.h"
#include "topology/geometry/Geometry.h"

class Face;
class GCurve;

// The stretch of one edge between two vertices of a region's loop, by their places in the loop.
struct FaceRegionSection {
  int m_start, m_end;
  Edge const* m_sourceEdge;
};

// The steps run once each, in the order in which they stand here. The first that fails ends the work; what was made until
// then stays. All arguments must outlive the helper.
//
// New edges have histories that name the face, the curve or boundary edge that they lie on and their place there, so that
// the same division gives the same tags again.
class FaceRegionsCreationHelper {
 public:
  // For regions of a face, made as faces of the geometry or as regions that the face owns.
  //
  // A curve is known by its entry in curveIds, by its index or by its tag. newFaces, which may be null, is added to.
  FaceRegionsCreationHelper(Arr<GCurve const*> const& curves, Geometry* geometry, Face* face, bool asFaceRegions,
                            Arr<Face*>* newFaces, Arr<int> const* curveIds, bool useCurveIndexAsId,
                            AutoCreasingVersion const* version);
  FaceRegionsCreationHelper(FaceRegionsCreationHelper const&) = delete;
  FaceRegionsCreationHelper& operator=(FaceRegionsCreationHelper const&) = delete;

  bool isValid() const { return m_isValid; }

  // Collects the edges: copies of the face's own ones, then the curves, projected onto the face. Curves that can't be
  // projected are left out.
  Err prepareEdges();
  // Makes edges that meet share nodes. Where two coincide, the one that came first counts.
  Err intersectRegionEdges();
  // With segmentRegionsOnly only the regions to the left of all curves around them count.
  Err identifyFaceRegions(bool segmentRegionsOnly);
  Arr<FaceRegionFace> const& getRegions() const { return m_regions; }
  Err createRegionFace(FaceRegionFace const& region);

 protected:
  // For derived classes: without curves, or without a face to divide.
  FaceRegionsCreationHelper(Arr<GCurve const*> const* curves, Geometry* geometry, Face* face, Face const* boundingFace);

  // Makes the edge of a section, or finds it. It is the geometry's.
  virtual Err createEdge(Arr<FaceRegionNode*> const& loopNodes, int startIdx, int endIdx, Edge const* sourceEdge,
                         Face* newFace, Edge** out);

  void addRegionEdge(Edge* edge, int curveId, int pieceIndex);
  FaceRegionEdge* findRegionEdge(Edge const* edge);  // null: not in the arrangement
  FaceRegionEdge const* findRegionEdge(Edge const* edge) const {
    return const_cast<FaceRegionsCreationHelper*>(this)->findRegionEdge(edge);
  }

  // The sections of a loop from its first vertex on, without those along artificial edges.
  Err findSections(Arr<FaceRegionNode*> const& loopNodes, Arr<FaceRegionSection>* sections) const;
  Err createRegionLoop(Arr<FaceRegionNode*> const& loopNodes, Face* newFace);
  // Gives a new face, whose loops run counter-clockwise in the parameters, the orientation of the face that is divided.
  void orientLikeFace(Face* newFace) const;

  // The parameters of a section at both ends of it, and its points in its own direction.
  Err computeSectionPoints(Arr<FaceRegionNode*> const& loopNodes, int startIdx, int endIdx, Edge const* sourceEdge,
                           double (&params)[2], Arr<UV>* uvs) const;
  // What names a section in histories: the tag of the boundary edge or the id of the curve, and the place on it.
  Err computeEdgeHistIds(Edge const* sourceEdge, FaceRegionNode const* a, FaceRegionNode const* b, bool* isBoundary,
                         int* id1, int* id2) const;
  // Puts the new face on the free side of an edge that runs through these points, given in the edge's stored order. False:
  // the points on both faces aren't the same in space, and nothing changed.
  bool attachToEdge(Edge* edge, Face* newFace, Arr<UV> const& uvs, bool is3DArc) const;
  Edge* createNewEdge(EdgeHist const* hist, Face* newFace, Arr<UV> const& uvs, bool isFlipped, bool is3DArc) const;

  Arr<GCurve const*> const* m_curves;  // null: none
  Geometry* m_geometry;
  Face* m_face;
  Face const* m_boundingFace;  // takes the place of the face where there is none
  bool m_asFaceRegions = false;
  Arr<Face*>* m_newFaces = nullptr;
  Arr<int> const* m_curveIds = nullptr;
  bool m_useCurveIndexAsId = false;
  AutoCreasingVersion m_version{1};
  TessEpsCntrl m_tols;
  bool m_isValid = false;

  // The face copy has its edges in the geometry, whose current generator is this one.
  Owner<Geometry> m_tempGeometry;
  Owner<LocalGeomGenerator> m_tempGenerator;
  Owner<Face> m_faceCopy;

 private:
  Err addBoundaryEdges();
  Err addCurves();

  Err intersectEdgePair(FaceRegionEdge& earlier, FaceRegionEdge& later);
  Err excludeOverlap(FaceRegionEdge& regionEdge, FaceRegionNode* a, FaceRegionNode* b);
  void insertOverlapNode(FaceRegionEdge& regionEdge, int i);
  void excludeCutOverlaps(FaceRegionEdge& regionEdge);
  Err joinAtPole(FaceRegionEdge& artificial, FaceRegionEdge const& regular);
  Err findOrInsertNode(FaceRegionEdge& regionEdge, PntOnConstEdge const& pnt, FaceRegionNode** node);
  Err mergeNodes(FaceRegionNode* keep, FaceRegionNode* drop);

  bool divideCrossingChords(Arr<double[2]> const& crossings);
  bool divideChord(FaceRegionNode* a, FaceRegionNode* b);
  void collectBoundaryLoops(Arr<Arr<int>>* loops) const;
  void collectSegments(Arr<int[2]>* segments) const;

  Edge const* findCommonEdge(FaceRegionNode const* a, FaceRegionNode const* b) const;
  bool nodesAreAdjacentOnEdge(FaceRegionNode const* a, FaceRegionNode const* b, Edge const* edge) const;
  // By the lowest tag among the face's edges, and that of the edge after it.
  Err tagRegionFace(Face* face) const;
  Edge* findReusableEdge(EdgeHist const& hist, Arr<UV> const& uvs, bool isBackwards, Edge const* sourceEdge) const;

  std::deque<FaceRegionNode> m_nodes;  // in the order in which they were made, merged ones too
  Arr<FaceRegionEdge> m_regionEdges;
  std::unordered_map<Edge const*, int> m_regionEdgeIndices;
  Arr<int> m_boundaryLoopSizes;  // the region edges of each loop of the face, which come first
  Arr<FaceRegionFace> m_regions;
};
